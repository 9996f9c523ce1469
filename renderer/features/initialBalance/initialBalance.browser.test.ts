/*
 * Drives the opening balance sheet in a browser page by keys and presses, and checks the page
 * text, the focused cell and the stored rows. The tests share one database, page and user and
 * build on each other in the order written: rows saved by the first are rewritten, added to and
 * carried into 2027 later on, and a focused cell or an unsaved amount passes from one test to the
 * next. Moving a test, or running a later one alone, breaks what it expects.
 */
import type { Page } from 'puppeteer-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { createSubjectCommand } from '../../../main/commands/accounts/accountCommands.ts'
import { type ApplicationPage, openApplicationPage } from '../../../test/support/applicationPage.ts'
import { createTestLedger, runCommand } from '../../../test/support/books.ts'
import { createTestContext } from '../../../test/support/commandContext.ts'
import { createPageUser } from '../../../test/support/pageUser.ts'
import { openTestDatabase } from '../../../test/support/testDatabase.ts'

const COMPANY = '示例公司（企业）'
const CHARITY = '示例基金会（民非）'

const db = openTestDatabase()
let application: ApplicationPage
let page: Page
let user: ReturnType<typeof createPageUser>

beforeAll(async () => {
  const admin = createTestContext({ db, isAdmin: true })
  await createTestLedger(admin, { name: '示例基金会', standard: 'npo' })
  const ledgerId = await createTestLedger(admin, { name: '示例公司' })
  // Whoever searches for 1122 finds this one too.
  const subject = { ledgerId, parentCode: '2211', code: '221122', name: '奖金' }
  await runCommand(admin, createSubjectCommand, subject)
  application = await openApplicationPage(db, admin.actor!)
  page = application.page
  user = createPageUser(page)
})

// If the set-up fails before there is a page, nothing is closed here and the set-up's own error
// stays the one to read.
afterAll(() => page?.browser().close())

test('amounts are keyed in one below the other, or found by code, and saved', async () => {
  await user.openFeature('账套设置', '期初数录入')
  await user.see('库存现金')
  await user.type('700⏎300.5⏎')
  await user.pressCommand('s')
  await user.see('借贷合计不平衡，无法保存')

  await user.pressCommand('f')
  // Debit 700 + 300.50 and credit 0.50 + 1000 both come to 1000.50, so the next save goes through.
  // Enter after an amount leads back to the search, which takes the next code.
  await user.type('1602⏎0.5⏎4001⏎1000⏎')
  expect(await user.readPage()).not.toContain('借贷不平')
  await user.pressCommand('s')
  await user.see('期初余额保存成功')
  expect(listStored()).toEqual(['1001 70000 0', '1002 30050 0', '1602 0 50', '4001 0 100000'])
})

test('a parent without an amount leads on to its sub-accounts', async () => {
  await user.pressCommand('f')
  // After 5 on 2211, Enter goes back to the search. A 0 counts as no amount, so Enter goes on to
  // 221122, the sub-account added in the set-up.
  await user.type('2211⏎5⏎2211⏎0⏎')
  expect(await readFocusedCell()).toBe('221122 奖金 贷方金额')
})

test('a line far out of sight takes the keys', async () => {
  await user.pressCommand('f')
  // An emptied search lists the whole chart, and Enter leads to its first line, 1001. Two steps
  // down from there must end at 1003, although 1001 has been scrolled out of view meanwhile.
  await user.pressKeys('Delete', 'Enter')
  await page.evaluate(() => document.activeElement?.closest('.overflow-y-auto')?.scrollTo(0, 100_000))
  await page.waitForFunction(() => document.body.textContent?.includes('以前年度损益调整'))
  await user.pressKeys('ArrowDown', 'ArrowDown')
  expect(await readFocusedCell()).toBe('1003 存放中央银行款项 借方金额')
})

test('the cursor waits in its cell, and an amount that is none calls it back', async () => {
  await user.openFeature('账套设置', '辅助账设置')
  await user.openFeature('账套设置', '期初数录入')
  expect(await readFocusedCell()).toBe('1003 存放中央银行款项 借方金额')
  await user.type('1.234⏎')
  await user.pressCommand('f')
  await user.type('4001')
  await user.pressCommand('s')
  await user.see('存在金额格式不正确的行')
  expect(await readFocusedCell()).toBe('1003 存放中央银行款项 借方金额')
  // Left standing, the bad text would count as typed, and the 刷新 of the next test would ask before
  // dropping it.
  await user.pressKeys('Delete')
})

test('no late answer brings another ledger’s rows, message or wait', async () => {
  const answerLoad = application.hold('initialBalance:list')
  await user.press('button', '刷新')
  await user.chooseLedger(CHARITY)
  await user.see('文物资源')
  await user.settle(answerLoad)
  expect(await user.readPage()).toContain('文物资源')

  await user.chooseLedger(COMPANY)
  await user.see('存放中央银行款项')
  const answerSave = application.hold('initialBalance:save')
  await user.press('button', '保存')
  await user.chooseLedger(CHARITY)
  await user.see('文物资源')
  await user.settle(answerSave)
  expect(await user.readPage()).toContain('文物资源')
  expect(await user.readPage()).not.toContain('期初余额保存成功')
  await user.press('button', '保存')
  await user.see('期初余额保存成功')
  // The company's save wrote its four rows again, and the charity's empty sheet added none.
  expect(listStored()).toHaveLength(4)
})

test('amounts that changed behind the sheet are shown before a save, and what was typed stays', async () => {
  await user.chooseLedger(COMPANY)
  await user.see('1,000.50')
  await user.press('textbox', '搜索科目')
  await user.type('1122⏎5⏎2202⏎5⏎')
  // The rewritten books balance: 701 + 300.50 in debit, 1001.50 in credit. With the 5 typed on
  // each side the sheet must then total 1,006.50.
  db.exec(`UPDATE initial_balances SET debit_amount = 70100 WHERE subject_code = '1001';
    UPDATE initial_balances SET credit_amount = 100150 WHERE subject_code = '4001';
    DELETE FROM initial_balances WHERE subject_code = '1602'`)
  const rewritten = listStored()
  await user.pressCommand('s')
  await user.see('期初科目或余额已被结账或其他操作更新，本次未保存')
  await user.see('1,006.50')
  expect(listStored()).toEqual(rewritten)

  await user.pressCommand('s')
  await user.see('期初余额保存成功')
  // The two new codes are appended at the end, so sorting puts them where the query returns them.
  expect(listStored()).toEqual([...rewritten, '1122 500 0', '2202 0 500'].sort())
})

test('a success does not stand under amounts typed after it', async () => {
  await user.pressCommand('f')
  await user.type('1122⏎6')
  expect(await user.readPage()).not.toContain('期初余额保存成功')
})

test('typed amounts stay until their loss is agreed to', async () => {
  // 2026-12 shares the sheet of 2026-01, so this change of month asks nothing. The refresh does,
  // because the 6 typed on 1122 in place of the saved 5 is still unsaved: 1,006.50 + 1 = 1,007.50.
  await enterMonth('202612')
  await user.press('button', '刷新')
  await user.see('刷新将丢失：\n期初数录入 · 2026-01')
  await user.pressKeys('Escape')
  await user.see('1,007.50')
})

test('a sheet that comes back shows the chart as it is now, with what was typed', async () => {
  await user.openFeature('账套设置', '辅助账设置')
  db.exec(`UPDATE subjects SET name = '应收客户款' WHERE code = '1122'`)
  await user.openFeature('账套设置', '期初数录入')
  await user.see('期初科目或余额已被结账或其他操作更新')
  expect(await user.readPage()).toContain('1122\n应收客户款')
  expect(await user.readPage()).toContain('1,007.50')
})

test('a later January shows the year before, and only what is typed there is stored', async () => {
  // 2027-03 opens the sheet of 2027-01, so the unsaved 6 has to be given up first, and the total
  // falls back to 1,006.50.
  await enterMonth('202703')
  await user.see('切换会计期间将丢失：\n期初数录入 · 2026-01')
  await user.press('button', '放弃修改并切换')
  await user.see('期初期间：2027-01')
  await user.see('1,006.50')
  await user.press('textbox', '搜索科目')
  await user.type('1405⏎20⏎2241⏎20⏎')
  await user.pressCommand('s')
  await user.see('期初余额保存成功')
  expect(listStored('2027-01')).toEqual(['1405 2000 0', '2241 0 2000'])
})

async function enterMonth(digits: string) {
  // Three clicks mark the whole month, so the digits replace it instead of joining it.
  await page.locator('[aria-label="选择会计期间"]').click({ count: 3 })
  await user.type(`${digits}⏎`)
}

function readFocusedCell(): Promise<string | null | undefined> {
  return page.evaluate(() => document.activeElement?.ariaLabel)
}

/**
 * Gives one text a row, with code, debit and credit in cents: 700 typed on 1001 reads "1001 70000
 * 0". Rows of both ledgers count.
 */
function listStored(period = '2026-01'): string[] {
  const rows = db.prepare(
    `SELECT subject_code || ' ' || debit_amount || ' ' || credit_amount AS row
     FROM initial_balances WHERE period = ? ORDER BY ledger_id, subject_code`,
  )
  return rows.all(period).map(({ row }) => row as string)
}
