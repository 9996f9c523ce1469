/*
 * Drives the book screens in a real browser page against a test database with two ledgers. The
 * tests share one page, one user and one signed-in clerk, and they run in order: the open book,
 * the chosen ledger and the stored vouchers carry over from one to the next. Answers are held back
 * at chosen points to make queries and exports overlap with other actions.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import {
  createAuxiliaryItemCommand,
  createSubjectCommand,
} from '../../../main/commands/accounts/accountCommands.ts'
import { type ApplicationPage, openApplicationPage } from '../../../test/support/applicationPage.ts'
import { createTestLedger, runCommand } from '../../../test/support/books.ts'
import { createTestContext } from '../../../test/support/commandContext.ts'
import { storeVoucher } from '../../../test/support/features/storedVouchers.ts'
import { createPageUser } from '../../../test/support/pageUser.ts'
import { openTestDatabase } from '../../../test/support/testDatabase.ts'

const db = openTestDatabase()
let ledgerId: number
let application: ApplicationPage
let user: ReturnType<typeof createPageUser>

beforeAll(async () => {
  const admin = createTestContext({ db, isAdmin: true })
  const otherId = await createTestLedger(admin, { name: '乙公司' })
  ledgerId = await createTestLedger(admin, { name: '甲公司' })
  // Amounts are in cents and a negative one is a credit: 1111 + 2222 - 3333 = 0, so the voucher
  // balances. The tests look for them as 11.11, 22.22 and 33.33.
  storeVoucher(db, ledgerId, `${new Date().getFullYear()}-01-01`, [
    ['1001', 1111],
    ['1002', 2222],
    ['2202', -3333],
  ])
  // More suppliers than the list shows at once.
  const suppliers = Array.from({ length: 30 }, (_, index) => `2202${10 + index}`)
  // The first four digits name the parent, so 112202 goes under 1122 and 220210 to 220239 go under
  // 2202. Only the second ledger gets auxiliary subjects and items; a later test needs the first
  // one without them.
  for (const code of ['112202', ...suppliers]) {
    const subject = { ledgerId: otherId, parentCode: code.slice(0, 4), code, name: `往来单位${code}` }
    await runCommand(admin, createSubjectCommand, { ...subject, auxiliaryCategories: ['project'] })
  }
  for (const name of ['东区', '西区']) {
    const item = { ledgerId: otherId, category: 'project', code: name, name }
    await runCommand(admin, createAuxiliaryItemCommand, item)
  }
  const clerk = createTestContext({ db, ledgerIds: [ledgerId, otherId] })
  application = await openApplicationPage(db, clerk.actor!)
  user = createPageUser(application.page)
})

afterAll(() => application?.page.browser().close())

test('only the latest query fills a book, and none that was asked in another ledger', async () => {
  await user.openFeature('账簿查询', '科目明细账')
  await user.see('当前科目：1001 库存现金')
  // The answer for subject 1001 is held while 1002 is asked for. When it arrives late it must
  // neither show 11.11 nor open the full-screen view that its query had wanted.
  const answerFirst = application.hold('book:detailLedger')
  await user.press('button', '全屏查看')
  await user.openList('科目')
  await user.type('1002')
  await user.press('option', '1002 银行存款')
  await user.press('button', '查询中...')
  await user.see('22.22')
  await user.settle(answerFirst)
  expect(await user.readPage()).not.toMatch(/11\.11|关闭/)

  // This time the ledger changes while the answer is out. Subject 1002 stays chosen because the
  // second ledger has it too, but the table must stay empty.
  const answerLate = application.hold('book:detailLedger')
  await user.press('button', '查询')
  await user.chooseLedger('乙公司（企业）')
  await user.settle(answerLate)
  await user.see('当前科目：1002 银行存款')
  expect(await user.readPage()).toContain('暂无数据')
})

test('a refused query empties the table and says why', async () => {
  await user.chooseLedger('甲公司（企业）')
  await user.openFeature('账簿查询', '科目余额表')
  await user.press('button', '查询')
  await user.see('借贷总计')
  await user.goTo('从', 'back')
  // February 31 does not exist, so the start date is left incomplete; the drill-down must still
  // reach its rows.
  await user.type('0231⇥')
  await application.page.locator('td::-p-text(银行存款)').click({ button: 'right' })
  await user.press('menuitem', '查询明细账')
  await user.see('当前科目：1002 银行存款')
  await user.see('22.22')
  await user.openFeature('账簿查询', '科目余额表')
  await user.goTo('从', 'back')
  await user.type('2999-01-01⏎')
  await user.see('开始日期不能晚于结束日期')
  await user.type('0231⏎')
  await user.see('请填写完整的开始日期')
  await user.type('0228⏎')
  // The year 2999 is still in the field, so a valid day brings back the complaint about the order
  // of the dates.
  await user.see('开始日期不能晚于结束日期')
  expect(await user.readPage()).not.toContain('借贷总计')
})

test('a double click on a row marks no word in it', async () => {
  await user.openFeature('账簿查询', '序时账')
  await user.press('button', '查询')
  await user.see('33.33')
  // A double click in a browser normally selects the word under it, so the selection is read back
  // as text.
  await application.page.locator('td::-p-text(33.33)').click({ count: 2 })
  expect(await application.page.evaluate(() => String(getSelection()))).toBe('')
})

test('a book without any auxiliary item asks for a subject', async () => {
  await user.openFeature('账簿查询', '辅助明细账')
  await user.see('当前条件：未选择科目 / 未选择辅助项目')
  await user.press('button', '查询')
  await user.see('请选择科目')
  expect(application.sent).not.toContain('book:auxiliaryDetail')
})

test('a subject list that is left at the same subject keeps the auxiliary item', async () => {
  await user.chooseLedger('乙公司（企业）')
  await user.see('当前条件：112202 往来单位112202 / project 东区')
  await user.openList('辅助项目')
  // The items are 东区 and 西区, so one step down leaves the default and takes the second.
  await user.pressKeys('ArrowDown', 'Tab')
  await user.see('/ project 西区')
  await user.openList('科目')
  // Down and up again ends at the same subject. If that were reported as a change, chooseItem
  // would get no wanted item and fall back to 东区.
  await user.pressKeys('ArrowDown', 'ArrowUp', 'Tab')
  await user.settle(() => {})
  expect(await user.readPage()).toContain('当前条件：112202 往来单位112202 / project 西区')
  await user.chooseLedger('甲公司（企业）')
})

test('an export holds the window after a change of ledger, and still says that it failed', async () => {
  await user.openFeature('账簿查询', '序时账')
  await user.press('button', '查询')
  await user.see('33.33')
  const answer = application.hold('book:export')
  // It fails because nobody answers its dialog.
  await user.press('button', '导出 Excel')
  // The export is still held here, so the close request below meets unfinished work although
  // another ledger is on screen.
  await user.chooseLedger('乙公司（企业）')
  await user.see('暂无数据')
  await application.page.evaluate(() => window.askToClose(1))
  await user.see('请等待保存完成，再关闭软件。')
  await user.press('button', '取消关闭')
  answer()
  // The message has to name the ledger that was exported, not the one now chosen.
  await user.see('甲公司 的序时账导出未完成：')
  await user.press('button', '确定')
})

test('the ending balances of millions are in sight in the smallest window', async () => {
  storeVoucher(db, ledgerId, `${new Date().getFullYear()}-01-01`, [
    ['1122', 1_234_567_890],
    ['2001', -1_234_567_890],
  ])
  await application.page.setViewport({ width: 1024, height: 700 })
  await user.chooseLedger('甲公司（企业）')
  await user.openFeature('账簿查询', '科目余额表')
  await user.press('button', '查询')
  await user.see('12,345,678.90')
  // Counts the boxes whose content is wider than they are. The table's parent is among them, so a
  // table that needs sideways scrolling fails as well as a clipped amount.
  const countCutOff = (table: string) =>
    application.page.$eval(
      `${table}[aria-label="科目余额表"]`,
      (element) =>
        [element.parentElement!, ...element.querySelectorAll('td.text-right')].filter(
          (box) => box.scrollWidth > box.clientWidth,
        ).length,
    )
  expect(await countCutOff('table')).toBe(0)

  // Extra letter spacing imitates a font with wider digits. It must be in place before the
  // full-screen view opens, because BookRows measures a digit once, when it mounts.
  const widerFont = await application.page.addStyleTag({ content: '* { letter-spacing: 0.1em }' })
  await user.press('button', '全屏查看')
  await application.page.waitForSelector('[role="dialog"] td')
  const cutOff = await countCutOff('[role="dialog"] table')
  // The style is removed and the view closed before the assertion, so a failure does not spoil the
  // page for the tests that follow.
  await widerFont.evaluate((style) => style.remove())
  await user.press('button', '关闭')
  expect(cutOff).toBe(0)
})

test('Enter chooses the subject that begins with the typed text, else the first that holds it', async () => {
  await user.chooseLedger('乙公司（企业）')
  await user.openFeature('账簿查询', '科目明细账')
  // The first text occurs only inside a name, the second begins a code that many longer codes
  // share, and the third has a leading space and full-width digits.
  for (const [typed, chosen] of [
    ['单位1122', '112202 往来单位112202'],
    ['2202', '2202 应付账款'],
    [' １２２１', '1221 其他应收款'],
  ]) {
    await user.openList('科目')
    await user.type(`${typed}⏎`)
    await user.see(`当前科目：${chosen}`)
  }
})

test('a subject list follows the letters of a Chinese word while it is composed', async () => {
  await user.openFeature('账簿查询', '科目明细账')
  await user.openList('科目')
  const keyboard = await application.page.createCDPSession()
  // This sets text that is still being composed, as an input method does; the list must already
  // filter by it. insertText then commits the Chinese characters.
  await keyboard.send('Input.imeSetComposition', { text: 'yin', selectionStart: 3, selectionEnd: 3 })
  await user.see('没有符合的选项')
  await keyboard.send('Input.insertText', { text: '银行存' })
  await user.press('option', '1002 银行存款')
  await user.see('当前科目：1002 银行存款')
})

test('the full-screen view of a drill-down opens once, not with every later ledger', async () => {
  await user.chooseLedger('甲公司（企业）')
  await user.openFeature('账簿查询', '科目余额表')
  await user.press('button', '全屏查看')
  await application.page.locator('::-p-aria([role="dialog"]) ::-p-text(银行存款)').click({ button: 'right' })
  await user.press('menuitem', '查询明细账')
  // The dot after the name belongs to the conditions line of the detail ledger's heading.
  await user.see('1002 银行存款 · ')
  // Closing leads back to the balances, in their own view.
  await user.press('button', '关闭')
  await user.see('借贷总计')
  await user.press('button', '关闭')

  // The wish for a full-screen view was used up by the drill-down, so the query after a change of
  // ledger must end without a dialog and its close button.
  const answer = application.hold('book:subjectBalances')
  await user.chooseLedger('乙公司（企业）')
  await user.see('查询中...')
  await user.settle(answer)
  expect(await user.readPage()).not.toMatch(/查询中|关闭/)
})
