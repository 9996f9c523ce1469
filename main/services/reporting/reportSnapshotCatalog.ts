/*
 * Lists, reads and deletes stored reports. Reads join the ledger, so its name and standard type
 * are the present ones, while the content keeps what was stored with it. A single read goes
 * through loadRow, which throws for an absent snapshot or one of another ledger, whereas deletion
 * answers false in both cases. Only the detail loads the content, and parseSnapshotRow fills its
 * gaps from the row.
 */
import type { DatabaseSync } from 'node:sqlite'
import type {
  ReportSnapshotDetail,
  ReportSnapshotFilters,
  ReportSnapshotSummary,
} from '../../../shared/contracts/requests/report.ts'
import type { ReportScope, ReportSnapshotContent } from '../../../shared/contracts/statement.ts'
import { getPeriodDateRange, PERIOD_FORMAT_MESSAGE } from '../../../shared/periods.ts'

type SnapshotRow = ReportSnapshotSummary & { content_json: string | null }

const SUMMARY_COLUMNS = `s.id, s.ledger_id, s.report_type, s.report_name, s.period, s.start_period, s.end_period,
  s.as_of_date, s.include_unposted_vouchers, s.generated_by, s.generated_at, l.name AS ledger_name, l.standard_type`
/**
 * The aliases s and l are used by the column list, so the two constants belong together.
 */
const SNAPSHOTS = 'report_snapshots s JOIN ledgers l ON l.id = s.ledger_id'

/** Newest first, and without their contents. */
export function listReportSnapshots(
  db: DatabaseSync,
  { ledgerId, reportTypes = [], periods = [] }: ReportSnapshotFilters,
): ReportSnapshotSummary[] {
  // The filters travel as JSON arrays, so the statement stays the same for any number of values,
  // and '[]' switches a condition off. The id settles the order of snapshots with the same time.
  return db
    .prepare(
      `SELECT ${SUMMARY_COLUMNS} FROM ${SNAPSHOTS}
       WHERE s.ledger_id = :ledgerId
         AND (:types = '[]' OR s.report_type IN (SELECT value FROM json_each(:types)))
         AND (:periods = '[]' OR s.period IN (SELECT value FROM json_each(:periods)))
       ORDER BY s.generated_at DESC, s.id DESC`,
    )
    .all({
      ledgerId,
      types: JSON.stringify(reportTypes),
      periods: JSON.stringify(periods),
    }) as unknown as ReportSnapshotSummary[]
}

/** With a ledger, only a snapshot of that ledger. The user's rights are the caller's question. */
export function getReportSnapshotDetail(
  db: DatabaseSync,
  snapshotId: number,
  ledgerId?: number,
): ReportSnapshotDetail {
  const columns = `${SUMMARY_COLUMNS}, s.content_json`
  return parseSnapshotRow(loadRow<SnapshotRow>(db, columns, snapshotId, ledgerId))
}

/** A stored statement without its content, which may be damaged. */
export function getReportSnapshotSummary(
  db: DatabaseSync,
  snapshotId: number,
  ledgerId?: number,
): ReportSnapshotSummary {
  return loadRow(db, SUMMARY_COLUMNS, snapshotId, ledgerId)
}

/** False when the ledger has no such snapshot. */
export function deleteReportSnapshot(db: DatabaseSync, snapshotId: number, ledgerId: number): boolean {
  // The ledger is part of the condition, so the snapshot of another ledger stays and no change is
  // counted.
  const statement = db.prepare('DELETE FROM report_snapshots WHERE id = ? AND ledger_id = ?')
  return statement.run(snapshotId, ledgerId).changes > 0
}

function loadRow<Row extends ReportSnapshotSummary>(
  db: DatabaseSync,
  columns: string,
  snapshotId: number,
  ledgerId: number | undefined,
): Row {
  // The cast is not checked at run time: the columns passed in must match Row and include
  // ledger_id, which is compared below.
  const row = db.prepare(`SELECT ${columns} FROM ${SNAPSHOTS} WHERE s.id = ?`).get(snapshotId) as
    | Row
    | undefined
  if (!row) throw new Error('报表快照不存在')
  if (ledgerId !== undefined && ledgerId !== row.ledger_id) throw new Error('报表快照不属于当前账套')
  return row
}

/** Contents that earlier versions stored lack fields; the row knows most of them. */
function parseSnapshotRow({ content_json, ...summary }: SnapshotRow): ReportSnapshotDetail {
  // A null or empty column becomes an empty object, and so does the stored text null, which parses
  // without error. Text that is not JSON throws here.
  const stored: Partial<ReportSnapshotContent> = JSON.parse(content_json || '{}') ?? {}
  // Only null or absent fields are replaced, so empty texts and lists stay. The scope is taken
  // whole or built whole; a row with an unreadable period can thus still be read if its content
  // has a scope.
  return {
    ...summary,
    content: {
      title: stored.title ?? summary.report_name,
      reportType: stored.reportType ?? summary.report_type,
      period: stored.period ?? summary.period,
      ledgerName: stored.ledgerName ?? summary.ledger_name,
      standardType: stored.standardType ?? summary.standard_type,
      generatedAt: stored.generatedAt ?? summary.generated_at,
      scope: stored.scope ?? buildScopeFromRow(summary),
      formCode: stored.formCode ?? undefined,
      tableColumns: stored.tableColumns ?? undefined,
      tables: stored.tables ?? undefined,
      sections: stored.sections ?? [],
      totals: stored.totals ?? [],
    },
  }
}

function buildScopeFromRow(row: ReportSnapshotSummary): ReportScope {
  // A closing day marks a month report and is its end date. Without one, 2024-01 to 2024-02 runs
  // from 2024-01-01 to 2024-02-29.
  return {
    mode: row.as_of_date ? 'month' : 'range',
    startPeriod: row.start_period,
    endPeriod: row.end_period,
    periodLabel: row.period,
    startDate: loadDays(row.start_period).min,
    endDate: row.as_of_date ?? loadDays(row.end_period).max,
    asOfDate: row.as_of_date,
    includeUnpostedVouchers: row.include_unposted_vouchers === 1,
  }
}

function loadDays(period: string): { min: string; max: string } {
  const days = getPeriodDateRange(period)
  if (!days) throw new Error(PERIOD_FORMAT_MESSAGE)
  return days
}
