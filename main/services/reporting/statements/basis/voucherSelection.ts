import type { DatabaseSync, SQLInputValue } from 'node:sqlite'
import { DELETED, POSTED } from '../../../../../shared/vouchers/voucherStatus.ts'
import type { MonthRange } from './monthRange.ts'

/** What decides whether, and where, a voucher counts. */
export interface VoucherStanding {
  /** The month of the voucher's date: the date places a voucher, not its period. */
  month: string
  isPosted: bigint
  isCarryForward: bigint
}

export const STANDING_COLUMNS = `substr(voucher.voucher_date, 1, 7) AS month, voucher.status = ${POSTED} AS isPosted,
  voucher.is_carry_forward = 1 AS isCarryForward`

// The plus keeps SQLite from the index of dates, which holds the vouchers of every ledger.
export const VOUCHER_IS_IN_RANGE = `voucher.ledger_id = :ledgerId AND voucher.status <> ${DELETED}
  AND +voucher.voucher_date BETWEEN :firstDay AND :lastDay`

// The CROSS JOIN makes it start from the ledger's vouchers, not from the entries of all ledgers.
export const ENTRIES_IN_RANGE = `FROM vouchers AS voucher
  CROSS JOIN voucher_entries AS entry ON entry.voucher_id = voucher.id WHERE ${VOUCHER_IS_IN_RANGE}`

/** Carry-forward vouchers would empty the very subjects that a statement reports, so they never count. */
export function isEffective(voucher: VoucherStanding, includeUnpostedVouchers: boolean): boolean {
  return !voucher.isCarryForward && (includeUnpostedVouchers || Boolean(voucher.isPosted))
}

/** The rows of a query that holds `VOUCHER_IS_IN_RANGE`, one by one, with every integer as a big one. */
export function queryRange<Row>(
  db: DatabaseSync,
  sql: string,
  { ledgerId, range }: { ledgerId: number; range: MonthRange },
  values: Record<string, SQLInputValue> = {},
): IteratorObject<Row> {
  const statement = db.prepare(sql)
  statement.setReadBigInts(true)
  const bounds = { ledgerId, firstDay: `${range.startPeriod}-01`, lastDay: `${range.endPeriod}-31` }
  return statement.iterate({ ...bounds, ...values }) as unknown as IteratorObject<Row>
}
