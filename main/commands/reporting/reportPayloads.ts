/*
 * Turns the untyped payload of a report command into checked arguments. `asReportFields` comes
 * first and yields the record from which the other readers pick their fields. Most refusals go
 * through `invalid` or the shared normalizers and reach the caller as VALIDATION_ERROR, while the
 * plain error in `readList` ends as INTERNAL_ERROR. Whether the user may open a ledger is not
 * decided here but by the commands.
 */
import type { ReportSnapshotFilters } from '../../../shared/contracts/requests/report.ts'
import type { ReportType } from '../../../shared/contracts/statement.ts'
import type { Fields } from '../../../shared/isRecord.ts'
import { invalid } from '../../runtime/commandError.ts'
import type { ReportOutput } from '../../services/reporting/exports/reportExport.ts'
import { toReportExportFormat } from '../../services/reporting/exports/reportExportPaths.ts'
import type { ReportGenerationParams } from '../../services/reporting/reportSnapshotGeneration.ts'
import { readLedgerId, readRenderOptions } from '../framework/payloadFields.ts'
import {
  asCommandPayloadRecord,
  normalizeOptionalPositiveInteger,
  normalizePositiveInteger,
  normalizePositiveIntegerArray,
} from '../framework/payloadNormalizers.ts'

export const NO_SNAPSHOT_CHOSEN = '请先选择至少一张报表'

/**
 * A missing payload is read as an empty record, so the complaint is about the field that is
 * lacking and not about the payload's form.
 */
export function asReportFields(payload: unknown): Fields {
  return asCommandPayloadRecord(payload ?? {}, '报表 payload 格式不正确')
}

export function readSnapshotId({ snapshotId }: Fields): number {
  return normalizePositiveInteger(snapshotId, 'snapshotId', '缺少报表快照 snapshotId')
}

/**
 * Keeps order and repeats, since the batch export makes one file for each entry. An entry that is
 * no positive integer, such as `x`, is refused under the field name `snapshotIds`.
 */
export function readSnapshotIds({ snapshotIds }: Fields): number[] {
  if (!Array.isArray(snapshotIds) || snapshotIds.length === 0) throw invalid(NO_SNAPSHOT_CHOSEN)
  return normalizePositiveIntegerArray(snapshotIds, 'snapshotIds')
}

/** Where it is named, the snapshots must belong to it. */
export function readOptionalLedgerId({ ledgerId }: Fields): number | undefined {
  return normalizeOptionalPositiveInteger(ledgerId, 'ledgerId')
}

/**
 * The ledger is left out of the result because the caller reads it separately and checks access to
 * it first. An absent filter becomes an empty list, which narrows nothing.
 */
export function readListFilters(fields: Fields): Omit<ReportSnapshotFilters, 'ledgerId'> {
  return { reportTypes: readList(fields, 'reportTypes'), periods: readList(fields, 'periods') }
}

/** Which months and which types there are is for the statements to say. */
export function readGenerationParams(fields: Fields): ReportGenerationParams {
  // Keeps null and undefined from becoming the words "null" and "undefined". A number is turned
  // into text, so the month 202402 becomes `202402` and is refused later for its form.
  const text = (value: unknown) => (value == null ? undefined : String(value))
  // The cast on the report type checks nothing, so an unknown one travels on to the generation.
  // Unposted vouchers are included for a real `true` alone: the text `true` counts as no. A `now`
  // that is neither text nor a Date is dropped.
  return {
    ledgerId: readLedgerId(fields),
    reportType: String(fields.reportType) as ReportType,
    month: text(fields.month),
    startPeriod: text(fields.startPeriod),
    endPeriod: text(fields.endPeriod),
    includeUnpostedVouchers: fields.includeUnpostedVouchers === true,
    now: typeof fields.now === 'string' || fields.now instanceof Date ? fields.now : undefined,
  }
}

export function readReportOutput({ format, renderOptions }: Fields): ReportOutput {
  return {
    format: toReportExportFormat(format),
    renderOptions: readRenderOptions(renderOptions),
  }
}

/** As it was typed, blanks too; an empty one counts as missing. */
export function readOptionalPath(fields: Fields, field: 'filePath' | 'directoryPath'): string | undefined {
  // Null takes the same way as an empty text, while a number or an object is refused with the name
  // of its field.
  const path = fields[field] ?? ''
  if (typeof path !== 'string') throw invalid(`${field} 必须为字符串`, { field })
  return path || undefined
}

function readList(fields: Fields, field: string): string[] {
  const list = fields[field] ?? []
  // A lone text such as `2024.02` is refused here and not taken as a list of one.
  if (!Array.isArray(list)) throw new Error(`${field} 必须为数组`)
  return list.map(String)
}
