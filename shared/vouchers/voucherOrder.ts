import type { VoucherSummaryRow } from '../contracts/requests/voucher.ts'

/** What comes first in a period: ordinary vouchers, then those that carry profit and loss forward. */
const VOUCHER_WORD_PRIORITY = new Map([
  ['记', 0],
  ['结', 1],
])

/** All other words share one weight. */
export function getVoucherWordPriority(voucherWord: string): number {
  return VOUCHER_WORD_PRIORITY.get(voucherWord) ?? 9
}

/** The order in which the words of a period are numbered. */
export function compareVoucherWords(left: string, right: string): number {
  return getVoucherWordPriority(left) - getVoucherWordPriority(right) || compareTexts(left, right)
}

type OrderedFields = Pick<VoucherSummaryRow, 'id' | 'voucher_date' | 'voucher_number' | 'voucher_word'>

/** The order in which the screens show the vouchers of a period and step from one to the next. */
export function compareVouchersForDisplay(left: OrderedFields, right: OrderedFields): number {
  return (
    getVoucherWordPriority(left.voucher_word) - getVoucherWordPriority(right.voucher_word) ||
    left.voucher_number - right.voucher_number ||
    compareTexts(left.voucher_date, right.voucher_date) ||
    left.id - right.id
  )
}

export function sortVouchersForDisplay<Row extends OrderedFields>(rows: readonly Row[]): Row[] {
  return rows.toSorted(compareVouchersForDisplay)
}

function compareTexts(left: string, right: string): number {
  if (left === right) return 0
  return left < right ? -1 : 1
}
