/*
 * Builds the pieces that statements share: head, columns, rows and totals. Amounts stay bigint
 * until a cell or total is made, where `toExactCents` converts them. A row begins with its label,
 * and its other cells must follow the order of the columns.
 */
import type {
  ReportScope,
  ReportTotal,
  ReportType,
  StatementContent,
} from '../../../../../shared/contracts/statement.ts'
import type { TableCell, TableColumn, TableRow } from '../../../../../shared/contracts/table.ts'
import { toExactCents } from '../../../../../shared/money.ts'
import type { StatementLedger } from './statementChart.ts'

/** The fields with which every statement begins. */
export function createStatementHead(
  { title, reportType, formCode }: { title: string; reportType: ReportType; formCode: string },
  ledger: StatementLedger,
  scope: ReportScope,
  generatedAt: string,
): Omit<StatementContent, 'tables' | 'sections' | 'totals'> {
  return {
    title,
    reportType,
    period: scope.periodLabel,
    ledgerName: ledger.name,
    standardType: ledger.standard_type,
    generatedAt,
    scope,
    formCode,
  }
}

/** Makes a column of each key and its label, in their order. */
export function createColumns(labels: Record<string, string>): TableColumn[] {
  // JavaScript lists integer-like keys such as "10" first, whatever their place in the object, so
  // only other keys keep the written order.
  return Object.entries(labels).map(([key, label]) => ({ key, label }))
}

export function createAmountRow(key: string, label: string, amounts: readonly bigint[]): TableRow {
  return { key, cells: [createTextCell(label), ...amounts.map(createAmountCell)] }
}

/** A label with empty texts where the other rows have amounts. */
export function createHeadingRow(key: string, label: string, amountCount: number): TableRow {
  // The count must match the amounts of the neighbouring rows: 2 gives three cells, the label and
  // two empty texts.
  return {
    key,
    cells: [createTextCell(label), ...Array.from({ length: amountCount }, () => createTextCell(''))],
  }
}

export function createTotal(key: string, label: string, cents: bigint): ReportTotal {
  return { key, label, amountCents: toExactCents(cents) }
}

function createTextCell(value: string): TableCell {
  return { value }
}

/**
 * Passed straight to `map`, so a second parameter here would receive the index.
 */
function createAmountCell(cents: bigint): TableCell {
  return { value: toExactCents(cents), isAmount: true }
}
