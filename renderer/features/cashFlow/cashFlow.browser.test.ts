/*
 * Drives the mapping page in a browser against a test database and checks both the visible texts
 * and the stored rules. The tests share one database, page and user, so their order matters: the
 * first one opens the page and ends without rules, and the second continues from there.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type ApplicationPage, openApplicationPage } from '../../../test/support/applicationPage.ts'
import { createTestLedger } from '../../../test/support/books.ts'
import { createTestContext } from '../../../test/support/commandContext.ts'
import { createPageUser } from '../../../test/support/pageUser.ts'
import { openTestDatabase } from '../../../test/support/testDatabase.ts'

const db = openTestDatabase()
let application: ApplicationPage
let user: ReturnType<typeof createPageUser>

beforeAll(async () => {
  const admin = createTestContext({ db, isAdmin: true })
  await createTestLedger(admin, { name: '示例基金会', standard: 'npo' })
  await createTestLedger(admin, { name: '示例公司' })
  // Clears whatever rules the table holds after the ledgers are made, since the first test expects
  // an empty list.
  db.exec('DELETE FROM cash_flow_mappings')
  application = await openApplicationPage(db, admin.actor!)
  user = createPageUser(application.page)
})

// The optional call matters when the setup fails before the page exists: there is then nothing to
// close.
afterAll(() => application?.page.browser().close())

test('a rule is made once, changed and deleted', async () => {
  await user.openFeature('账套设置', '现金流量匹配设置')
  await user.see('当前账套暂无匹配规则')
  await user.press('button', '新增匹配规则')
  // Saving the untouched form must be refused and leave the dialog open, because `chooseRule` goes
  // on in it.
  await user.press('button', '保存')
  await user.see('请完整填写现金流科目、对方科目与现金流量项目')
  await chooseRule()
  await user.see('匹配规则新增成功')

  await user.press('button', '新增匹配规则')
  // The same four values again, with the direction left at its default, must be refused as a
  // duplicate.
  await chooseRule()
  await user.see('该匹配规则已存在，请勿重复保存')
  await user.press('button', '取消')

  await user.press('button', '编辑')
  await choose('收/付方向', '流入（借方发生）')
  await user.press('button', '保存')
  await user.see('匹配规则修改成功')
  // One entry with the new direction shows that the rule was changed and no second one added.
  expect(listRules()).toEqual(['1002 6001 inflow'])

  // Holds back the rows that are read after the save, so that they arrive only once another ledger
  // is chosen. The late answer must not put the old ledger's rule on the new ledger's page.
  const answerReload = application.hold('cashFlow:mappings')
  await user.press('button', '编辑')
  await user.press('button', '保存')
  // The dialog closes before the reload is answered, so this wait ends although the answer is
  // still held.
  await application.page.waitForFunction(() => !document.querySelector('[role="dialog"]'))
  await user.chooseLedger('示例基金会（民非）')
  await user.see('当前规则 0 条')
  await user.settle(answerReload)
  // Read once after the held answer has arrived: waiting for the text could miss a wrong count
  // that follows it.
  expect(await user.readPage()).toContain('当前规则 0 条')

  await user.chooseLedger('示例公司（企业）')
  await user.press('button', '删除')
  await user.press('button', '确定')
  await user.see('匹配规则删除成功')
  expect(listRules()).toEqual([])
})

test('Tab and a press elsewhere take what the keys have found in a long list, Escape drops it', async () => {
  const { page } = application
  const label = '对方科目（精确编码）'
  const readChoice = () =>
    page.$eval(`::-p-aria([role="combobox"][name="${label}"])`, (list) => list.textContent)
  await user.press('button', '新增匹配规则')
  await user.openList(label)
  // Typing 6 finds 6001 first. The pointer then rests on 6011, yet Tab must take what the keys
  // found.
  await user.type('6')
  await page.hover('::-p-aria([role="option"][name="6011 利息收入"])')
  await user.type('⇥')
  await expect.poll(readChoice).toBe('6001 主营业务收入')

  await user.openList(label)
  // One step down from the chosen 6001 leads to 6011.
  await user.pressKeys('ArrowDown', 'Tab')
  await expect.poll(readChoice).toBe('6011 利息收入')

  await user.openList(label)
  // With the x nothing fits, so Enter must choose nothing; removing the x finds 1601 again.
  await user.type('1601x⏎')
  await user.pressKeys('Backspace')
  await user.type('⇥')
  await expect.poll(readChoice).toBe('1601 固定资产')

  await user.openList(label)
  await user.type('6')
  // Typing 6 has moved to another subject, but Escape must leave the earlier choice of 1601.
  await user.pressKeys('Escape')
  await expect.poll(readChoice).toBe('1601 固定资产')

  await choose('现金流科目', '1002 银行存款')
  await choose('现金流量项目', 'CF01 销售商品、提供劳务收到的现金')
  // The list is still open when save is pressed. The press has to take 6001 first, or the rule
  // would be stored with 1601.
  await user.openList(label)
  await user.type('6001')
  await user.press('button', '保存')
  await user.see('匹配规则新增成功')
  expect(listRules()).toEqual(['1002 6001 outflow'])
})

/**
 * Leaves the direction alone and ends with the press on save; the caller checks whether that was
 * accepted or refused.
 */
async function chooseRule() {
  await choose('现金流科目', '1002 银行存款')
  await choose('对方科目（精确编码）', '6001 主营业务收入')
  await choose('现金流量项目', 'CF01 销售商品、提供劳务收到的现金')
  await user.press('button', '保存')
}

async function choose(label: string, option: string) {
  // The first four characters are the search text: `1002 银行存款` is searched for as `1002`.
  await user.openList(label)
  // A long list draws what is searched for.
  await application.page.keyboard.type(option.slice(0, 4))
  await user.press('option', option)
}

function listRules(): string[] {
  // Each rule becomes one string such as `1002 6001 inflow`. The query sets no order, which is
  // enough while at most one rule is expected.
  const rows = db.prepare(
    `SELECT subject_code || ' ' || counterpart_subject_code || ' ' || entry_direction AS rule
     FROM cash_flow_mappings`,
  )
  return rows.all().map(({ rule }) => rule as string)
}
