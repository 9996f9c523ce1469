import type { AUDITED, UNAUDITED } from '../vouchers/voucherStatus.ts'

/** Whether a period still takes vouchers, and which of its vouchers wait for somebody. */
export interface PeriodStatusSummary {
  period: string
  is_closed: number
  /** Database time; null while the period is open. */
  closed_at: string | null
  pending_audit_vouchers: PendingVoucher[]
  pending_bookkeep_vouchers: PendingVoucher[]
}

export interface PendingVoucher {
  id: number
  voucher_number: number
  voucher_word: string
  status: typeof UNAUDITED | typeof AUDITED
  /** 记-0007 */
  voucher_label: string
}
