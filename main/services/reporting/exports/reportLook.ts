import type { ReportType } from '../../../../shared/contracts/statement.ts'

// What the workbook and the page of a statement have in common.

export const HIGHLIGHT_COLOURS = { subtotal: 'ecfdf5', total: 'eff6ff' }

/** The equity statement has fourteen columns. */
export function isLandscape(reportType: ReportType): boolean {
  return reportType === 'equity_statement'
}
