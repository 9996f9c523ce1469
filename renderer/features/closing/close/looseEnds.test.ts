/*
 * Checks which leftovers the closing question names, from real commands on test books up to the
 * finished text. Each case fills January 2026, then readQuestion lets the bridge answer from those
 * books and builds the question. In the amounts a positive number is a debit and a negative one a
 * credit, and each voucher adds up to zero.
 */
import { expect, test } from 'vitest'
import {
  createSubjectCommand,
  listSubjectsCommand,
} from '../../../../main/commands/accounts/accountCommands.ts'
import { listSubjectBalancesCommand } from '../../../../main/commands/books/bookCommands.ts'
import {
  executeCarryForwardCommand,
  getPeriodStatusCommand,
  previewCarryForwardCommand,
} from '../../../../main/commands/closing/periodCommands.ts'
import { loadLedger } from '../../../../main/services/ledgers/ledgerCatalog.ts'
import { type ClosingBooks, openClosingBooks } from '../../../../test/support/features/closingBooks.ts'
import { scriptDesktop } from '../../../state/requests/bridge.fake.ts'
import { buildCloseQuestion } from './closeTexts.ts'
import { readLooseEnds } from './looseEnds.ts'

const QUESTION = '确认结账当前期间？'
const SALE = { 1122: 1200, 6001: -1200 }

const left = (...lines: string[]) =>
  [`损益尚未结平，以下 ${lines.length} 个科目仍有本期已记账金额：`, ...lines].join('\n')

test.each<[string, (books: ClosingBooks) => Promise<unknown>, string[]]>([
  [
    'a sale that was posted after the carry-forward is named, and the unposted vouchers are counted',
    async (books) => {
      await books.book(SALE)
      await carry(books)
      // Posted after the carry-forward has cleared the first sale, so only this second 1,200 is
      // left on 6001.
      await books.book(SALE, { date: '2026-01-31' })
      await books.book(SALE, { status: 0 })
      await books.book(SALE, { status: 1 })
    },
    [left('6001 主营业务收入：贷方 1,200.00'), '本期还有 2 张凭证尚未记账。'],
  ],
  [
    'a subject that got its first sub-account is named though nothing is to be carried',
    async (books) => {
      await books.book({ 6602: 300, 2202: -300 })
      // The 300 stays on 6602 itself, although the subject now has a sub-account.
      await addChild(books, '660201')
    },
    [left('6602 管理费用：借方 300.00')],
  ],
  [
    'each amount is named once, on its own subject, also where the sum above is zero',
    async (books) => {
      await books.book({ 6602: 300, 2202: -300 })
      await addChild(books, '660201')
      await addChild(books, '66020101')
      await books.book({ 66020101: 70, 2202: -70 })
      await carry(books)
      // 6602 now totals 300 + 70 - 70 - 300 = 0. Less the -300 of 660201 below it, its own amount
      // is 300. 660201 has -300 less -300, which is zero, so it is not named, and 66020101 keeps
      // its own -300.
      await books.book({ 66020101: -300, 2202: 300 })
    },
    [left('6602 管理费用：借方 300.00', '66020101 明细：贷方 300.00')],
  ],
  [
    'an unposted voucher alone is counted',
    (books) => books.book(SALE, { status: 0 }),
    ['本期还有 1 张凭证尚未记账。'],
  ],
  [
    'a month whose carry-forward is not posted yet gets the plain question',
    async (books) => {
      await books.book(SALE)
      // Executed but neither audited nor posted, so the month still waits for its carry-forward.
      // The leftovers are then held back, even though this voucher itself is unposted.
      await books.run(executeCarryForwardCommand, { period: '2026-01' })
    },
    [],
  ],
  [
    'so does a month that was carried with a voucher which has been posted since',
    async (books) => {
      const voucherId = await books.book(SALE, { status: 1 })
      // The carry-forward counts the sale before it is posted; once it is, 6001 ends on zero and
      // nothing waits.
      await carry(books, { includeUnpostedVouchers: true })
      await books.act('bookkeep', voucherId)
    },
    [],
  ],
  [
    'what earlier months have left is not named, nor is a voucher that clears it',
    async (books) => {
      await books.saveOpening('2026-01', { 1122: 900, 6001: -1200, 6602: 300 })
      await books.book(SALE)
      await carry(books)
      // Clears the 300 that 6602 brought into the month: it moves by -300 but ends on zero, so it
      // is not named.
      await books.book({ 4103: 300, 6602: -300 })
    },
    [],
  ],
])('%s', async (_name, fill, told) => {
  const books = await openClosingBooks()
  await fill(books)
  expect(await readQuestion(books)).toBe([...told, QUESTION].join('\n\n'))
})

test('the income and the expenses of a non-profit are named', async () => {
  const books = await openClosingBooks({ standard: 'npo' })
  await books.book({ 1122: 500, 410101: -500 })
  await carry(books)
  // Posted after the carry-forward, so both the income and the expense have 20 left.
  await books.book({ 5301: 20, 410101: -20 })
  expect(await readQuestion(books)).toBe(
    `${left('410101 捐赠收入-非限定性：贷方 20.00', '5301 管理费用：借方 20.00')}\n\n${QUESTION}`,
  )
})

async function readQuestion({ db, ledgerId, run }: ClosingBooks): Promise<string> {
  const period = '2026-01'
  // These are the four requests that readLooseEnds makes, each answered by the real command on the
  // test books.
  scriptDesktop({
    'book:subjectBalances': (query: object) => run(listSubjectBalancesCommand, query),
    'subject:list': () => run(listSubjectsCommand),
    'period:status': () => run(getPeriodStatusCommand, { period }),
    'carryForward:preview': (scope: object) => run(previewCarryForwardCommand, scope),
  })
  return buildCloseQuestion(period, await readLooseEnds(loadLedger(db, ledgerId), period), null)
}

async function carry(books: ClosingBooks, scope: object = {}): Promise<void> {
  const { voucherId } = await books.run(executeCarryForwardCommand, { period: '2026-01', ...scope })
  // A carry-forward counts as done only when its voucher is posted, and the voucher is audited
  // before that.
  await books.act('audit', voucherId)
  await books.act('bookkeep', voucherId)
}

function addChild(books: ClosingBooks, code: string) {
  // The parent is the code without its last two digits: 66020101 goes under 660201, which has to
  // exist by then.
  return books.run(createSubjectCommand, { parentCode: code.slice(0, -2), code, name: '明细' })
}
