/*
 * Tests what the Januaries of a ledger open with when something changes in the books before them.
 * Amounts are in yuan by subject code, debits above 0 and credits below. Each case of the long
 * table starts from the same opening in 2025-11, acts on the books, and is then judged by the
 * opening rows of 2026-01 and 2027-01. The cases differ in whether the Decembers are closed,
 * whether amounts were typed into a January, and whether the change comes before or after that.
 * The last tests cover the number of sums taken, the listing of a January and the limit for
 * amounts.
 */
import { expect, test, vi } from 'vitest'
import { type ClosingBooks, openClosingBooks } from '../../../test/support/features/closingBooks.ts'
import { createSubjectCommand } from '../../commands/accounts/accountCommands.ts'
import { listInitialBalancesCommand } from '../../commands/accounts/initialBalanceCommands.ts'
import { executeCarryForwardCommand, reopenPeriodCommand } from '../../commands/closing/periodCommands.ts'
import { writeSystemSetting } from '../settings/systemSettings.ts'
import { sumPostedMovements } from './netAmounts.ts'

// With spy the functions of the module still do their real work and merely record their calls, so
// the cases below run on true sums while a later test can count them.
vi.mock('./netAmounts.ts', { spy: true })

const OPENING = { 1122: 100, 4001: -100 }
const PURCHASE = { 1403: 30, 2202: -30 }
const SALE = { 1122: 7, 6001: -7 }
const TYPED = { 1405: 20, 2241: -20 }
const WITH_PURCHASE = { ...OPENING, ...PURCHASE }

async function closeBothYears({ close }: ClosingBooks): Promise<void> {
  await close('2025-12')
  await close('2026-12')
}

/** A sale in November that is not carried forward, both years closed, and the ledger back in November. */
async function prepareLateCarryForward(books: ClosingBooks): Promise<void> {
  await books.book(SALE)
  await closeBothYears(books)
  await books.enter('2025-11')
  writeSystemSetting(books.db, 'allow_same_maker_auditor', '1')
}

/**
 * The 100 of 1122 goes to its sub-account. The explicit 0 is needed: a subject that a save does
 * not name keeps its balance, and the 100 would then stand on both.
 */
const MOVED = { 1122: 0, 112201: 100 }

const addSubAccount = ({ run }: ClosingBooks) =>
  run(createSubjectCommand, { parentCode: '1122', code: '112201', name: '甲公司' })

// The ledger starts in 2025-11 with the opening above. Each case names the rows of 2026-01, and those of 2027-01
// where they differ.
test.each<[string, (books: ClosingBooks) => Promise<unknown>, object, object?]>([
  [
    'a voucher is posted behind two closed Decembers',
    async (books) => {
      // Status 1 is a voucher not yet posted, so neither closing counts it; the posting afterwards
      // has to reach both Januaries.
      const id = await books.book(PURCHASE, { status: 1 })
      await closeBothYears(books)
      await books.act('bookkeep', id)
    },
    WITH_PURCHASE,
  ],
  [
    'one batch posts into both years',
    async (books) => {
      // The later voucher is booked in 2026 and so shows in 2027-01 alone, where 1403 comes to 30
      // + 1 = 31.
      await books.enter('2026-05')
      const later = await books.book({ 1403: 1, 2202: -1 }, { status: 1 })
      await books.enter('2025-11')
      const earlier = await books.book(PURCHASE, { status: 1 })
      await closeBothYears(books)
      await books.act('bookkeep', later, earlier)
    },
    WITH_PURCHASE,
    { ...OPENING, 1403: 31, 2202: -31 },
  ],
  [
    'a posting is taken back',
    async (books) => {
      // Without a status the voucher is booked as posted, so both closings have counted the
      // purchase before it is taken back.
      const id = await books.book(PURCHASE)
      await closeBothYears(books)
      await books.act('unbookkeep', id)
    },
    OPENING,
  ],
  [
    'a voucher that older books deleted while posted is restored',
    async (books) => {
      const id = await books.book(PURCHASE)
      // Written straight into the table, this makes the only voucher one that was deleted while
      // posted. Restoring it must bring its amounts back into both Januaries.
      books.db.exec('UPDATE vouchers SET status = 3, deleted_from_status = 2')
      await closeBothYears(books)
      await books.act('restoreDelete', id)
    },
    WITH_PURCHASE,
  ],
  [
    'a carry-forward is executed and posted at once',
    async (books) => {
      // The sale leaves -7 on 6001. Carried forward, this moves to 4103, and 6001 has no row any
      // more.
      await prepareLateCarryForward(books)
      await books.run(executeCarryForwardCommand, { period: '2025-11' })
    },
    { 1122: 107, 4001: -100, 4103: -7 },
  ],
  [
    'a carry-forward voucher is saved as posted',
    async (books) => {
      await prepareLateCarryForward(books)
      // This carries 5 of the 7 forward, so 6001 keeps -2 and 4103 gets -5.
      await books.book({ 6001: 5, 4103: -5 }, { isCarryForward: true, status: 0 })
    },
    { 1122: 107, 4001: -100, 4103: -5, 6001: -2 },
  ],
  [
    'the first opening is corrected',
    async (books) => {
      await closeBothYears(books)
      // 4001 is not named here and keeps its -100.
      await books.saveOpening('2025-11', { 1122: 0, 1123: 100 })
    },
    { 1123: 100, 4001: -100 },
  ],
  [
    'a reopened December is corrected and stays open',
    async (books) => {
      // 2026-12 is never closed in this case, so 2027-01 has no rows, while 2026-01 follows the
      // purchase although its December is open again.
      await books.close('2025-12')
      await books.run(reopenPeriodCommand, { period: '2025-12' })
      await books.book(PURCHASE)
    },
    WITH_PURCHASE,
    {},
  ],
  [
    'the start is moved back a year, and a month before the old start is booked',
    async (books) => {
      await closeBothYears(books)
      // 2024-12 lies before the start in 2025-11, yet a purchase booked there has to reach 2026-01
      // and 2027-01.
      await books.enter('2024-12')
      await books.book(PURCHASE)
    },
    WITH_PURCHASE,
  ],
  [
    'a December is left open',
    async (books) => {
      await books.book(PURCHASE)
      // With 2025-12 left open, 2026-01 has no rows of its own. 2027-01 must still open with all
      // that 2025 brings.
      await books.close('2026-12')
    },
    {},
    WITH_PURCHASE,
  ],
  [
    'a December is left open in books without an opening, and posted into later',
    async (books) => {
      await books.saveOpening('2025-11', { 1122: 0, 4001: 0 })
      await books.book(PURCHASE)
      const id = await books.book(PURCHASE, { status: 1 })
      await books.close('2026-12')
      // Each purchase brings 30 to 1403, and the second is posted after the closing: 2027-01 goes
      // from 30 to 60.
      await books.act('bookkeep', id)
    },
    {},
    { 1403: 60, 2202: -60 },
  ],
  [
    'amounts were typed by hand, a zero among them, before a late posting',
    async (books) => {
      const id = await books.book(PURCHASE, { status: 1 })
      await closeBothYears(books)
      // The 0 on 1122 stays as a row in 2026-01, where 2025 would bring 100. The 0 on 1221 leaves
      // no row, since nothing would come there. 2027-01 shows neither.
      await books.saveOpening('2026-01', { 1122: 0, 1123: 100, 1221: 0 })
      await books.act('bookkeep', id)
    },
    { 1122: 0, 1123: 100, 4001: -100, ...PURCHASE },
    { 1123: 100, 4001: -100, ...PURCHASE },
  ],
  [
    'a pair was typed behind a closed December, before a late posting on other subjects',
    async (books) => {
      const id = await books.book(SALE, { status: 1 })
      await closeBothYears(books)
      await books.saveOpening('2026-01', TYPED)
      // The late sale moves 1122 from 100 to 107 and must leave the typed pair as it is.
      await books.act('bookkeep', id)
    },
    { ...TYPED, 1122: 107, 4001: -100, 6001: -7 },
  ],
  [
    'a few rows are typed behind an open December, and both years are posted into',
    async (books) => {
      const id = await books.book(SALE, { status: 1 })
      await books.saveOpening('2026-01', TYPED)
      await books.enter('2026-01')
      // This voucher belongs to 2026 and changes 2027-01 alone: 1122 opens 2026 with 107 and 2027
      // with 107 - 10 = 97.
      await books.book({ 1123: 10, 1122: -10 })
      await books.close('2026-12')
      await books.act('bookkeep', id)
    },
    { ...TYPED, 1122: 107, 4001: -100, 6001: -7 },
    { ...TYPED, 1122: 97, 1123: 10, 4001: -100, 6001: -7 },
  ],
  [
    'the one row that was typed agrees with the open year, and a voucher on it is posted there',
    async (books) => {
      // The typed 100 is just what 2025 leaves on 1122, so it must not hold the balance fast: the
      // sale still raises it to 107.
      await books.saveOpening('2026-01', { 1122: 100 })
      await books.book(SALE)
    },
    { 1122: 107, 4001: -100, 6001: -7 },
    {},
  ],
  [
    'a balance moves to another subject in two saves, the zero first',
    async (books) => {
      // After the first save the books are out of balance by 100 until the second one. 4001 gets
      // no row in 2026-01, but its -100 still arrives in 2027-01.
      await books.saveOpening('2026-01', { 1122: 0 })
      await books.saveOpening('2026-01', { 1123: 100 })
      await books.close('2026-12')
    },
    { 1122: 0, 1123: 100 },
    { 1123: 100, 4001: -100 },
  ],
  [
    'a balance was moved to a sub-account behind an open December, and late vouchers meet both',
    async (books) => {
      const late = await books.book({ 1122: 7, 1403: -7 }, { status: 1 })
      await addSubAccount(books)
      await books.saveOpening('2026-01', MOVED)
      await books.book({ 112201: -30, 1403: 30 })
      // Late movements are added to the typed amounts: 1122 has 0 + 7, 112201 has 100 - 30 = 70,
      // and 1403 has 30 - 7 = 23.
      await books.act('bookkeep', late)
      await books.close('2026-12')
    },
    { 1122: 7, 112201: 70, 1403: 23, 4001: -100 },
  ],
  [
    'a balance was moved to a sub-account behind closed Decembers, and a late voucher meets it there',
    async (books) => {
      await addSubAccount(books)
      const late = await books.book({ 112201: -30, 1403: 30 }, { status: 1 })
      // The closings come before the move here, so the save has to correct a January that already
      // has rows, and the one after it.
      await closeBothYears(books)
      await books.saveOpening('2026-01', MOVED)
      await books.act('bookkeep', late)
    },
    { 1122: 0, 112201: 70, 1403: 30, 4001: -100 },
    { 112201: 70, 1403: 30, 4001: -100 },
  ],
  [
    'a balance was moved to a sub-account, and then in the year before too',
    async (books) => {
      await addSubAccount(books)
      await books.saveOpening('2026-01', MOVED)
      // The year before now brings the 100 to 112201 by itself. It must not be added to the typed
      // 100, which would give 200.
      await books.saveOpening('2025-11', MOVED)
      await books.close('2026-12')
    },
    { ...MOVED, 4001: -100 },
    { 112201: 100, 4001: -100 },
  ],
  [
    'a balance was moved to a sub-account, and late vouchers on the old subject are taken back',
    async (books) => {
      const payment = await books.book({ 1122: -30, 1403: 30 }, { status: 1 })
      const sale = await books.book({ 1122: 20, 1403: -20 }, { status: 1 })
      await addSubAccount(books)
      await books.saveOpening('2026-01', MOVED)
      // Both vouchers are posted and then both taken back, in the same order. Together they move
      // 1122 by -30 + 20 = -10, and afterwards the typed 0 and 100 must stand again.
      for (const action of ['bookkeep', 'unbookkeep']) {
        await books.act(action, payment)
        await books.act(action, sale)
      }
    },
    { ...MOVED, 4001: -100 },
    {},
  ],
  [
    'a balance was moved to a sub-account, and then its voucher is taken back and booked there',
    async (books) => {
      const sale = await books.book({ 1122: 20, 1403: -20 })
      await addSubAccount(books)
      await books.saveOpening('2026-01', { 1122: 0, 112201: 120 })
      // Taking the sale back must not leave -20 on 1122, nor may booking it on 112201 raise the
      // typed 120 to 140: the typed move already holds those 20.
      await books.act('unbookkeep', sale)
      await books.book({ 112201: 20, 1403: -20 })
    },
    { 1122: 0, 112201: 120, 1403: -20, 4001: -100 },
    {},
  ],
  [
    'a balance was moved to a sub-account, and its voucher is taken back and posted again as it was',
    async (books) => {
      const sale = await books.book({ 1122: 20, 1403: -20 })
      await addSubAccount(books)
      await books.saveOpening('2026-01', { 1122: 0, 112201: 120 })
      await books.act('unbookkeep', sale)
      // The sale returns to 1122, but its 20 were already moved by hand, so 1122 must end at 0
      // again and not at 20.
      await books.act('bookkeep', sale)
    },
    { 1122: 0, 112201: 120, 1403: -20, 4001: -100 },
    {},
  ],
  [
    'a balance of one voucher was moved to a sub-account, and that voucher is taken back and posted again as it was',
    async (books) => {
      // Without an opening, the sale is all that 1122 has. While it is taken back, 2025 leaves
      // nothing there, and the typed 0 must still count once the sale is posted again.
      await books.saveOpening('2025-11', { 1122: 0, 4001: 0 })
      const sale = await books.book({ 1122: 20, 1403: -20 })
      await addSubAccount(books)
      await books.saveOpening('2026-01', { 1122: 0, 112201: 20 })
      await books.act('unbookkeep', sale)
      await books.act('bookkeep', sale)
    },
    { 1122: 0, 112201: 20, 1403: -20 },
    {},
  ],
  [
    'one of two invoices was moved to a sub-account, and then its voucher is taken back and booked there',
    async (books) => {
      const sale = await books.book({ 1122: 20, 1403: -20 })
      await addSubAccount(books)
      // Only the 20 of the sale are moved, out of 120. Booking the sale again on the sub-account
      // must leave 100 and 20, not 80 and 40.
      await books.saveOpening('2026-01', { 1122: 100, 112201: 20 })
      await books.act('unbookkeep', sale)
      await books.book({ 112201: 20, 1403: -20 })
    },
    { 1122: 100, 112201: 20, 1403: -20, 4001: -100 },
    {},
  ],
  [
    'the earlier December is closed over amounts that were typed by hand',
    async (books) => {
      await books.saveOpening('2026-01', { 1123: 5, 4001: -5 })
      await books.close('2026-12')
      // Closing 2025-12 replaces the typed 5 and -5 with what the year really leaves, and 2027-01,
      // closed earlier, has to follow.
      await books.close('2025-12')
    },
    OPENING,
  ],
  [
    'every amount of a January is typed away',
    async (books) => {
      await closeBothYears(books)
      // These zeros leave no row at all, unlike a single 0 beside other amounts. A January without
      // rows counts as not typed, so 2027-01 still opens with the balances of 2025.
      await books.saveOpening('2026-01', { 1122: 0, 4001: 0 })
    },
    {},
    OPENING,
  ],
])('the Januaries when %s', async (_name, act, first, second = first) => {
  // A case without a fourth item expects the same rows in both Januaries; an empty object there
  // means that 2027-01 has none.
  const books = await openClosingBooks({ startPeriod: '2025-11' })
  await books.saveOpening('2025-11', OPENING)
  await act(books)
  expect([books.readOpening('2026-01'), books.readOpening('2027-01')]).toEqual([first, second])
})

test('however many Januaries follow, each year is summed once before a change and once after it', async () => {
  const books = await openClosingBooks({ startPeriod: '2025-01' })
  await books.saveOpening('2025-01', OPENING)
  for (const year of [2025, 2026, 2027]) await books.close(`${year}-12`)
  // The calls made while the books were set up are dropped, so that only those of the next save
  // count.
  const sums = vi.mocked(sumPostedMovements).mockClear()
  await books.saveOpening('2025-01', PURCHASE)
  // Each year runs from its January up to, but not including, the next one. Three years summed
  // before and after the change make six calls in this order, not more for the later Januaries.
  const years = [2025, 2026, 2027].map((year) => ({ from: `${year}-01`, before: `${year + 1}-01` }))
  expect(sums.mock.calls.map(([, , months]) => months)).toEqual([...years, ...years])
})

test('a January lists what its year opens with, and a few typed rows leave the others with the open December', async () => {
  const books = await openClosingBooks({ startPeriod: '2025-12' })
  const list = async () =>
    Object.fromEntries(
      (await books.run(listInitialBalancesCommand, { period: '2026-01' }))
        .map((row) => [row.subject_code, (row.debit_amount - row.credit_amount) / 100] as const)
        .filter(([, yuan]) => yuan !== 0),
    )
  await books.saveOpening('2025-12', OPENING)
  expect(await list()).toEqual(OPENING)
  await books.saveOpening('2026-01', { ...TYPED, 1122: 0, 1123: 100 })
  // This is booked in the open December after the typing, and must show in January beside the
  // typed rows.
  await books.book(PURCHASE)
  const opening = { 1123: 100, 4001: -100, ...PURCHASE, ...TYPED }
  expect(await list()).toEqual(opening)
  // The balances read for the first day of January have to agree with the list.
  expect(await books.readBalances('opening', '2026-01-01')).toEqual(opening)
})

test('a carried balance above the limit for typed amounts can be saved as it stands, and only so', async () => {
  const books = await openClosingBooks({ startPeriod: '2025-12' })
  await books.saveOpening('2025-12', { 1122: 9e10, 4001: -9e10 })
  await books.book({ 1122: 9e10, 4001: -9e10 })
  // 9e10 of opening and 9e10 of movement make 18e10, more than may be typed, though neither part
  // alone is refused.
  await books.close('2025-12')
  const january = { 1122: 18e10, 4001: -18e10, ...PURCHASE }
  await books.saveOpening('2026-01', january)
  expect(books.readOpening('2026-01')).toEqual(january)
  // One yuan more, the same amount on the other side, or the same amount on another subject: none
  // of these is the carried balance, so each is refused.
  for (const typed of [{ 1122: 18e10 + 1 }, { 1122: -18e10 }, { 1123: 18e10 }] as Record<string, number>[]) {
    await expect(books.saveOpening('2026-01', typed)).rejects.toThrow('金额不得超过')
  }
})
