/*
 * Runs the voucher queries against a database that is opened before each test, with one ledger
 * starting in January 2026. Vouchers are saved through the test helpers and then rewritten by
 * plain SQL, so that a test can set words, numbers, statuses and periods directly. Lists are
 * mostly compared as short texts in their order, which checks filtering and sorting at once.
 */
import type { DatabaseSync } from 'node:sqlite'
import { beforeEach, expect, test } from 'vitest'
import type { VoucherListQuery } from '../../../shared/contracts/requests/voucher.ts'
import { createTestLedger, saveTestVoucher } from '../../../test/support/books.ts'
import { createTestContext } from '../../../test/support/commandContext.ts'
import { openTestDatabase } from '../../../test/support/testDatabase.ts'
import type { CommandContext } from '../../commands/framework/types.ts'
import {
  getNextVoucherNumber,
  listVoucherEntries,
  listVoucherSummaries,
  listVoucherSummariesInTurns,
} from './voucherCatalog.ts'

let db: DatabaseSync
let admin: CommandContext
let ledgerId: number

beforeEach(async () => {
  db = openTestDatabase()
  admin = createTestContext({ db, username: '张三', isAdmin: true })
  ledgerId = await createTestLedger(admin, { startPeriod: '2026-01' })
})

/** Vouchers that came from elsewhere: numbers and statuses as one likes. */
async function saveAs(word: string, number: number, { status = 0, day = '01', summary = '货款' } = {}) {
  const { voucherId } = await saveTestVoucher(admin, ledgerId, { date: `2026-01-${day}`, summary })
  db.prepare('UPDATE vouchers SET voucher_word = ?, voucher_number = ?, status = ? WHERE id = ?').run(
    word,
    number,
    status,
    voucherId,
  )
  return voucherId
}

test('the next number follows the highest of all words, deleted vouchers apart', async () => {
  expect(getNextVoucherNumber(db, ledgerId, '2026-01')).toBe(1)
  // Status 3 is the deleted one: its number 8 leaves the answer at 1.
  await saveAs('转', 8, { status: 3 })
  expect(getNextVoucherNumber(db, ledgerId, '2026-01')).toBe(1)
  await saveAs('记', 3)
  await saveAs('付', 5, { status: 2 })
  await saveAs('转', 2, { status: 1 })
  // The highest of 记3, 付5 and 转2 is 5, whatever the word, hence 6.
  expect(getNextVoucherNumber(db, ledgerId, '2026-01')).toBe(6)
  expect(getNextVoucherNumber(db, ledgerId, '2026-02')).toBe(1)
  expect(getNextVoucherNumber(db, ledgerId + 1, '2026-01')).toBe(1)
})

test('a list shows what its conditions have in common, the latest first', async () => {
  await saveAs('记', 1, { status: 2, day: '05' })
  await saveAs('转', 3, { day: '05', summary: 'Rent 2%' })
  await saveAs('记', 2, { status: 1, day: '09' })
  await saveAs('记', 4, { status: 3, day: '03' })
  const otherLedgerId = await createTestLedger(admin)
  await saveTestVoucher(admin, otherLedgerId)
  const list = (query: Partial<VoucherListQuery>) =>
    listVoucherSummaries(db, { ledgerId, ...query })
      .map((row) => `${row.voucher_word}${row.voucher_number}`)
      .join(' ')

  // 转3 and 记1 share the 5th, so the higher number goes first; the deleted 记4 is left out.
  expect(list({})).toBe('记2 转3 记1')
  expect(list({ status: 'all', keyword: '' })).toBe('记2 转3 记1 记4')
  expect(list({ status: 3 })).toBe('记4')
  expect(list({ status: 0 })).toBe('转3')
  expect(list({ period: '2026-02' })).toBe('')
  expect(list({ period: '2026-01', dateFrom: '2026-01-05', dateTo: '2026-01-08' })).toBe('转3 记1')
  // LIKE ignores the case of ASCII letters, so this finds 'Rent 2%'.
  expect(list({ keyword: 'RENT' })).toBe('转3')
  expect(list({ voucherId: 1 })).toBe('记1')
  expect(list({ voucherId: 1, ledgerId: otherLedgerId })).toBe('')
})

test('a voucher that moves while the list is read stands in it once', async () => {
  const movedId = await saveAs('记', 1)
  await saveAs('记', 2, { day: '05' })
  const move = (period: string) =>
    db
      .prepare('UPDATE vouchers SET period = ?, voucher_date = ? WHERE id = ?')
      .run(period, `${period}-09`, movedId)
  const readWhile = async (change: () => void) => {
    const list = listVoucherSummariesInTurns(db, { ledgerId })
    // The list function runs up to its first pause before it hands back a promise, so this change
    // falls after the data version and the newest period were read.
    change()
    return (await list).map((row) => row.voucher_date)
  }
  expect(await readWhile(() => move('2026-03'))).toEqual(['2026-03-09', '2026-01-05'])
  // March was read before this move to December 2025; without a second reading the voucher would
  // still show March 9.
  expect(await readWhile(() => move('2025-12'))).toEqual(['2026-01-05', '2025-12-09'])
  // Nothing is written here, so the parts read by period are joined, and must give the same list.
  expect(await readWhile(() => {})).toEqual(['2026-01-05', '2025-12-09'])
})

test('a voucher is found by any of its summaries and shown with the first', async () => {
  const voucherId = await saveAs('记', 1)
  // The entry of row 2 moves ahead to row 0, so row order, not the order of saving, has to decide
  // which summary is first.
  db.exec(`UPDATE voucher_entries SET summary = 'second' WHERE row_order = 1;
    UPDATE voucher_entries SET summary = 'first', row_order = 0 WHERE row_order = 2;
    DELETE FROM subjects WHERE code = '2202'`)
  // The keyword fits only the entry in row 1, yet the summary shown comes from row 0 and the
  // totals take in both.
  const [voucher] = listVoucherSummaries(db, { ledgerId, keyword: 'sec' })
  expect(voucher).toEqual({
    id: voucherId,
    ledger_id: ledgerId,
    period: '2026-01',
    voucher_date: '2026-01-01',
    voucher_number: 1,
    voucher_word: '记',
    status: 0,
    first_summary: 'first',
    creator_id: admin.actor!.id,
    auditor_id: null,
    bookkeeper_id: null,
    creator_name: '张三',
    auditor_name: null,
    bookkeeper_name: null,
    total_debit: 10000,
    total_credit: 10000,
  })
  const lines = listVoucherEntries(db, voucherId).map((entry) => [entry.summary, entry.subject_name])
  expect(lines).toEqual([
    ['first', null],
    ['second', '应收账款'],
  ])

  // Summaries join vouchers to their entries, so a voucher without any drops out even when asked
  // for by id.
  db.exec('DELETE FROM voucher_entries')
  expect(listVoucherSummaries(db, { ledgerId, voucherId })).toEqual([])
})
