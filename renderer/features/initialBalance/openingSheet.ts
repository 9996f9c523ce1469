import type {
  InitialBalanceEntry,
  InitialBalanceRow,
} from '../../../shared/contracts/requests/initialBalance.ts'
import { amountText, readOpeningCents, withPoint } from '../../../shared/money.ts'

export type AmountSide = 'debit' | 'credit'

/** A subject with its opening amounts as they are typed. */
export interface OpeningRow {
  code: string
  name: string
  /** The subject's own side is 1 for debit and -1 for credit. */
  balanceDirection: number
  debit: string
  credit: string
}

export interface OpeningSheet {
  rows: readonly OpeningRow[]
  /** The rows as they were last loaded or saved. */
  savedRows: readonly OpeningRow[]
  totals: OpeningTotals
}

/** Of all rows. Whole numbers without a limit: a sum must stay exact while somebody types one digit too many. */
export interface OpeningTotals {
  debitCents: bigint
  creditCents: bigint
  /** How many texts are no amount. */
  invalidCount: number
}

export function openSheet(balances: readonly InitialBalanceRow[]): OpeningSheet {
  const rows = balances.map(toRow)
  return { rows, savedRows: rows, totals: sumRows(rows) }
}

/**
 * A close, a late posting or a change of the chart may leave an open sheet behind. Answers it as the books are now,
 * with the amounts that were typed meanwhile; nothing while it still agrees with them. What was typed for a subject
 * that is gone goes with it.
 */
export function catchUpSheet(
  sheet: OpeningSheet,
  balances: readonly InitialBalanceRow[],
): OpeningSheet | undefined {
  const storedRows = balances.map(toRow)
  if (isSame(storedRows, sheet.savedRows)) return undefined
  const typedRows = new Map(listTypedRows(sheet).map((row) => [row.code, row]))
  const merged = storedRows.map((row) => {
    const typed = typedRows.get(row.code)
    return typed ? { ...row, debit: typed.debit, credit: typed.credit } : row
  })
  return { rows: merged, savedRows: storedRows, totals: sumRows(merged) }
}

/** A subject opens on one side only: an amount empties the other side. */
export function typeAmount(sheet: OpeningSheet, code: string, side: AmountSide, input: string): OpeningSheet {
  const text = withPoint(input)
  const index = sheet.rows.findIndex((row) => row.code === code)
  const row = sheet.rows[index]
  if (!row) return sheet
  const typed = text.trim() ? { ...row, debit: '', credit: '', [side]: text } : { ...row, [side]: text }
  const totals = { ...sheet.totals }
  addRow(totals, row, -1)
  addRow(totals, typed, 1)
  return { ...sheet, rows: sheet.rows.with(index, typed), totals }
}

export function findFirstChange({ rows, savedRows }: OpeningSheet): OpeningRow | undefined {
  // A row that nobody has touched is still the saved one.
  return rows.find((row, index) => row !== savedRows[index] && isChanged(row, savedRows[index]))
}

/** The first row with a text that is no amount. */
export function findInvalidRow({ rows, totals }: OpeningSheet): OpeningRow | undefined {
  if (totals.invalidCount === 0) return undefined
  return rows.find(
    ({ debit, credit }) => readOpeningCents(debit) === null || readOpeningCents(credit) === null,
  )
}

/** Why the amounts can't be saved. */
export function findAmountFault({ totals }: OpeningSheet): string | undefined {
  if (totals.invalidCount > 0) return '存在金额格式不正确的行'
  if (totals.debitCents !== totals.creditCents) return '借贷合计不平衡，无法保存'
}

/** Keeps the rows whose code or name holds the keyword. */
export function filterRows(rows: readonly OpeningRow[], keyword: string): readonly OpeningRow[] {
  const wanted = keyword.trim()
  if (!wanted) return rows
  const wantedName = wanted.toLowerCase()
  return rows.filter(({ code, name }) => code.includes(wanted) || name.toLowerCase().includes(wantedName))
}

/** Where Enter leads from the search: whoever types 2202 does not mean 112202, which stands above it. */
export function findWantedRow(found: readonly OpeningRow[], keyword: string): number {
  return Math.max(
    0,
    found.findIndex(({ code }) => code.startsWith(keyword.trim())),
  )
}

/** The rows that differ from the saved ones. */
export function listTypedRows({ rows, savedRows }: OpeningSheet): readonly OpeningRow[] {
  return rows.filter((row, index) => isChanged(row, savedRows[index]))
}

/** Empty amounts too: they remove what is stored for the subject. */
export function toEntries(rows: readonly OpeningRow[]): InitialBalanceEntry[] {
  return rows.map(({ code, debit, credit }) => ({
    subjectCode: code,
    debitAmount: debit,
    creditAmount: credit,
  }))
}

function toRow(balance: InitialBalanceRow): OpeningRow {
  return {
    code: balance.subject_code,
    name: balance.subject_name,
    balanceDirection: balance.balance_direction,
    debit: formatCents(balance.debit_amount),
    credit: formatCents(balance.credit_amount),
  }
}

function formatCents(cents: number): string {
  return cents === 0 ? '' : amountText(cents, { grouped: false })
}

/** Whether both list the same subjects with the same amounts. */
function isSame(rows: readonly OpeningRow[], others: readonly OpeningRow[]): boolean {
  return (
    rows.length === others.length &&
    rows.every((row, index) => {
      const { code, name, balanceDirection } = others[index]!
      const isSameSubject =
        row.code === code && row.name === name && row.balanceDirection === balanceDirection
      return isSameSubject && !isChanged(row, others[index])
    })
  )
}

function sumRows(rows: readonly OpeningRow[]): OpeningTotals {
  const totals = { debitCents: 0n, creditCents: 0n, invalidCount: 0 }
  for (const row of rows) addRow(totals, row, 1)
  return totals
}

function addRow(totals: OpeningTotals, { debit, credit }: OpeningRow, times: 1 | -1): void {
  const [debitCents, creditCents] = [readOpeningCents(debit), readOpeningCents(credit)]
  totals.debitCents += (debitCents ?? 0n) * BigInt(times)
  totals.creditCents += (creditCents ?? 0n) * BigInt(times)
  totals.invalidCount += [debitCents, creditCents].filter((cents) => cents === null).length * times
}

function isChanged(row: OpeningRow, saved: OpeningRow | undefined): boolean {
  return (['debit', 'credit'] as const).some((side) => {
    const cents = readOpeningCents(row[side])
    return cents === null || cents !== readOpeningCents(saved?.[side] ?? '')
  })
}
