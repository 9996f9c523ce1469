import type { PrintOrientation } from '../../../shared/contracts/requests/print.ts'
import type { TableColumn, TableRow } from '../../../shared/contracts/table.ts'

/** What a job prints, before it is cut into pages. Amounts are in yuan. */
export interface PrintDocument {
  title: string
  orientation: PrintOrientation
  showPageNumber: false
  /** Tables or vouchers, never both. */
  segments: (PrintTableSegment | PrintVoucherSegment)[]
}

export interface PrintTableSegment {
  kind: 'table'
  title: string
  ledgerName: string
  periodLabel?: string
  unitLabel?: string
  subjectLabel?: string
  /** These lines stand beside a book's title. */
  titleMetaLines?: readonly string[]
  /** A book carries its title inside the table's head; a statement above the table. */
  headerMode?: 'book'
  metaLines?: readonly string[]
  forceSinglePage?: boolean
  columns: readonly TableColumn[]
  rows: readonly TableRow[]
}

export interface PrintVoucherSegment {
  kind: 'voucher'
  title: string
  ledgerName: string
  periodLabel: string
  layout: 'single' | 'double'
  doubleGapPx: number
  vouchers: PrintVoucher[]
}

export interface PrintVoucher {
  id: number
  voucherWord: string
  voucherNumber: number
  voucherDate: string
  creatorName: string
  auditorName: string
  bookkeeperName: string
  totalDebit: number
  totalCredit: number
  entries: PrintVoucherEntry[]
}

export interface PrintVoucherEntry {
  summary: string
  subjectCode: string
  subjectName: string
  debitAmount: number
  creditAmount: number
}
