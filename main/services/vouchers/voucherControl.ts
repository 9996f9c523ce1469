/*
 * Checks for taking back a posting and for swapping vouchers: both refuse by throwing, and the
 * first also gives back the trimmed texts.
 */
import type { VoucherStatus } from '../../../shared/contracts/requests/voucher.ts'
import { DELETED, POSTED } from '../../../shared/vouchers/voucherStatus.ts'

/** Why a posting is taken back, and who allowed it. */
export interface EmergencyReversal {
  reason: string
  approvalTag: string
}

export function normalizeEmergencyReversalPayload(request: Partial<EmergencyReversal>): EmergencyReversal {
  // Text of spaces alone becomes an empty string and is refused like a missing one.
  const reason = request.reason?.trim()
  const approvalTag = request.approvalTag?.trim()
  if (!reason) throw new Error('反记账必须填写原因')
  if (!approvalTag) throw new Error('反记账必须填写审批标记')
  return { reason, approvalTag }
}

export function assertVoucherSwapAllowed(vouchers: readonly { status: VoucherStatus }[]): void {
  // An empty list passes both checks.
  if (vouchers.some(({ status }) => status === POSTED)) throw new Error('已记账凭证不允许交换位置')
  if (vouchers.some(({ status }) => status === DELETED)) throw new Error('已删除凭证不允许交换位置')
}
