/*
 * Holds the columns, row keys and voucher menu for books whose rows are entries. Voucher and
 * movement columns are kept apart so that a book can place its own columns between them, while
 * DETAIL_COLUMNS joins them with the balance.
 */
import type { BalanceSide, DetailLedgerRow } from '../../../shared/contracts/requests/book.ts'
import { toVoucherLabel } from '../../../shared/vouchers/voucherLabel.ts'
import type { MenuItem } from '../../ui/index.ts'
import type { BookRow, BookWays } from './screen/book.ts'
import { type BookColumn, centsColumn, textColumn } from './screen/bookColumns.ts'

// What the three books that list single entries have in common.

type Entry = Omit<DetailLedgerRow, 'row_type' | 'balance_amount' | 'balance_side'>

export type DetailRow = DetailLedgerRow & BookRow

const SIDE_LABELS: Record<BalanceSide, string> = { debit: '借', credit: '贷', flat: '平' }

export const VOUCHER_COLUMNS: BookColumn<Entry>[] = [
  textColumn('voucher_date', '日期', (row) => row.voucher_date, { width: 104, blank: '-' }),
  textColumn('voucher_number', '凭证号', describeVoucher, { width: 96, blank: '-' }),
  textColumn('summary', '摘要', (row) => row.summary),
]

export const MOVEMENT_COLUMNS: BookColumn<Entry>[] = [
  centsColumn('debit', '借方', (row) => row.debit_amount),
  centsColumn('credit', '贷方', (row) => row.credit_amount),
]

export const DETAIL_COLUMNS: BookColumn<DetailRow>[] = [
  ...VOUCHER_COLUMNS,
  ...MOVEMENT_COLUMNS,
  textColumn('balance_side', '方向', (row) => SIDE_LABELS[row.balance_side], { width: 64, align: 'center' }),
  centsColumn('balance', '余额', (row) => row.balance_amount),
]

export function toDetailRows(rows: DetailLedgerRow[]): DetailRow[] {
  // A voucher can touch the same subject twice on one date, so the position keeps the keys apart:
  // voucher 12 at position 3 ends in "-3".
  return rows.map((row, position) => ({
    ...row,
    key: row.row_type === 'opening' ? 'opening' : `${row.voucher_id}-${row.voucher_date}-${position}`,
  }))
}

export function voucherMenu({ voucher_id: id }: Entry, ways: BookWays): MenuItem[] {
  // A row without a voucher keeps the menu entry but disabled; the second null check also narrows
  // the id for openVoucher.
  return [{ label: '查询凭证', disabled: id === null, onSelect: () => id !== null && ways.openVoucher(id) }]
}

/**
 * An empty result makes the column show its blank "-". The number is compared with null, so a 0
 * would still be labelled.
 */
function describeVoucher({ voucher_word: word, voucher_number: number }: Entry): string {
  return word && number !== null ? toVoucherLabel(word, number) : ''
}
