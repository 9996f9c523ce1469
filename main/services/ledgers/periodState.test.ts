/*
 * Checks the period rules against a test database: which month follows another, which vouchers
 * still wait, and when a month may be written to or reopened. Each test starts with a new database
 * and a ledger that begins in 2024-03, and closes months by writing their rows directly instead of
 * running a real closing. Expected messages are spelled out in full, so a change of wording shows
 * up here.
 */
import type { DatabaseSync } from 'node:sqlite'
import { beforeEach, expect, test } from 'vitest'
import { createTestLedger } from '../../../test/support/books.ts'
import { createTestContext } from '../../../test/support/commandContext.ts'
import { openTestDatabase } from '../../../test/support/testDatabase.ts'
import {
  assertPeriodReopenAllowed,
  assertPeriodWritable,
  getNextPeriod,
  getPeriodStatusSummary,
} from './periodState.ts'

let db: DatabaseSync
let ledgerId: number

beforeEach(async () => {
  db = openTestDatabase()
  ledgerId = await createTestLedger(createTestContext({ db, isAdmin: true }), { startPeriod: '2024-03' })
})

/**
 * A month may have its row already, as the start period does after creation, so a conflict turns
 * the existing row into a closed one.
 */
function close(...periods: string[]): void {
  const insert = db.prepare(
    `INSERT INTO periods (ledger_id, period, is_closed, closed_at) VALUES (?, ?, 1, '2024-06-01 08:00:00')
     ON CONFLICT DO UPDATE SET is_closed = 1, closed_at = excluded.closed_at`,
  )
  for (const period of periods) insert.run(ledgerId, period)
}

// The cases are a step within a year, a step over its end, and a year whose leading zero must not
// upset the carry.
test.each([
  ['2024-09', '2024-10'],
  ['2024-12', '2025-01'],
  ['0999-12', '1000-01'],
])('after %s comes %s', (period, next) => {
  expect(getNextPeriod(period)).toBe(next)
})

test.each(['2024-9', '2024-13', '24-09', '2024-09-01', ''])('%j is no period', (text) => {
  expect(() => getNextPeriod(text)).toThrow('会计期间格式应为 YYYY-MM')
})

test('no period comes after the last one that can be written', () => {
  expect(() => getNextPeriod('9999-12')).toThrow('会计期间不能晚于 9999-12')
})

// Statuses 0 and 1 wait for audit and for bookkeeping; the vouchers with 2 and 3 must appear in
// neither list.
test('the status names the vouchers that wait, by date and number', () => {
  close('2024-04')
  const insert = db.prepare(
    `INSERT INTO vouchers (ledger_id, period, voucher_date, voucher_word, voucher_number, status)
     VALUES (?, ?, ?, ?, ?, ?)`,
  )
  for (const [date, word, number, status] of [
    ['2024-04-05', '记', 2, 0],
    ['2024-04-05', '记', 12345, 0],
    ['2024-04-03', '转', 1, 0],
    ['2024-04-09', '付', 12, 1],
    ['2024-04-01', '记', 3, 2],
    ['2024-04-01', '记', 4, 3],
  ] as const) {
    insert.run(ledgerId, '2024-04', date, word, number, status)
  }
  // Same ledger, next month: it must stay out of the summary for 2024-04.
  insert.run(ledgerId, '2024-05', '2024-05-01', '记', 1, 0)

  const status = getPeriodStatusSummary(db, ledgerId, '2024-04')
  expect(status).toMatchObject({ period: '2024-04', is_closed: 1, closed_at: '2024-06-01 08:00:00' })
  // The voucher of 3 April comes first although it was inserted third. On 5 April 2 precedes
  // 12345, which an order by text would reverse. Labels are padded to four digits, and longer
  // numbers stay whole.
  expect(status.pending_audit_vouchers.map((voucher) => voucher.voucher_label)).toEqual([
    '转-0001',
    '记-0002',
    '记-12345',
  ])
  // The id is 4 because this was the fourth voucher inserted into a new database.
  expect(status.pending_bookkeep_vouchers).toEqual([
    { id: 4, voucher_number: 12, voucher_word: '付', status: 1, voucher_label: '付-0012' },
  ])
  // A month without a row reads as open and empty, not as an error.
  expect(getPeriodStatusSummary(db, ledgerId, '2031-01')).toEqual({
    period: '2031-01',
    is_closed: 0,
    closed_at: null,
    pending_audit_vouchers: [],
    pending_bookkeep_vouchers: [],
  })
})

// April is left open between closed months, so one set-up covers a blocked, an unclosed and a
// reopenable month.
test('only the latest closed period opens again, and closed ones take no vouchers', () => {
  close('2024-03', '2024-05', '2024-06')
  const reopen = (period: string) => () => assertPeriodReopenAllowed(db, ledgerId, period)
  // May and June are both closed later; the message names the nearer one.
  expect(reopen('2024-03')).toThrow('存在后续已结账期间（2024-05），请先反结账后续期间。')
  expect(reopen('2024-04')).toThrow('当前期间尚未结账，不能反结账')
  expect(reopen('2024-06')).not.toThrow()

  // April takes vouchers although May and June are closed: just the month's own state counts.
  expect(() => assertPeriodWritable(db, ledgerId, '2024-04')).not.toThrow()
  expect(() => assertPeriodWritable(db, ledgerId, '2024-05')).toThrow(
    '当前会计期间（2024-05）已结账，本期凭证不能新增或编辑；未审核、未记账凭证仅可删除，如需继续编辑请先反结账。',
  )
})
