import type { EntryState } from '../entryState.ts'
import { filterVoucherRowsForSave, hasPositiveAmount, type VoucherEntryGridRow } from '../grid/gridRow.ts'

/**
 * The rows as they are shown and saved. The cash-flow items of a saved voucher were found for its subjects and sides:
 * with other subjects, or cash going the other way, they are emptied and found anew as for a new voucher. They stay
 * in the state, so that typing the same subject once more loses none.
 */
export function withoutOutdatedItems({
  rows,
  rowsOfStoredItems,
}: Pick<EntryState, 'rows' | 'rowsOfStoredItems'>): VoucherEntryGridRow[] {
  if (!rowsOfStoredItems || rows === rowsOfStoredItems || isSameBusiness(rowsOfStoredItems, rows)) return rows
  return rows.map((row) => (row.cashFlowItemId === null ? row : { ...row, cashFlowItemId: null }))
}

function isSameBusiness(storedRows: VoucherEntryGridRow[], typedRows: VoucherEntryGridRow[]): boolean {
  const stored = filterVoucherRowsForSave(storedRows)
  const typed = filterVoucherRowsForSave(typedRows)
  if (toSubjectCodes(stored).symmetricDifference(toSubjectCodes(typed)).size > 0) return false
  const wasDebit = new Map(stored.map(({ id, debit }) => [id, hasPositiveAmount(debit)]))
  return !typed.some(
    ({ id, isCashFlow, debit }) => isCashFlow && wasDebit.get(id) === !hasPositiveAmount(debit),
  )
}

function toSubjectCodes(rows: VoucherEntryGridRow[]): Set<string> {
  return new Set(rows.map(({ subjectCode }) => subjectCode))
}
