import type { DatabaseSync, SQLInputValue } from 'node:sqlite'
import { AUDITED, POSTED, UNAUDITED } from '../../../shared/vouchers/voucherStatus.ts'

/**
 * Debit less credit in cents, by subject code. Big integers: what was booked on each side of a subject may pass
 * what a number holds exactly, while its balance is small.
 */
export type NetAmounts = Map<string, bigint>

/** What the vouchers of one month moved, without those that carry its result forward. */
export function sumMonthMovements(
  db: DatabaseSync,
  ledgerId: number,
  { period, includeUnpostedVouchers }: { period: string; includeUnpostedVouchers: boolean },
): NetAmounts {
  const statuses = includeUnpostedVouchers ? [UNAUDITED, AUDITED, POSTED] : [POSTED]
  const vouchers = `period = ? AND is_carry_forward = 0 AND status IN (${statuses.join(', ')})`
  return readNetAmounts(db, toMovementQuery(vouchers), ledgerId, period)
}

/** What all posted vouchers moved from one month until before another. */
export function sumPostedMovements(
  db: DatabaseSync,
  ledgerId: number,
  { from, before }: { from: string; before: string },
): NetAmounts {
  const vouchers = `period >= ? AND period < ? AND status = ${POSTED}`
  return readNetAmounts(db, toMovementQuery(vouchers), ledgerId, from, before)
}

/** The opening rows of exactly this month. */
export function listOpeningAmounts(db: DatabaseSync, ledgerId: number, period: string): NetAmounts {
  const query = `SELECT subject_code, debit_amount - credit_amount FROM initial_balances
    WHERE ledger_id = ? AND period = ?`
  return readNetAmounts(db, query, ledgerId, period)
}

function toMovementQuery(voucherCondition: string): string {
  return `SELECT subject_code, sum(debit_amount - credit_amount)
    FROM vouchers JOIN voucher_entries ON voucher_id = vouchers.id
    WHERE ledger_id = ? AND ${voucherCondition} GROUP BY subject_code`
}

function readNetAmounts(db: DatabaseSync, sql: string, ...values: SQLInputValue[]): NetAmounts {
  const query = db.prepare(sql)
  query.setReadBigInts(true)
  query.setReturnArrays(true)
  return new Map(query.all(...values) as unknown as [string, bigint][])
}
