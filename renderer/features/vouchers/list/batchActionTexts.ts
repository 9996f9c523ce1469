/*
 * Words the batch actions on vouchers: the question put before some of them, and the sentence that
 * tells the outcome from two counts. Both functions only build text, so asking and showing are
 * left to the caller.
 */
import type { VoucherBatchAction } from '../../../../shared/contracts/requests/voucher.ts'

const BATCH_ACTION_TEXT: Record<VoucherBatchAction, { completed: string; available: string }> = {
  audit: { completed: '已审核', available: '可审核' },
  bookkeep: { completed: '已记账', available: '可记账' },
  unbookkeep: { completed: '已反记账', available: '可反记账' },
  unaudit: { completed: '已反审核', available: '可反审核' },
  delete: { completed: '已删除', available: '可删除' },
  restoreDelete: { completed: '已撤回删除', available: '可撤回删除' },
  purgeDelete: { completed: '已彻底删除', available: '可彻底删除' },
}

/** The question before an action that asks one. */
export function shouldConfirmAction(action: VoucherBatchAction, count: number): string | null {
  if (action === 'restoreDelete') return `确定撤回删除选中的 ${count} 张凭证吗？`
  if (action === 'purgeDelete') return `确定彻底删除选中的 ${count} 张凭证吗？该操作不可撤销。`
  // Null means that the action runs unasked; a plain delete is among these.
  return null
}

export function buildBatchActionMessage(
  action: VoucherBatchAction,
  processedCount: number,
  skippedCount: number,
): string {
  const { completed, available } = BATCH_ACTION_TEXT[action]
  if (skippedCount === 0) return `${completed} ${processedCount} 张凭证`
  // For audit with 0 processed and 1 skipped this gives 没有可审核的凭证，已跳过 1 张. Two zeros never get
  // here, as the line above has answered them.
  if (processedCount === 0) return `没有${available}的凭证，已跳过 ${skippedCount} 张`
  return `${completed} ${processedCount} 张凭证，跳过 ${skippedCount} 张不符合条件的凭证`
}
