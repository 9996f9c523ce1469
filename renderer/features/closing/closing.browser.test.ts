/*
 * Drives the carry-forward, rule and closing pages in a real browser as the administrator, with a
 * company and a foundation to switch between. Most tests hold back or refuse an answer of the
 * backend, change the place or the books meanwhile, and check that the late answer does no harm.
 * All of them share one page and one set of books and build on each other, so amounts, closed
 * months and even an open dialog pass from one test to the next.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type ApplicationPage, openApplicationPage } from '../../../test/support/applicationPage.ts'
import { createTestLedger } from '../../../test/support/books.ts'
import { type ClosingBooks, openClosingBooks } from '../../../test/support/features/closingBooks.ts'
import { createPageUser } from '../../../test/support/pageUser.ts'

const COMPANY = '示例公司（企业）'
const FOUNDATION = '示例基金会（民非）'

let books: ClosingBooks
let application: ApplicationPage
let user: ReturnType<typeof createPageUser>

beforeAll(async () => {
  books = await openClosingBooks({ name: '示例公司' })
  await books.book({ 1122: 500, 6001: -500 }, { status: 0 })
  await createTestLedger(books.admin, { name: '示例基金会', standard: 'npo' })
  application = await openApplicationPage(books.db, books.admin.actor!)
  user = createPageUser(application.page)
})

afterAll(() => application?.page.browser().close())

test('late rules stay out of another ledger, and Escape drops the copy of the editor', async () => {
  await user.chooseLedger(COMPANY)
  // Holds the rules of the company, so that they come when the foundation is already on show.
  const answerRules = application.hold('carryForward:rules')
  await user.openFeature('账套设置', '期末损益结转设置')
  await user.chooseLedger(FOUNDATION)
  await user.see('可选结转目标：2')
  await user.settle(answerRules)
  // 本年利润 would come from the rules of the company; the foundation must not show it.
  expect(await user.readPage()).not.toContain('本年利润')

  const choice = '410101 捐赠收入-非限定性 期末结转目标'
  await user.press('button', '自定义编辑')
  await user.press('combobox', choice)
  await user.press('option', '请选择结转目标科目')
  await user.see('待配置')
  // The change was made in the editor's own copy, so closing the editor has to bring the page back
  // without 待配置.
  await user.pressKeys('Escape')
  await expect.poll(user.readPage).not.toContain('待配置')

  await user.press('button', '自定义编辑')
  await user.press('combobox', choice)
  await user.press('option', '请选择结转目标科目')
  // This time the change reaches the page draft. Saving is refused because 410101 has no target,
  // and only the confirmed refresh drops the draft.
  await user.press('button', '应用到页面草稿')
  await user.press('button', '保存规则')
  await user.see('以下末级收入/费用科目尚未选择结转目标：410101')
  await user.press('button', '刷新规则')
  await user.press('button', '放弃修改并刷新')
  await expect.poll(user.readPage).not.toContain('待配置')
})

test('neither a late preview nor the ticked box goes along to another ledger', async () => {
  await user.chooseLedger(COMPANY)
  await user.openFeature('账务处理', '期末损益结转')
  await user.see('当前期间已记账凭证中无可结转的损益金额')
  const answerPreview = application.hold('carryForward:preview')
  await user.press('checkbox', '未记账凭证')
  await user.chooseLedger(FOUNDATION)
  // The text speaks of posted vouchers only, which shows that the box ticked for the company is
  // not ticked here.
  await user.see('当前期间已记账凭证中无可结转的损益金额')
  await user.settle(answerPreview)
  expect(await user.readPage()).toContain('结转金额：0.00')
})

test('the question names what the books hold until it is answered, and a double click executes once', async () => {
  await user.chooseLedger(COMPANY)
  await user.press('checkbox', '未记账凭证')
  await user.see('结转金额：500.00')
  // Booked behind the page, which still shows 500; the question has to name 500 + 20 = 520.
  await books.book({ 1122: 20, 6001: -20 }, { status: 0 })
  await doubleClick('执行结转')
  await user.see('结转金额 520.00。是否继续？')
  // The books change once more while the question is open. Agreeing to 520 must execute nothing,
  // but ask again with 530.
  await books.book({ 1122: 10, 6001: -10 }, { status: 0 })
  await user.press('button', '确定')
  await user.see('结转金额 530.00。是否继续？')
  await doubleClick('确定')
  await user.see('损益结转完成')
  expect(await user.readPage()).not.toContain('是否继续')
  // The log of the books proves the single execution, which the message on the page could not.
  expect(books.readLogs('plCarryForward')).toHaveLength(1)
})

test('who comes back finds what was posted meanwhile, under the message that stood there', async () => {
  // The unposted 40 brings the amount from 530 to 570, and it is read when the user returns.
  await leaveFor(() => books.book({ 1122: 40, 6001: -40 }, { status: 0 }))
  await user.see('结转金额：570.00')
  expect(await user.readPage()).toContain('损益结转完成')

  application.refuse('carryForward:execute', '数据库正忙')
  await user.press('button', '执行结转')
  await user.press('button', '确定')
  await user.see('数据库正忙')
  await leaveFor(() => books.book({ 1122: 1, 6001: -1 }, { status: 0 }))
  // There is nothing to release here; it gives the page time to settle before the old 570 is
  // checked.
  await user.settle(() => {})
  // After a refusal the message stays and the amount is not read anew on return, so the 1 booked
  // meanwhile shows only after the refresh. The s flag lets the pattern run across line breaks.
  expect(await user.readPage()).toMatch(/数据库正忙.*结转金额：570.00/s)
  await user.press('button', '刷新预览')
  await user.see('结转金额：571.00')
})

test('a close that is answered late moves no other ledger', async () => {
  await user.chooseLedger(COMPANY)
  await user.openFeature('账务处理', '结账')
  const answerClose = application.hold('period:close')
  await user.press('button', '执行结账')
  await user.press('button', '确定')
  await user.chooseLedger(FOUNDATION)
  await user.settle(answerClose)
  expect(await user.readPage()).not.toMatch(/结账完成|已结账/)

  await user.chooseLedger(COMPANY)
  // The close did take place in the books: the company has moved on to 2026-02, though no message
  // appeared under the foundation.
  await user.see('当前会计期间：2026-02')
})

test('who does not follow a close stays on the closed period, with the focus on the page', async () => {
  await user.chooseLedger(FOUNDATION)
  await user.press('button', '执行结账')
  // The second click must not agree to the question that follows the close; the next line finds it
  // still open.
  await doubleClick('确定')
  await user.see('是否立即进入下一会计期间（2026-02）？')
  await user.press('button', '取消')
  await user.see('结账状态：已结账（')
  // The dialog is gone, and the focus has to land on the page panel so that the keyboard goes on
  // working there.
  await expect.poll(() => application.page.evaluate(() => document.activeElement?.role)).toBe('tabpanel')
  expect(await user.readPage()).toContain('当前会计期间：2026-01')
})

test('a refusal is heard by somebody who has left the ledger and come back', async () => {
  // A posted income that has not been carried forward makes the backend refuse the close of
  // 2026-02.
  await books.book({ 1122: 5, 6001: -5 })
  await user.chooseLedger(COMPANY)
  const answerClose = application.hold('period:close')
  await user.press('button', '执行结账')
  await user.press('button', '确定')
  await user.chooseLedger(FOUNDATION)
  await user.chooseLedger(COMPANY)
  answerClose()
  // The message names the ledger and the month, since the user has been elsewhere since pressing
  // the button.
  await user.see('示例公司 2026-02 的结账未完成：当前期间尚未执行损益结转，不能结账')
})

test('the state of a month that is answered late does not replace that of the month on show', async () => {
  // Dismisses the refusal that the previous test left open.
  await user.press('button', '确定')
  // Holds the status of February, the month in which the foundation opens; that of January is
  // answered first.
  const answerFebruary = application.hold('period:status')
  await user.chooseLedger(FOUNDATION)
  await application.page.locator('[aria-label="选择会计期间"]').click({ count: 3 })
  await user.type('202601⏎')
  await user.see('结账状态：已结账（')
  await user.settle(answerFebruary)
  expect(await user.readPage()).toContain('结账状态：已结账（')
})

test('a reopening that is refused is not told as done', async () => {
  application.refuse('period:reopen', '后续期间已结账')
  // Needs the closed January of the foundation, which the previous test left on show.
  await user.press('button', '反结账')
  await user.press('button', '确定')
  await user.see('后续期间已结账')
  expect(await user.readPage()).not.toContain('反结账完成')
})

/** Goes to another page, and comes back when the work there is done. */
async function leaveFor(work: () => Promise<unknown>): Promise<void> {
  await user.openFeature('账务处理', '结账')
  // Waits until the other page stands, so that the work happens while the user is really away.
  await user.see('结账状态：')
  await work()
  await user.openFeature('账务处理', '期末损益结转')
}

/** As a hand does it: the second click comes when the page has long answered the first. */
async function doubleClick(name: string): Promise<void> {
  const { mouse } = application.page
  await user.press('button', name)
  await new Promise((resolve) => setTimeout(resolve, 250))
  // The mouse has not moved, so this click hits whatever now lies under the pointer, such as the
  // button of a dialog that has opened since.
  await mouse.down({ clickCount: 2 } as object)
  await mouse.up({ clickCount: 2 } as object)
}
