/*
 * Puts the amounts and states of a carry-forward into words for the summary, the question before a
 * run and the message after it. The functions work only from their arguments, so the same preview
 * gives the same text, and useSettlement relies on that when it compares questions.
 */
import type {
  CarryForwardExecutionResult,
  CarryForwardPreview,
} from '../../../../shared/contracts/requests/carryForward.ts'
import { amountText } from '../../../../shared/money.ts'
import { POSTED } from '../../../../shared/vouchers/voucherStatus.ts'

export function formatAmount(cents: number): string {
  return amountText(cents, { grouped: false })
}

export function formatTotalAmount({ totalDebit, totalCredit }: CarryForwardPreview): string {
  // The larger side counts: 50000 of debit against 48000 of credit gives the text for 50000.
  return formatAmount(Math.max(totalDebit, totalCredit))
}

export function getExecutionState({ required, canExecute }: CarryForwardPreview): string {
  // Comes first, so a period with nothing to carry isn't reported as one that can't be run.
  if (!required) return '当前期间无须结转'
  return canExecute ? '可执行' : '不可重跑'
}

/**
 * useSettlement asks again when this text differs from the one just confirmed. Whatever should
 * make it ask anew must therefore appear in the text: if the drafts go from 1 to 2 while the
 * question is open, the user is asked once more.
 */
export function buildExecuteQuestion(preview: CarryForwardPreview): string {
  const { draftVoucherIds, entries, includeUnpostedVouchers } = preview
  if (draftVoucherIds.length === 0) {
    return `将按 ${entries.length} 条分录执行期末损益结转，结转金额 ${formatTotalAmount(preview)}。是否继续？`
  }
  const scope = includeUnpostedVouchers ? '当前勾选范围' : '当前已记账范围'
  return `当前期间存在 ${draftVoucherIds.length} 张未审核的损益结转凭证，系统将先删除旧草稿并按${scope}重建。是否继续？`
}

export function buildExecutedMessage({ status, voucherNumber }: CarryForwardExecutionResult): string {
  return status === POSTED
    ? `损益结转完成，已生成并记账第 ${voucherNumber} 号结转凭证。`
    : `损益结转完成，已生成第 ${voucherNumber} 号结转凭证，后续需审核并记账后才能结账。`
}
