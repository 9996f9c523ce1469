/*
 * Runs the closing page in a real browser as a clerk who has only the bookkeeping permission, on
 * books that start in 2025-11 and stand in December 2025. The tests share one set of books and one
 * page and depend on their order. The first leaves amounts that are not carried forward, later
 * ones add a typed January opening, then December is closed and the ledger moves to 2026-01. The
 * last test goes back to close November, which needs the ledger to be ahead already.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { createSubjectCommand } from '../../../main/commands/accounts/accountCommands.ts'
import { findLedger } from '../../../main/services/ledgers/ledgerCatalog.ts'
import { type ApplicationPage, openApplicationPage } from '../../../test/support/applicationPage.ts'
import { createTestContext } from '../../../test/support/commandContext.ts'
import { type ClosingBooks, openClosingBooks } from '../../../test/support/features/closingBooks.ts'
import { createPageUser } from '../../../test/support/pageUser.ts'

const YEAR_END = '当前为年末结账，系统将自动结转上一年年末数至下一年期初数。是否继续？'

let books: ClosingBooks
let application: ApplicationPage
let user: ReturnType<typeof createPageUser>

beforeAll(async () => {
  books = await openClosingBooks({ startPeriod: '2025-11' })
  await books.enter('2025-12')
  const { db, ledgerId } = books
  const clerk = createTestContext({ db, permissions: { bookkeeping: true }, ledgerIds: [ledgerId] })
  application = await openApplicationPage(db, clerk.actor!)
  user = createPageUser(application.page)
  await user.openFeature('账务处理', '结账')
})

afterAll(() => application?.page.browser().close())

test('the question names what the books hold at the press, once for two presses', async () => {
  for (const parentCode of ['6401', '6403', '6601', '6602']) {
    // The amount has to be booked before the sub-account exists: it then stays on the parent
    // itself, where the question names it as left over.
    await books.book({ [parentCode]: 300, 2202: -300 })
    await books.run(createSubjectCommand, { parentCode, code: `${parentCode}01`, name: '明细' })
  }
  await books.book({ 1122: 5, 2202: -5 }, { status: 0 })
  // Holding the balances keeps the first press waiting, so Enter on the focused button arrives
  // while that close is still reading.
  const answerBalances = application.hold('book:subjectBalances')
  await user.press('button', '执行结账')
  await user.pressKeys('Enter')
  answerBalances()
  await user.see(`6602 管理费用：借方 300.00\n\n本期还有 1 张凭证尚未记账。\n\n${YEAR_END}`)
  // Of a list that is too long for the window only the list scrolls.
  await application.page.setViewport({ width: 1280, height: 300 })
  expect(await isLastLineInSight()).toBe(true)
  await application.page.setViewport({ width: 1280, height: 800 })
  await user.press('button', '取消')
  // One cancel has to leave no dialog; a second question from the Enter key would show up here.
  expect(await readQuestion()).toBeUndefined()
})

test('figures that cannot be read leave the plain question', async () => {
  application.refuse('book:subjectBalances', '数据库正忙')
  await user.press('button', '执行结账')
  await expect.poll(readQuestion).toBe(YEAR_END)
  await user.press('button', '取消')
})

test('amounts that were typed into the next January are not replaced without a word', async () => {
  await books.saveOpening('2026-01', { 1122: 8 })
  await user.press('button', '执行结账')
  await user.see(`2026-01 的期初余额有手工录入的金额，结账后将被年末数替换。\n\n${YEAR_END}`)
  await user.press('button', '取消')
})

test.each([
  [
    'another page',
    () => user.openFeature('账务处理', '期末损益结转'),
    () => user.openFeature('账务处理', '结账'),
  ],
  ['another month', () => lookAt('2025-11'), () => lookAt('2025-12')],
])('whoever has gone to %s before the figures come is not asked', async (_place, leave, comeBack) => {
  const answerBalances = application.hold('book:subjectBalances')
  await user.press('button', '执行结账')
  await leave()
  // The figures come only after the user has left, so the close must end without a question.
  await user.settle(answerBalances)
  expect(await readQuestion()).toBeUndefined()
  await comeBack()
})

test('a clerk without the ledger settings follows the close into the next month', async () => {
  // Emptied so that the check at the end covers the requests of this close alone.
  application.sent.length = 0
  await closeAndAgreeToEnter('2026-01')
  await user.see('条），已进入 2026-01')
  await user.see('当前会计期间：2026-01')
  expect(application.sent).not.toContain('ledger:update')
})

test('and also into one that the ledger has passed, which is not moved back by that', async () => {
  await lookAt('2025-11')
  await closeAndAgreeToEnter('2025-12')
  await user.see('结账完成，已进入 2025-12')
  await user.see('当前会计期间：2025-12')
  await user.see('凭证仍在 2026-01 期间录入')
  // Read from the database, because the page shows 2025-12 while the ledger itself has to stay on
  // 2026-01.
  expect(findLedger(books.db, books.ledgerId)?.current_period).toBe('2026-01')
})

function readQuestion(): Promise<string | undefined> {
  return application.page.evaluate(() => document.querySelector('[role="alertdialog"] p')?.textContent)
}

/**
 * Takes the last line box of the question and asks which element is painted 5 pixels inside its
 * corner. A line that is covered, clipped or outside the window gives another element or null, and
 * so false.
 */
function isLastLineInSight(): Promise<boolean> {
  return application.page.$eval('[role="alertdialog"] p', (question) => {
    const text = document.createRange()
    text.selectNodeContents(question)
    const { left, top } = [...text.getClientRects()].at(-1)!
    return question.contains(document.elementFromPoint(left + 5, top + 5))
  })
}

async function lookAt(period: string): Promise<void> {
  await application.page.locator('[aria-label="选择会计期间"]').click({ count: 3 })
  await user.type(`${period}⏎`)
  await user.see(`当前会计期间：${period}`)
}

async function closeAndAgreeToEnter(nextPeriod: string): Promise<void> {
  await user.press('button', '执行结账')
  await user.press('button', '确定')
  // Both questions are answered with the same button, so the second has to be on show before it is
  // pressed again.
  await user.see(`是否立即进入下一会计期间（${nextPeriod}）？`)
  await user.press('button', '确定')
}
