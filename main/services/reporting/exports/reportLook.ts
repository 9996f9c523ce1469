import type { ReportType } from '../../../../shared/contracts/statement.ts'

// What the workbook and the page of a statement have in common.

/** The equity statement has fourteen columns. */
export function isLandscape(reportType: ReportType): boolean {
  return reportType === 'equity_statement'
}
