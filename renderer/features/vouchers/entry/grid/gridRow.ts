import { amountText, readAmountCents } from '../../../../../shared/money.ts'

/** One editable row of a voucher. Its texts are as typed, blanks included. */
export interface VoucherEntryGridRow {
  /** Keeps the row apart from the others on the screen; never stored. */
  id: string
  summary: string
  /** What the row took for its summary from the row above. */
  carriedSummary: string
  /** What the subject cell shows: the text being typed or, once a subject is chosen, its code and name. */
  subjectInput: string
  /** Empty while no subject is chosen. */
  subjectCode: string
  subjectName: string
  /** Amounts are texts in yuan, and empty where there is none. */
  debit: string
  credit: string
  /** Why the last amount was refused, while the row has none. */
  amountFault: string
  cashFlowItemId: number | null
  /** Had by the subject over which something was typed. It comes back with that subject. */
  formerItem: { subjectCode: string; cashFlowItemId: number | null } | null
  /** The chosen subject is a cash subject, or a stored entry came with a cash-flow item. */
  isCashFlow: boolean
}

/** A voucher is never shown with fewer rows. */
export const DEFAULT_ROWS = 4

let rowCount = 0

export function createEmptyRow(): VoucherEntryGridRow {
  return {
    id: (++rowCount).toString(36),
    summary: '',
    carriedSummary: '',
    subjectInput: '',
    subjectCode: '',
    subjectName: '',
    debit: '',
    credit: '',
    amountFault: '',
    cashFlowItemId: null,
    formerItem: null,
    isCashFlow: false,
  }
}

export function padRows(rows: VoucherEntryGridRow[]): VoucherEntryGridRow[] {
  const missing = DEFAULT_ROWS - rows.length
  return missing > 0 ? [...rows, ...Array.from({ length: missing }, createEmptyRow)] : rows
}

export function toAmountText(cents: number): string {
  return amountText(cents, { grouped: false })
}

export function hasPositiveAmount(text: string): boolean {
  return (readAmountCents(text) ?? 0) > 0
}

export function hasNonSummaryContent(row: VoucherEntryGridRow): boolean {
  const texts = [row.subjectInput, row.subjectCode, row.debit, row.credit]
  return row.cashFlowItemId !== null || texts.some((text) => text.trim() !== '')
}

export function hasDraftRowContent(row: VoucherEntryGridRow): boolean {
  return row.summary.trim() !== '' || hasNonSummaryContent(row)
}

/** False while there is nothing, or only what came from the row above: that is there to be typed over. */
export function hasOwnSummary({ summary, carriedSummary }: VoucherEntryGridRow): boolean {
  return summary.trim() !== '' && summary !== carriedSummary
}

export function isOppositeDirection(left: VoucherEntryGridRow, right: VoucherEntryGridRow): boolean {
  const arePositive = (...amounts: string[]) => !amounts.includes('') && amounts.every(hasPositiveAmount)
  return arePositive(left.debit, right.credit) || arePositive(left.credit, right.debit)
}

/** The rows that make the voucher: those with an amount, and an entry whose amount was refused. */
export function filterVoucherRowsForSave(rows: VoucherEntryGridRow[]): VoucherEntryGridRow[] {
  const isRefused = (row: VoucherEntryGridRow) => row.amountFault !== '' && row.subjectCode !== ''
  return rows.filter((row) => hasPositiveAmount(row.debit) || hasPositiveAmount(row.credit) || isRefused(row))
}

/**
 * Stands for everything of a voucher that the user can change: while it is that of the saved voucher, nothing is
 * unsaved. Amounts count as they are written, so 12 and 12.00 differ.
 */
export function buildDraftSignature(voucherDate: string, rows: VoucherEntryGridRow[]): string {
  return JSON.stringify([voucherDate, normalizeRowsForSignature(rows)])
}

function normalizeRowsForSignature(rows: VoucherEntryGridRow[]): unknown[] {
  return rows.map(({ summary, subjectCode, debit, credit, cashFlowItemId, isCashFlow }) => [
    ...[summary, subjectCode, debit, credit].map((text) => text.trim()),
    cashFlowItemId,
    isCashFlow,
  ])
}
