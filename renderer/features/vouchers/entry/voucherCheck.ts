import { filterVoucherRowsForSave, hasPositiveAmount, type VoucherEntryGridRow } from './grid/gridRow.ts'
import { computeTotals } from './grid/rowEditing.ts'
import { buildDateRefusal, type DateRange, isDateWithinRange } from './voucherDate.ts'

export type VoucherCheck = { rows: VoucherEntryGridRow[] } | { error: string }

/**
 * The rows that make the voucher, or the first thing that keeps it from being saved. While no chart could be read, that
 * is why a subject is missing.
 */
export function checkVoucher(
  date: string,
  gridRows: VoucherEntryGridRow[],
  dateRange: DateRange | null,
  chartFailure?: string,
): VoucherCheck {
  if (dateRange && !isDateWithinRange(date, dateRange)) return { error: buildDateRefusal(dateRange) }
  const rows = filterVoucherRowsForSave(gridRows)
  if (rows.length < 2) return { error: '至少需要两条有效分录' }
  for (const [index, row] of rows.entries()) {
    if (row.amountFault) return { error: `第 ${index + 1} 行${row.amountFault}` }
    if (!row.subjectCode) return { error: chartFailure ?? `第 ${index + 1} 行缺少会计科目` }
    if (hasPositiveAmount(row.debit) && hasPositiveAmount(row.credit)) {
      return { error: `第 ${index + 1} 行借贷不能同时填写` }
    }
  }
  return computeTotals(rows).balanced ? { rows } : { error: '借贷不平衡，无法保存' }
}
