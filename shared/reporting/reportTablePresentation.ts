import type { ReportLine, ReportScope, ReportTable, ReportType } from '../contracts/statement.ts'
import type { TableCell, TableColumn } from '../contracts/table.ts'

/** What the user chooses about the look of a statement. It travels with every export and print. */
export interface ReportRenderOptions {
  /** Only false hides the prior-year column of a cash-flow statement. */
  showCashflowPreviousAmount?: boolean
}

export type ReportAmountMode = 'cents' | 'yuan'

type Months = Pick<ReportScope, 'startPeriod' | 'endPeriod'>

/** The one step between a statement's tables and their reader: on screen, in a file or on paper. */
export function buildPresentedReportTables(
  reportType: ReportType,
  tables: readonly ReportTable[] | undefined,
  options?: ReportRenderOptions,
  amountMode: ReportAmountMode = 'cents',
  scope?: Months,
): ReportTable[] | undefined {
  const { showCashflowPreviousAmount } = normalizeReportRenderOptions(reportType, options)
  return tables?.map((table) => {
    const isShown = (_: unknown, position: number) =>
      showCashflowPreviousAmount || table.columns[position]?.key !== 'previous'
    return {
      ...table,
      columns: table.columns
        .filter(isShown)
        .map((column) => ({ ...column, label: scope ? relabel(reportType, column, scope) : column.label })),
      rows: table.rows.map((row) => ({
        ...row,
        cells: row.cells.filter(isShown).map((cell) => presentCell(cell, amountMode)),
      })),
    }
  })
}

export function normalizeReportRenderOptions(
  reportType: ReportType,
  options?: ReportRenderOptions,
): Required<ReportRenderOptions> {
  return {
    showCashflowPreviousAmount:
      reportType !== 'cashflow_statement' || options?.showCashflowPreviousAmount !== false,
  }
}

/** A heading's cell in an amount column holds an empty text. */
export function holdsAmount(cell: TableCell): cell is TableCell & { value: number } {
  return cell.isAmount === true && typeof cell.value === 'number'
}

/** Whether a line is a sum, by its first text. */
export function resolveRowHighlightKindByLabel(label: string): 'total' | 'subtotal' | undefined {
  if (label.includes('总计')) return 'total'
  return label.includes('合计') ? 'subtotal' : undefined
}

/** The first text of a line in a statement that was stored without tables: "1 1001 库存现金". */
export function describeReportLine({ lineNo, code, label }: ReportLine): string {
  return [lineNo, code].filter(Boolean).concat(label).join(' ')
}

function presentCell(cell: TableCell, amountMode: ReportAmountMode): TableCell {
  return amountMode === 'yuan' && holdsAmount(cell) ? { ...cell, value: cell.value / 100 } : { ...cell }
}

/** "This month" and "this year" would mislead where the figures cover other months. */
function relabel(reportType: ReportType, column: TableColumn, scope: Months): string {
  if (reportType === 'activity_statement') return relabelActivity(column.label, scope)
  return reportType === 'cashflow_statement' ? relabelCashFlow(column, scope) : column.label
}

function relabelActivity(label: string, { startPeriod, endPeriod }: Months): string {
  if (startPeriod === endPeriod) return label
  const year = endPeriod.slice(0, 4)
  const named = label.replace(/^本月数/, () => `${year}年${Number(endPeriod.slice(5))}月数`)
  return startPeriod.startsWith(year) ? named : named.replace(/^本年累计数/, () => `${year}年累计数`)
}

function relabelCashFlow({ key, label }: TableColumn, { startPeriod, endPeriod }: Months): string {
  if (key === 'previous' && label === '上期金额') return '上年同期金额'
  const year = endPeriod.slice(0, 4)
  if (startPeriod === `${year}-01` && endPeriod === `${year}-12`) return label
  if (key === 'current' && label === '本年金额') return '本期金额'
  return key === 'previous' && label === '上年金额' ? '上年同期金额' : label
}
