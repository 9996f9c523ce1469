import type { DatabaseSync } from 'node:sqlite'
import type { VoucherBatchAction, VoucherStatus } from '../../../shared/contracts/requests/voucher.ts'
import { AUDITED, DELETED, POSTED, UNAUDITED } from '../../../shared/vouchers/voucherStatus.ts'
import { prepareOnce } from '../../database/prepareOnce.ts'
import { withLaterJanuariesFollowing } from '../closing/laterJanuaries.ts'
import type { EmergencyReversal } from './voucherControl.ts'

/** A voucher as a batch reads it, and as the audit trail keeps it. */
export interface VoucherBatchTarget {
  id: number
  status: VoucherStatus
  deleted_from_status: Exclude<VoucherStatus, typeof DELETED> | null
  ledger_id: number
  period: string
  voucher_number: number
  voucher_word: string
  auditor_id: number | null
  bookkeeper_id: number | null
}

/** The vouchers whose status fits the action, and the others; both in the order given. */
export interface VoucherBatchSplit {
  applicable: VoucherBatchTarget[]
  skipped: VoucherBatchTarget[]
}

/** Right-hand sides read the row as it was before. What an action does not name stays. */
const STEPS: Record<VoucherBatchAction, { from: readonly VoucherStatus[]; write: string }> = {
  audit: { from: [UNAUDITED], write: update(`status = ${AUDITED}, auditor_id = :operatorId`) },
  unaudit: { from: [AUDITED], write: update(`status = ${UNAUDITED}, auditor_id = NULL`) },
  bookkeep: {
    from: [AUDITED],
    write: update(`status = ${POSTED}, bookkeeper_id = :operatorId, posted_at = datetime('now')`),
  },
  unbookkeep: {
    from: [POSTED],
    write: update(`status = ${AUDITED}, bookkeeper_id = NULL, emergency_reversal_reason = :reason,
      emergency_reversal_by = :operatorId, emergency_reversal_at = datetime('now'),
      reversal_approval_tag = :approvalTag`),
  },
  delete: { from: [UNAUDITED, AUDITED], write: update(`status = ${DELETED}, deleted_from_status = status`) },
  restoreDelete: {
    from: [DELETED],
    write: update(`status = coalesce(deleted_from_status, ${UNAUDITED}), deleted_from_status = NULL,
      auditor_id = iif(deleted_from_status IN (${AUDITED}, ${POSTED}), auditor_id, NULL),
      bookkeeper_id = iif(deleted_from_status = ${POSTED}, bookkeeper_id, NULL)`),
  },
  purgeDelete: { from: [DELETED], write: 'DELETE FROM vouchers WHERE id = :id' },
}

export const VOUCHER_BATCH_ACTIONS: readonly string[] = Object.keys(STEPS)

/** Names count as they are written: "Audit" is none. */
export function isVoucherBatchAction(name: string): name is VoucherBatchAction {
  return VOUCHER_BATCH_ACTIONS.includes(name)
}

/**
 * Takes the vouchers that the action fits through it, all of them or none. `emergencyReversal` belongs to
 * `unbookkeep` alone.
 */
export function applyVoucherBatchAction(
  db: DatabaseSync,
  action: VoucherBatchAction,
  vouchers: readonly VoucherBatchTarget[],
  { operatorId, emergencyReversal }: { operatorId: number; emergencyReversal: EmergencyReversal | null },
): VoucherBatchSplit {
  const split = splitVouchersByBatchAction(action, vouchers)
  if (
    action === 'purgeDelete' &&
    split.applicable.some((voucher) => voucher.deleted_from_status === POSTED)
  ) {
    throw new Error('历史已记账凭证不得彻底删除，请先恢复其已记账状态')
  }
  const changedMonths = split.applicable
    .filter((voucher) => changesPostedEntries(action, voucher))
    .map(({ ledger_id, period }) => ({ ledgerId: ledger_id, period }))
  withLaterJanuariesFollowing(db, changedMonths, () => {
    const write = db.prepare(STEPS[action].write)
    write.setAllowUnknownNamedParameters(true)
    for (const voucher of split.applicable) {
      // One after another: of two deleted vouchers with one number only the first finds it free.
      if (action === 'restoreDelete') assertNumberIsFree(db, voucher)
      write.run({ id: voucher.id, operatorId, ...emergencyReversal })
    }
  })
  return split
}

export function splitVouchersByBatchAction(
  action: VoucherBatchAction,
  vouchers: readonly VoucherBatchTarget[],
): VoucherBatchSplit {
  const isApplicable = ({ status }: VoucherBatchTarget) => isVoucherEligibleForBatchAction(action, status)
  return {
    applicable: vouchers.filter(isApplicable),
    skipped: vouchers.filter((voucher) => !isApplicable(voucher)),
  }
}

export function isVoucherEligibleForBatchAction(action: VoucherBatchAction, status: VoucherStatus): boolean {
  return STEPS[action].from.includes(status)
}

/** Answers the vouchers that exist, each once, in the order of their ids. */
export function listVoucherBatchTargets(
  db: DatabaseSync,
  voucherIds: readonly number[],
): VoucherBatchTarget[] {
  return db
    .prepare(
      `SELECT id, status, deleted_from_status, ledger_id, period, voucher_number, voucher_word,
         auditor_id, bookkeeper_id
       FROM vouchers WHERE id IN (SELECT value FROM json_each(?)) ORDER BY id`,
    )
    .all(JSON.stringify(voucherIds)) as unknown as VoucherBatchTarget[]
}

/** Older books hold vouchers that were deleted while posted: these come back posted. */
function changesPostedEntries(action: VoucherBatchAction, voucher: VoucherBatchTarget): boolean {
  if (action === 'restoreDelete') return voucher.deleted_from_status === POSTED
  return action === 'bookkeep' || action === 'unbookkeep'
}

function assertNumberIsFree(db: DatabaseSync, voucher: VoucherBatchTarget): void {
  if (findActiveVoucherNumberConflict(db, voucher) === undefined) return
  const label = `${voucher.voucher_word}-${voucher.voucher_number}`
  throw new Error(`无法恢复已删除凭证：${label} 已被有效凭证占用，请先整理凭证号或另行处理`)
}

/** The voucher that now holds the number of a deleted one. */
export function findActiveVoucherNumberConflict(
  db: DatabaseSync,
  { id, ledger_id, period, voucher_word, voucher_number }: VoucherBatchTarget,
): number | undefined {
  const holder = prepareOnce(
    db,
    `SELECT id FROM vouchers
     WHERE ledger_id = ? AND period = ? AND voucher_word = ? AND voucher_number = ? AND status <> ${DELETED} AND id <> ?`,
  ).get(ledger_id, period, voucher_word, voucher_number, id)
  return holder?.id as number | undefined
}

function update(changes: string): string {
  return `UPDATE vouchers SET ${changes}, updated_at = datetime('now') WHERE id = :id`
}
