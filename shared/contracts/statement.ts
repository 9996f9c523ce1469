import type { StandardType } from '../accountingStandards.ts'
import type { TableColumn, TableRow } from './table.ts'

export const REPORT_TYPES = [
  'balance_sheet',
  'income_statement',
  'cashflow_statement',
  'equity_statement',
  'activity_statement',
] as const

export type ReportType = (typeof REPORT_TYPES)[number]

/** The months that a statement covers: one for the balance sheet, a range for every other. */
export interface ReportScope {
  mode: 'month' | 'range'
  startPeriod: string
  endPeriod: string
  /** "2024.03" for a month, "2024.01-2024.06" for a range. */
  periodLabel: string
  startDate: string
  endDate: string
  /** The day of a balance sheet; null for a range. */
  asOfDate: string | null
  includeUnpostedVouchers: boolean
}

export interface ReportTable {
  key: string
  columns: TableColumn[]
  rows: TableRow[]
}

/** A line of a balance sheet, apart from the table that pairs the lines. */
export interface ReportLine {
  key: string
  label: string
  /** The line's number on the form; empty where the form has none. */
  lineNo?: string
  /** The subject's code; only older stored statements name one. */
  code?: string
  /** The balance at the end of the month. */
  amountCents: number
  /** The amounts in cents, by the key of their column. A heading has none. */
  cells?: Record<string, number>
}

export interface ReportSection {
  key: string
  title: string
  rows: ReportLine[]
}

/** A headline figure of a statement. */
export interface ReportTotal {
  key: string
  label: string
  amountCents: number
}

/** A statement as it is stored: all that showing, exporting and printing it need. Amounts are in cents. */
export interface ReportSnapshotContent {
  title: string
  reportType: ReportType
  /** The label of the scope. */
  period: string
  ledgerName: string
  standardType: StandardType
  generatedAt: string
  scope: ReportScope
  formCode?: string
  /** The columns of the lines in `sections`; only the non-profit balance sheet names them. */
  tableColumns?: TableColumn[]
  /** Every statement built today has exactly one; older stored ones may have only `sections`. */
  tables?: ReportTable[]
  sections: ReportSection[]
  totals: ReportTotal[]
}

/** A statement fresh from its builder. */
export interface StatementContent extends ReportSnapshotContent {
  formCode: string
  tables: [ReportTable]
}
