/*
 * Tests the closing commands against a ledger that starts in 2025-03 and is opened anew for each
 * test. The cases close and reopen periods through the real commands, then read the ledger row,
 * the opening balances and the operation log to see what was stored. In the balances a credit is
 * written as a negative number, so { 1122: 1, 4001: -1 } is balanced. Two tables at the end cover
 * refused input and missing rights.
 */
import { beforeEach, expect, test } from 'vitest'
import { createTestContext } from '../../../test/support/commandContext.ts'
import { type ClosingBooks, openClosingBooks } from '../../../test/support/features/closingBooks.ts'
import { loadLedger } from '../../services/ledgers/ledgerCatalog.ts'
import { createSubjectCommand } from '../accounts/accountCommands.ts'
import type { Command } from '../framework/types.ts'
import {
  closePeriodCommand as close,
  executeCarryForwardCommand as execute,
  listCarryForwardRulesCommand as list,
  previewCarryForwardCommand as preview,
  reopenPeriodCommand as reopen,
  saveCarryForwardRulesCommand as save,
} from './periodCommands.ts'

let books: ClosingBooks

beforeEach(async () => {
  books = await openClosingBooks({ startPeriod: '2025-03' })
})

const readLedger = () => loadLedger(books.db, books.ledgerId)

test('a close moves the ledger forward only, and a reopening takes it back', async () => {
  await books.book({ 1122: 1, 6001: -1 }, { status: 1 })
  expect(await books.close('2025-06')).toEqual({
    carriedForward: false,
    nextPeriod: '2025-07',
    carriedCount: 0,
  })
  // March and May lie before the June already closed, so the current period stays at 2025-07
  // instead of falling back to 2025-04 or 2025-06.
  await books.close('2025-03')
  await books.close('2025-05')
  expect(readLedger().current_period).toBe('2025-07')
  // May and June are both closed after March; the message names the nearer one. June has no closed
  // period after it and can be reopened.
  expect(await books.refuse(reopen, { period: '2025-03' })).toContain('存在后续已结账期间（2025-05）')
  expect(await books.run(reopen, { period: '2025-06' })).toEqual({ period: '2025-06' })

  const logs = books.readLogs('period')
  const closed = {
    period: { period: '2025-06', is_closed: 1, closed_at: expect.any(String) },
    ledger: { current_period: '2025-07' },
  }
  // There was no row for the period before its first close, hence null. The reopening below keeps
  // the row and merely clears its mark and its time.
  expect(logs[0]).toMatchObject({
    event: 'close period 2025-06',
    details: { before: { period: null, ledger: { current_period: '2025-03' } }, after: closed },
  })
  // Index 3 follows the three closes of June, March and May. Its before equals the after of the
  // June close, as nothing in between touched that row or the current period.
  expect(logs[3]).toEqual({
    event: 'reopen period 2025-06',
    details: {
      before: closed,
      after: {
        period: { period: '2025-06', is_closed: 0, closed_at: null },
        ledger: { current_period: '2025-06' },
      },
    },
  })
})

test('closing a closed December carries nothing, and logs only what has changed', async () => {
  await books.saveOpening('2025-03', { 1122: 1, 4001: -1 })
  await books.close('2025-12')
  // Changes an opening balance that the first close carried over. Had the second close carried
  // again, 1122 would be back at 1 instead of 2.
  await books.saveOpening('2026-01', { 1122: 2 })
  expect(await books.close('2025-12')).toEqual({
    carriedForward: false,
    nextPeriod: '2026-01',
    carriedCount: 0,
  })
  expect(books.readOpening('2026-01')).toEqual({ 1122: 2, 4001: -1 })
  expect(books.readLogs('period')).toHaveLength(1)

  await books.enter('2025-12')
  await books.close('2025-12')
  await books.run(createSubjectCommand, { parentCode: '6602', code: '660201', name: '办公费' })
  // Leaves the new child subject without a rule, so that the next close has one to attach.
  books.db.exec(`DELETE FROM pl_carry_forward_rules WHERE from_subject_code = '660201'`)
  await books.close('2025-12')
  // Four closes leave three logs, since the second changed nothing. The last one is there for its
  // rules: one more after the close than before it.
  const attached = books
    .readLogs('period')
    .map(({ details }) => details.rulesAfter.length - details.rulesBefore.length)
  expect(attached).toEqual([0, 0, 1])
  // Rules attached by a close are told in the log of the period, not in a log of their own.
  expect(books.readLogs('plCarryForward')).toEqual([])
})

test('the year end carries each subject by itself, on the side of its sign, by the period of its vouchers', async () => {
  // Worked through to the new year: 1122 is 3 - 8 = -5, 2202 is -8 + 3 = -5, 1403 is 5 - 5 = 0 and
  // gets no row, and 6602 is 10 from its voucher alone.
  await books.saveOpening('2025-03', { 1122: 3, 2202: -8, 1403: 5 })
  await books.book({ 1122: -8, 2202: 3, 1403: -5, 6602: 10 })
  // Stays out of the result: if this voucher counted, 2202 would be -6 and 1405 would have a row.
  await books.book({ 1405: 1, 2202: -1 }, { status: 1 })
  // The dates now lie in 2026, yet the amounts are still carried out of 2025, because the period
  // of a voucher decides and not its date.
  books.db.exec(`UPDATE vouchers SET voucher_date = '2026-02-01'`)
  await books.run(createSubjectCommand, { parentCode: '2202', code: '220201', name: '甲' })
  // The child gets its own row of -4 in the new year, and the parent stays at -5 rather than
  // taking it in as -9.
  await books.saveOpening('2025-03', { 220201: -4 })
  // Stale balances that the close must replace: 1122 becomes -5, and 1403 loses its row because it
  // ends the year at 0.
  await books.saveOpening('2026-01', { 1403: 99, 1122: 99 })
  expect(await books.close('2025-12')).toEqual({
    carriedForward: true,
    nextPeriod: '2026-01',
    carriedCount: 4,
  })
  expect(books.readOpening('2026-01')).toEqual({ 1122: -5, 2202: -5, 220201: -4, 6602: 10 })
  // A row fills its debit or its credit, not both, so the smaller of the two is 0. A negative
  // amount beside a 0 would show up here as well.
  expect(
    books.db.prepare('SELECT * FROM initial_balances WHERE min(debit_amount, credit_amount) <> 0').all(),
  ).toEqual([])
})

test('reopening a month before the start takes the start and its balances along', async () => {
  await books.saveOpening('2025-03', { 1122: 1 })
  // Two months before the start but in the same year, which is allowed. The table below shows
  // 2024-12 being refused.
  await books.close('2025-01')
  await books.run(reopen, { period: '2025-01' })
  expect(readLedger()).toMatchObject({ start_period: '2025-01', current_period: '2025-01' })
  expect(books.readOpening('2025-01')).toEqual({ 1122: 1 })
})

// Months need two digits and must exist, and 9999-12 has no following period to move to. In the
// rule with the number 6001 it is the missing toSubjectCode that is refused, so a numeric code
// passes. The null ledger id is not reported, because the rules are looked at first.
test.each<[string, Command, object]>([
  ['INTERNAL_ERROR 会计期间格式应为 YYYY-MM', close, { period: '2025-13' }],
  ['INTERNAL_ERROR 会计期间格式应为 YYYY-MM', reopen, { period: '2025-1' }],
  ['INTERNAL_ERROR 会计期间格式应为 YYYY-MM', preview, { period: '2025-1' }],
  ['INTERNAL_ERROR 会计期间不能晚于 9999-12', close, { period: '9999-12' }],
  ['INTERNAL_ERROR 无法结转早于账套启用年份的期末余额', close, { period: '2024-12' }],
  ['INTERNAL_ERROR 账套不存在', close, { ledgerId: 9, period: '2025-03' }],
  ['INTERNAL_ERROR 当前期间尚未结账，不能反结账', reopen, { period: '2025-03' }],
  ['VALIDATION_ERROR rules 必须为数组', save, { ledgerId: null }],
  ['VALIDATION_ERROR 第 1 条损益结转规则格式不正确', save, { rules: ['6001'] }],
  ['VALIDATION_ERROR toSubjectCode 必须为字符串', save, { rules: [{ fromSubjectCode: 6001 }] }],
  [
    'VALIDATION_ERROR includeUnpostedVouchers 必须为布尔值',
    execute,
    { period: '2025-03', includeUnpostedVouchers: 'yes' },
  ],
])('%s (%#)', async (refusal, command, fields) => {
  expect(await books.refuse(command, fields)).toBe(refusal)
})

// Listing and previewing ask for no right beyond access to the ledger, so they appear in no row.
// Saving rules goes by the ledger settings, the other three by bookkeeping, and neither right
// includes the other.
test.each([
  [{}, [close, reopen, execute, save]],
  [{ bookkeeping: true }, [save]],
  [{ ledger_settings: true }, [close, reopen, execute]],
])('what a user with the rights %j may not do', async (permissions, forbidden) => {
  const user = createTestContext({ db: books.db, permissions, ledgerIds: [books.ledgerId] })
  const refused: Command[] = []
  for (const command of [list, preview, close, reopen, execute, save]) {
    // One payload serves all six commands; each reads the fields it needs from it.
    const { error } = await command(user, { ledgerId: books.ledgerId, period: '2025-03', rules: [] })
    // Other errors are let through on purpose: a command that fails for want of data has still
    // passed the check of rights.
    if (error?.code === 'FORBIDDEN') refused.push(command)
  }
  expect(refused).toEqual(forbidden)
})
