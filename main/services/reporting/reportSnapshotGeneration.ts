/*
 * Computes a statement for a ledger and its months, and stores it as a snapshot if asked to. Both
 * exported functions share one computation, so a content that is merely built is made the same way
 * as a stored one. Storing inserts the content as JSON beside the columns by which it is listed,
 * and leaves it to the table's unique index to refuse a duplicate.
 */
import type { DatabaseSync } from 'node:sqlite'
import type {
  GenerateReportPayload,
  ReportSnapshotDetail,
} from '../../../shared/contracts/requests/report.ts'
import type { ReportScope, ReportSnapshotContent } from '../../../shared/contracts/statement.ts'
import { buildPresentedReportTables } from '../../../shared/reporting/reportTablePresentation.ts'
import { sqliteErrorCode } from '../../runtime/sqliteErrors.ts'
import { loadLedger } from '../ledgers/ledgerCatalog.ts'
import { getReportSnapshotSummary } from './reportSnapshotCatalog.ts'
import { buildStatement, type StatementOptions } from './statements/buildStatement.ts'
import { normalizeTimestamp } from './statements/generationTime.ts'
import { buildScope } from './statements/reportScope.ts'

export interface ReportGenerationParams extends GenerateReportPayload {
  /** The time of generation; the present when absent. */
  now?: string | Date
  generatedBy?: number
}

const DUPLICATE = '已存在同会计期间同类型的报表，请先删除原报表后再生成'

/** Computes a statement and stores it as it is now. A ledger keeps one of each type for the same months. */
export function generateReportSnapshot(
  db: DatabaseSync,
  params: ReportGenerationParams,
): ReportSnapshotDetail {
  // The content is complete before anything is written, so a failed computation leaves no row
  // behind.
  const content = buildReportSnapshotContentForExport(db, params)
  // The summary is read back by the new id because the ledger's name and standard type come from
  // the join. The content is the one just built and is not parsed again.
  return { ...getReportSnapshotSummary(db, writeSnapshot(db, params, content)), content }
}

/** The content that a snapshot would have. Nothing is stored. */
export function buildReportSnapshotContentForExport(
  db: DatabaseSync,
  {
    ledgerId,
    reportType,
    month,
    startPeriod,
    endPeriod,
    includeUnpostedVouchers,
    now,
  }: ReportGenerationParams,
  options?: StatementOptions,
): ReportSnapshotContent {
  const ledger = loadLedger(db, ledgerId)
  const scope = buildScope(reportType, month, startPeriod, endPeriod, includeUnpostedVouchers === true)
  const content = buildStatement(db, ledger, scope, reportType, normalizeTimestamp(now), options)
  // The tables are replaced by their presented form before storing, so the snapshot holds that
  // form.
  return {
    ...content,
    tables: buildPresentedReportTables(reportType, content.tables, undefined, 'cents', scope),
  }
}

function buildReportName(title: string, { periodLabel, includeUnpostedVouchers }: ReportScope): string {
  return `${title} ${periodLabel}${includeUnpostedVouchers ? '（含未记账凭证）' : ''}`
}

function writeSnapshot(
  db: DatabaseSync,
  params: ReportGenerationParams,
  content: ReportSnapshotContent,
): number {
  const { scope } = content
  const insert = db.prepare(
    `INSERT INTO report_snapshots (ledger_id, report_type, report_name, period, start_period, end_period, as_of_date,
       include_unposted_vouchers, generated_by, generated_at, content_json)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
  )
  // An existing report is not overwritten. The unposted flag is not in the index, so a report with
  // unposted vouchers collides with one without them for the same months.
  try {
    // The values follow the column list above. SQLite binds neither booleans nor undefined here,
    // hence 1 or 0 for the flag and null for an absent user.
    const { lastInsertRowid } = insert.run(
      params.ledgerId,
      params.reportType,
      buildReportName(content.title, scope),
      scope.periodLabel,
      scope.startPeriod,
      scope.endPeriod,
      scope.asOfDate,
      scope.includeUnpostedVouchers ? 1 : 0,
      params.generatedBy ?? null,
      content.generatedAt,
      JSON.stringify(content),
    )
    return Number(lastInsertRowid)
  } catch (error) {
    // Ledger, type and months are the table's one unique index.
    throw sqliteErrorCode(error) === 'SQLITE_CONSTRAINT_UNIQUE' ? new Error(DUPLICATE) : error
  }
}
