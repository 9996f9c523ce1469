/*
 * Writes one row straight into `report_snapshots` and answers its id. The caller's fields replace
 * the defaults one by one, and the columns of the statement follow from whatever keys the row ends
 * up with.
 */
import type { DatabaseSync } from 'node:sqlite'
import type { ReportSnapshotSummary } from '../../../shared/contracts/requests/report.ts'
import type { ReportSnapshotContent } from '../../../shared/contracts/statement.ts'

type StoredFields = Omit<ReportSnapshotSummary, 'id' | 'ledger_id' | 'ledger_name' | 'standard_type'>

/** A snapshot as any version or any backup may have left it: the balance sheet of March 2024 unless told otherwise. */
export function insertTestSnapshot(
  db: DatabaseSync,
  ledgerId: number,
  { content = {}, ...fields }: Partial<StoredFields> & { content?: Partial<ReportSnapshotContent> } = {},
): number {
  // The defaults don't follow one another: whoever passes another `end_period` must also pass the
  // matching `as_of_date`, `period` and `report_name`.
  const row = {
    ledger_id: ledgerId,
    report_type: 'balance_sheet',
    report_name: '资产负债表 2024.03',
    period: '2024.03',
    start_period: '2024-03',
    end_period: '2024-03',
    as_of_date: '2024-03-31',
    generated_at: '2024-04-01T08:00:00.000Z',
    content_json: JSON.stringify(content),
    ...fields,
  }
  // A list in a template string is joined by commas, so the same names give the columns and the
  // parameters, `ledger_id,…` and `:ledger_id,…`.
  const names = Object.keys(row)
  const insert = db.prepare(
    `INSERT INTO report_snapshots (${names}) VALUES (${names.map((name) => `:${name}`)})`,
  )
  return Number(insert.run(row).lastInsertRowid)
}
