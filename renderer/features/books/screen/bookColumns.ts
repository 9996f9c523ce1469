import type { BalanceAmounts } from '../../../../shared/contracts/requests/book.ts'
import type { TableCell, TableColumn } from '../../../../shared/contracts/table.ts'

/** One column of a book: on the screen, in a file and on paper. */
export type BookColumn<Row> = TextColumn<Row> | AmountColumn<Row>

interface TextColumn<Row> extends TableColumn {
  /** In pixels, unless a text needs more, or as a share of the table. A column without one takes what is left. */
  width?: number | `${number}%`
  text(row: Row): string
  /** Stands for an empty text, on the screen only. */
  blank?: string
  /** 1 at the top; deeper ones are indented on the screen. */
  level?(row: Row): number
}

export interface AmountColumn<Row> extends TableColumn {
  /** The width is in pixels; a column grows where an amount needs more. */
  width: number
  cents(row: Row): number
  grouped: boolean
}

export function textColumn<Row>(
  key: string,
  label: string,
  text: (row: Row) => string,
  look: Pick<TextColumn<Row>, 'width' | 'align' | 'blank' | 'level'> = {},
): BookColumn<Row> {
  return { key, label, align: 'left', text, ...look }
}

export function centsColumn<Row>(
  key: string,
  label: string,
  cents: (row: Row) => number,
  { width = 120, grouped = false } = {},
): BookColumn<Row> {
  return { key, label, align: 'right', cents, width, grouped }
}

const BALANCE_LABELS = {
  opening_debit: '期初借方',
  opening_credit: '期初贷方',
  period_debit: '本期借方',
  period_credit: '本期贷方',
  ending_debit: '期末借方',
  ending_credit: '期末贷方',
}

/** Half of these columns often hold only zeros, and must not push the ending balance out of sight. */
const NARROWEST_BALANCE_PX = 84

const BALANCE_KEYS = Object.keys(BALANCE_LABELS) as (keyof typeof BALANCE_LABELS)[]

export const BALANCE_FIELDS = BALANCE_KEYS.map((key) => `${key}_amount` as const)

export function balanceColumns({ grouped }: { grouped: boolean }): BookColumn<BalanceAmounts>[] {
  return BALANCE_KEYS.map((key) =>
    centsColumn(key, BALANCE_LABELS[key], (row: BalanceAmounts) => row[`${key}_amount`], {
      width: NARROWEST_BALANCE_PX,
      grouped,
    }),
  )
}

export function rowHasDetail(row: BalanceAmounts): boolean {
  return BALANCE_FIELDS.some((field) => row[field] !== 0)
}

export function toTableCell<Row>(column: BookColumn<Row>, row: Row): TableCell {
  return 'cents' in column
    ? { value: toExportAmount(column.cents(row)), isAmount: true }
    : { value: column.text(row) }
}

/** Files and paper take amounts in yuan. */
function toExportAmount(cents: number): number {
  return cents / 100
}
