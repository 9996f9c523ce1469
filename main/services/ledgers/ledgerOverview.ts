import type { DatabaseSync } from 'node:sqlite'
import type { LedgerMonth, LedgerYearOverview } from '../../../shared/contracts/requests/ledger.ts'
import { toPeriod } from '../../../shared/periods.ts'
import { DELETED } from '../../../shared/vouchers/voucherStatus.ts'

type OverviewRow = LedgerYearOverview['ledger'] & LedgerMonth

/**
 * One year of a ledger, month by month; null when there is no such ledger. A single query, so that another
 * process cannot change the books between its parts.
 */
export function getLedgerYearOverview(
  db: DatabaseSync,
  ledgerId: number,
  year: number,
): LedgerYearOverview | null {
  const periods = Array.from({ length: 12 }, (_, index) => toPeriod(year, index + 1))
  // "Not deleted" is the condition of an index that holds all that is counted here.
  const rows = db
    .prepare(
      `SELECT ledger.id, name, standard_type, start_period, current_period, month.value AS period,
         CASE
           WHEN month.value < start_period THEN 'not_started'
           WHEN EXISTS (
             SELECT 1 FROM periods WHERE ledger_id = ledger.id AND period = month.value AND is_closed = 1
           ) THEN 'closed'
           ELSE 'open'
         END AS status,
         (SELECT COUNT(*) FROM vouchers
          WHERE ledger_id = ledger.id AND period = month.value AND status <> ${DELETED}) AS voucherCount
       FROM ledgers ledger JOIN json_each(?) month
       WHERE ledger.id = ? ORDER BY month.key`,
    )
    .all(JSON.stringify(periods), ledgerId) as unknown as OverviewRow[]
  const first = rows[0]
  if (!first) return null
  const { id, name, standard_type, start_period, current_period } = first
  return {
    ledger: { id, name, standard_type, start_period, current_period },
    year,
    months: rows.map(({ period, status, voucherCount }) => ({ period, status, voucherCount })),
  }
}
