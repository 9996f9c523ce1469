import type { AUDITED, DELETED, POSTED, UNAUDITED } from '../../vouchers/voucherStatus.ts'
import type { LegacyIpcResult } from '../reply.ts'

/** A deleted voucher's row stays, and its number is free again. */
export type VoucherStatus = typeof UNAUDITED | typeof AUDITED | typeof POSTED | typeof DELETED

/** A voucher as lists show it. Amounts are cents. */
export interface VoucherSummaryRow {
  id: number
  ledger_id: number
  /** "YYYY-MM", the month of the date. */
  period: string
  /** "YYYY-MM-DD" */
  voucher_date: string
  /** Unique for its word among the period's vouchers that are not deleted. */
  voucher_number: number
  voucher_word: string
  status: VoucherStatus
  /** The summary of the first entry. */
  first_summary: string
  creator_id: number | null
  auditor_id: number | null
  bookkeeper_id: number | null
  creator_name: string | null
  auditor_name: string | null
  bookkeeper_name: string | null
  total_debit: number
  total_credit: number
}

/** A line of a voucher as it is stored. One of the two amounts, in cents, is 0. */
export interface VoucherEntryRow {
  id: number
  voucher_id: number
  /** The rows count from 1. */
  row_order: number
  summary: string
  subject_code: string
  debit_amount: number
  credit_amount: number
  auxiliary_item_id: number | null
  cash_flow_item_id: number | null
  /** Null when the subject is gone. */
  subject_name: string | null
  cash_flow_code: string | null
  cash_flow_name: string | null
}

/** Amounts are texts in yuan with at most two decimals. An entry without any amount is left out. */
export interface VoucherEntryInput {
  summary: string
  subjectCode: string
  debitAmount: string
  creditAmount: string
  /** Null leaves it to the ledger's cash-flow rules. */
  cashFlowItemId: number | null
}

export interface SaveVoucherPayload {
  ledgerId: number
  /** "YYYY-MM-DD", within the ledger's current period. */
  voucherDate: string
  /** 记 when absent. */
  voucherWord?: string
  isCarryForward?: boolean
  /** The electronic voucher that this one is made from, with the fingerprint that its pre-fill carried. */
  sourceRecordId?: number
  sourceFingerprint?: string
  entries: VoucherEntryInput[]
}

/** Replaces the date and all entries; word and number stay. */
export interface UpdateVoucherPayload {
  voucherId: number
  ledgerId: number
  voucherDate: string
  entries: VoucherEntryInput[]
  /**
   * Any entry of the voucher as it was read. Whoever updates or swaps a voucher gives it new entries: when this
   * one is gone, the update would overwrite what its user has never seen, and is refused.
   */
  basedOnEntryId?: number
}

export interface SavedVoucher {
  voucherId: number
  voucherNumber: number
  status: VoucherStatus
}

/** Conditions that hold together; what is absent or empty sets none. */
export interface VoucherListQuery {
  ledgerId: number
  voucherId?: number
  /** Absent: all but the deleted ones. */
  status?: VoucherStatus | 'all'
  period?: string
  /** The first and the last day both count. */
  dateFrom?: string
  dateTo?: string
  /** Part of the summary of any entry. */
  keyword?: string
}

export type VoucherBatchAction =
  'audit' | 'unaudit' | 'bookkeep' | 'unbookkeep' | 'delete' | 'restoreDelete' | 'purgeDelete'

export interface VoucherBatchPayload {
  action: VoucherBatchAction
  voucherIds: number[]
  /** Both needed for `unbookkeep`, which reverses a posting. */
  reason?: string
  approvalTag?: string
}

/** Vouchers whose status does not fit the action are skipped. */
export interface VoucherBatchResult {
  processedCount: number
  skippedCount: number
  requestedCount: number
}

export interface VoucherRenumberResult {
  ledgerId: number
  period: string
  /** The vouchers that are not deleted. */
  totalCount: number
  /** How many vouchers have got another number. */
  updatedCount: number
  groups: VoucherNumberGroup[]
  changes: VoucherNumberChange[]
}

/** The vouchers of one word. Deleted ones keep their numbers. */
export interface VoucherNumberGroup {
  voucherWord: string
  totalCount: number
  activeCount: number
  deletedCount: number
  updatedCount: number
  /** Null when all are deleted. */
  firstNumber: number | null
  lastNumber: number | null
}

export interface VoucherNumberChange {
  voucherId: number
  voucherWord: string
  status: VoucherStatus
  deletedFromStatus: Exclude<VoucherStatus, typeof DELETED> | null
  oldNumber: number
  newNumber: number
}

export interface VoucherRequests {
  /** A preview for the ledger's current period: the save gives the number that is free by then. */
  nextNumber(ledgerId: number, period: string): Promise<number>
  /** Latest date first, then highest number. */
  list(query: VoucherListQuery): Promise<VoucherSummaryRow[]>
  entries(voucherId: number): Promise<VoucherEntryRow[]>
  batchAction(request: VoucherBatchPayload): Promise<LegacyIpcResult<VoucherBatchResult>>
  /** Two vouchers of one period exchange their contents; word and number stay. */
  swapPositions(request: { voucherIds: number[] }): Promise<LegacyIpcResult<{ voucherIds: number[] }>>
  /** Closes the gaps in the numbers of the ledger's current period. */
  renumber(request: { ledgerId: number; period: string }): Promise<LegacyIpcResult<VoucherRenumberResult>>
  save(voucher: SaveVoucherPayload): Promise<LegacyIpcResult<SavedVoucher>>
  update(changes: UpdateVoucherPayload): Promise<LegacyIpcResult<SavedVoucher>>
}
