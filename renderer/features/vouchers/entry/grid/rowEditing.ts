import { AMOUNT_PATTERN, readAmountCents } from '../../../../../shared/money.ts'
import { asksForBalance, findAmountFault, readAmountText } from './amountText.ts'
import { createEmptyRow, hasNonSummaryContent, toAmountText, type VoucherEntryGridRow } from './gridRow.ts'

type Rows = VoucherEntryGridRow[]

export type AmountSide = 'debit' | 'credit'

/** A cell of the grid; the columns are 0 summary, 1 subject, 2 debit, 3 credit. */
export interface CellAddress {
  rowIndex: number
  column: number
}

export const SUMMARY_COLUMN = 0
export const SUBJECT_COLUMN = 1
export const DEBIT_COLUMN = 2
export const CREDIT_COLUMN = 3

export const FIRST_CELL: CellAddress = { rowIndex: 0, column: SUMMARY_COLUMN }

/** As a wish for the focus: it goes to the page, where a key changes nothing. */
export const NO_CELL: CellAddress = { rowIndex: -1, column: -1 }

export function changeRow(rows: Rows, rowIndex: number, changes: Partial<VoucherEntryGridRow>): Rows {
  const row = rows[rowIndex]
  return row ? rows.with(rowIndex, { ...row, ...changes }) : rows
}

/** A text that is no amount leaves the cell as it was. An amount on one side empties the other. */
export function typeAmount(rows: Rows, rowIndex: number, side: AmountSide, text: string): Rows {
  if (text === '') return changeRow(rows, rowIndex, { [side]: '', amountFault: '' })
  if (asksForBalance(text)) return autoBalance(rows, rowIndex, side)
  const amount = readAmountText(text)
  if (AMOUNT_PATTERN.test(amount)) {
    return changeRow(rows, rowIndex, { debit: '', credit: '', [side]: amount, amountFault: '' })
  }
  const row = rows[rowIndex]
  const isEmpty = row?.debit === '' && row.credit === ''
  return isEmpty ? changeRow(rows, rowIndex, { amountFault: findAmountFault(text)?.text ?? '' }) : rows
}

/** Gives the row the amount that is missing on this side of the voucher, if one is. */
export function autoBalance(rows: Rows, rowIndex: number, side: AmountSide): Rows {
  const others = rows.filter((_, index) => index !== rowIndex)
  const { debitCents, creditCents } = sumAmounts(others)
  const missing = side === 'debit' ? creditCents - debitCents : debitCents - creditCents
  return missing > 0 ? typeAmount(rows, rowIndex, side, toAmountText(missing)) : rows
}

export function computeTotals(rows: Rows): { totalDebit: string; totalCredit: string; balanced: boolean } {
  const { debitCents, creditCents } = sumAmounts(rows)
  return {
    totalDebit: toAmountText(debitCents),
    totalCredit: toAmountText(creditCents),
    balanced: debitCents === creditCents && debitCents !== 0,
  }
}

/** A row that holds nothing yet takes the summary of the row above. */
export function inheritSummaryFromPreviousRow(rows: Rows, rowIndex: number): Rows {
  const [previous, row] = [rows[rowIndex - 1], rows[rowIndex]]
  if (!previous?.summary.trim() || !row || row.summary.trim() || hasNonSummaryContent(row)) return rows
  return changeRow(rows, rowIndex, { summary: previous.summary, carriedSummary: previous.summary })
}

/** Where Enter leads: to the next cell, and from the last one into the next row, which is made when it's missing. */
export function moveOn(rows: Rows, { rowIndex, column }: CellAddress): { rows: Rows; focus: CellAddress } {
  if (column < CREDIT_COLUMN) return { rows, focus: { rowIndex, column: column + 1 } }
  const nextIndex = rowIndex + 1
  const longEnough = nextIndex < rows.length ? rows : [...rows, createEmptyRow()]
  return {
    rows: inheritSummaryFromPreviousRow(longEnough, nextIndex),
    focus: { rowIndex: nextIndex, column: SUMMARY_COLUMN },
  }
}

function sumAmounts(rows: Rows): { debitCents: number; creditCents: number } {
  let [debitCents, creditCents] = [0, 0]
  for (const row of rows) {
    debitCents += readAmountCents(row.debit) ?? 0
    creditCents += readAmountCents(row.credit) ?? 0
  }
  return { debitCents, creditCents }
}
