import type { LegacyIpcResult } from '../reply.ts'
import type { TableColumn, TableRow } from '../table.ts'

// Amounts are cents, except in the table that is handed to an export.

export interface BookQuery {
  ledgerId: number
  /** "YYYY-MM-DD", both days included. */
  startDate: string
  endDate: string
  includeUnpostedVouchers?: boolean
}

/** Codes compare as text, so the end code leaves its own children out. A blank bound is none. */
export interface SubjectCodeRange {
  subjectCodeStart?: string
  subjectCodeEnd?: string
}

export interface SubjectBalanceQuery extends BookQuery {
  /** Sought in "1001 库存现金". */
  keyword?: string
  includeZeroBalance?: boolean
}

export interface DetailLedgerQuery extends BookQuery {
  /** Followed together with every subject whose code begins with it. */
  subjectCode: string
}

export interface JournalQuery extends BookQuery, SubjectCodeRange {}

export interface AuxiliaryBalanceQuery extends BookQuery, SubjectCodeRange {}

export interface AuxiliaryDetailQuery extends DetailLedgerQuery {
  auxiliaryItemId: number
}

/** Of the opening's two columns at most one is above 0, and so of the ending's. */
export interface BalanceAmounts {
  opening_debit_amount: number
  opening_credit_amount: number
  period_debit_amount: number
  period_credit_amount: number
  ending_debit_amount: number
  ending_credit_amount: number
}

/** A subject's own figures together with those of all below it. */
export interface SubjectBalanceRow extends BalanceAmounts {
  subject_code: string
  subject_name: string
  category: string
  /** 1 debit, -1 credit. */
  balance_direction: number
  level: number
  is_leaf: 0 | 1
}

export interface AuxiliaryBalanceRow extends BalanceAmounts {
  subject_code: string
  subject_name: string
  level: number
  auxiliary_item_id: number
  auxiliary_category: string
  auxiliary_code: string
  auxiliary_name: string
}

export type BalanceSide = 'debit' | 'credit' | 'flat'

/** The opening row has no voucher, and an empty date. */
export interface DetailLedgerRow {
  row_type: 'opening' | 'entry'
  voucher_id: number | null
  voucher_date: string
  voucher_number: number | null
  voucher_word: string | null
  summary: string
  debit_amount: number
  credit_amount: number
  /** After this row; never negative. */
  balance_amount: number
  balance_side: BalanceSide
}

export interface DetailLedgerResult {
  subject: { code: string; name: string; balance_direction: number }
  startDate: string
  endDate: string
  /** The opening row, then the entries. */
  rows: DetailLedgerRow[]
}

export interface BookAuxiliaryItem {
  id: number
  category: string
  code: string
  name: string
}

export interface AuxiliaryDetailResult extends DetailLedgerResult {
  auxiliary: BookAuxiliaryItem
}

export interface JournalRow {
  entry_id: number
  voucher_id: number
  voucher_date: string
  voucher_number: number
  voucher_word: string
  summary: string
  subject_code: string
  /** The code, when the chart has no such subject. */
  subject_name: string
  debit_amount: number
  credit_amount: number
}

export type BookType =
  'subject_balance' | 'detail_ledger' | 'journal' | 'auxiliary_balance' | 'auxiliary_detail'

export type BookExportFormat = 'xlsx' | 'pdf'

/** A book as its screen shows it, for a file or for paper. Amounts are yuan. */
export interface BookTable {
  ledgerId: number
  bookType: BookType
  title: string
  /** Part of the proposed file name. */
  subtitle?: string
  ledgerName?: string
  subjectLabel?: string
  periodLabel?: string
  /** Only the printed book shows these lines. */
  titleMetaLines?: string[]
  columns: TableColumn[]
  rows: TableRow[]
}

export interface BookTablePayload extends BookTable {
  format: BookExportFormat
  /** Without it the user is asked. */
  filePath?: string
}

export interface BookRequests {
  subjectBalances(query: SubjectBalanceQuery): Promise<SubjectBalanceRow[]>
  detailLedger(query: DetailLedgerQuery): Promise<DetailLedgerResult>
  journal(query: JournalQuery): Promise<JournalRow[]>
  auxiliaryBalances(query: AuxiliaryBalanceQuery): Promise<AuxiliaryBalanceRow[]>
  auxiliaryDetail(query: AuxiliaryDetailQuery): Promise<AuxiliaryDetailResult>
  export(table: BookTablePayload): Promise<LegacyIpcResult<{ filePath: string }>>
}
