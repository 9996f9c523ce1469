import type { DatabaseSync } from 'node:sqlite'
import { isPeriod } from '../../../shared/periods.ts'
import { prepareOnce } from '../../database/prepareOnce.ts'

/** Where a subject's balance starts. The row holds all that came before its month. */
export interface OpeningRow {
  period: string
  /** Debit less credit. */
  netCents: bigint
}

/** By subject code, each subject's latest opening row at or before the month; a row of two zeros counts too. */
export function listOpeningRows(db: DatabaseSync, ledgerId: number, period: string): Map<string, OpeningRow> {
  const statement = db.prepare(
    `SELECT subject_code AS code, period, debit_amount - credit_amount AS netCents
     FROM initial_balances WHERE ledger_id = ? AND period <= ? ORDER BY period`,
  )
  statement.setReadBigInts(true)
  const rows = statement.all(ledgerId, period) as unknown as (OpeningRow & { code: string })[]
  return new Map(rows.map(({ code, ...row }) => [code, row]))
}

/** The months after this one that hold opening rows, earliest first. */
export function listOpeningPeriods(db: DatabaseSync, ledgerId: number, after: string): string[] {
  const query = prepareOnce(
    db,
    'SELECT DISTINCT period FROM initial_balances WHERE ledger_id = ? AND period > ? ORDER BY period',
  )
  return query.all(ledgerId, after).map(({ period }) => period as string)
}

/** Whether the subject's opening row already holds what happened in that month. */
export function isInOpeningRow(rows: ReadonlyMap<string, OpeningRow>, code: string, month: string): boolean {
  const row = rows.get(code)
  return row !== undefined && month < row.period
}

/**
 * The latest month among the rows. What lies before it counts as the year-end carry counted it: posted vouchers only,
 * carry-forward vouchers included. Else a voucher would count for the subjects without a row, and not for the others.
 */
export function findCarriedPeriod(rows: ReadonlyMap<string, OpeningRow>): string | undefined {
  let latest: string | undefined
  for (const { period } of rows.values()) if (latest === undefined || period > latest) latest = period
  return latest
}

/** The month whose opening rows open a range: its first, or the ledger's start when that lies inside it. */
export function getOpeningPeriod(
  ledgerStart: string,
  range: { startPeriod: string; endPeriod: string },
): string {
  return range.startPeriod < ledgerStart && ledgerStart <= range.endPeriod ? ledgerStart : range.startPeriod
}

/** The month from which the entries of a subject without an opening row count. */
export function getEffectiveLedgerStartPeriod(
  ledger: { start_period: string; current_period: string },
  targetPeriod: string,
): string {
  const periods = [ledger.start_period, ledger.current_period, targetPeriod]
  return periods.filter(isPeriod).sort()[0] ?? ledger.start_period
}
