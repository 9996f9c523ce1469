/*
 * Words the four texts that stand above a statement: title, ledger, period and unit. The title is
 * the first name that is not empty, and the period is read from the content's scope, as one day or
 * as a span of months. The texts are plain, so a caller that writes markup has to escape them.
 */
import type { ReportSnapshotDetail } from '../../../../shared/contracts/requests/report.ts'
import type { ReportScope } from '../../../../shared/contracts/statement.ts'
import { parsePeriod } from '../../../../shared/periods.ts'
import { toOneLine } from '../../exports/exportNames.ts'

export const REPORT_EXPORT_FALLBACK_NAME = '报表导出'

/** What stands above a statement's lines, in the workbook and on the page alike. */
export function describeReportHeading(detail: ReportSnapshotDetail) {
  return {
    title: getDisplayTitle(detail),
    ledger: `编制单位：${detail.ledger_name}`,
    period: `会计期间：${formatExportPeriodLabel(detail.content.scope)}`,
    unit: '单位：元',
  }
}

/**
 * The content's title comes first, then the name on the row. An empty text falls through too,
 * which ?? would not allow.
 */
export function getDisplayTitle({ content, report_name }: ReportSnapshotDetail): string {
  return toOneLine(content.title) || toOneLine(report_name) || REPORT_EXPORT_FALLBACK_NAME
}

/** The day of a balance sheet, else the months: 2024年3月31日, 2024年1-3月. */
export function formatExportPeriodLabel(scope: ReportScope): string {
  if (scope.mode === 'month') return formatDay(scope.asOfDate || scope.endDate)
  const [start, end] = [splitPeriod(scope.startPeriod), splitPeriod(scope.endPeriod)]
  if (start.year !== end.year) return `${start.year}年${start.month}月-${end.year}年${end.month}月`
  return `${start.year}年${start.month === end.month ? start.month : `${start.month}-${end.month}`}月`
}

function formatDay(date: string): string {
  const match = /^(\d{4})-(\d{2})-(\d{2})$/.exec(date)
  // Number drops leading zeros, so 2024-03-05 gives 2024年3月5日. A text of another shape is shown as
  // it stands.
  return match ? `${match[1]}年${Number(match[2])}月${Number(match[3])}日` : date
}

function splitPeriod(period: string): { year: string; month: number } {
  const { month } = parsePeriod(period)
  return { year: period.slice(0, 4), month }
}
