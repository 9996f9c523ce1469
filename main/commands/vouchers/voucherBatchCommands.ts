/*
 * Runs one named action over a list of voucher ids and reports how many were processed and
 * skipped. The payload is normalized first, then the right for the action, the action's name, the
 * existence of the vouchers and access to their ledgers are checked, so a refusal at these steps
 * comes before a change. The lifecycle service splits the vouchers into applicable and skipped;
 * that split feeds both the operation log and the returned counts.
 */
import type { VoucherBatchResult } from '../../../shared/contracts/requests/voucher.ts'
import { type CommandError, invalid } from '../../runtime/commandError.ts'
import type { CommandActor } from '../../security/sessionIdentity.ts'
import {
  applyVoucherBatchAction,
  isVoucherBatchAction,
  listVoucherBatchTargets,
  VOUCHER_BATCH_ACTIONS,
  type VoucherBatchSplit,
} from '../../services/vouchers/voucherBatchLifecycle.ts'
import {
  type EmergencyReversal,
  normalizeEmergencyReversalPayload,
} from '../../services/vouchers/voucherControl.ts'
import { withAuditedCommandResult } from '../framework/auditedResult.ts'
import {
  requireCommandAdmin,
  requireCommandLedgerAccess,
  requireCommandPermission,
} from '../framework/authz.ts'
import { appendActorOperationLog } from '../framework/operationLog.ts'
import type { Command, CommandContext } from '../framework/types.ts'
import { normalizeVoucherBatchPayload } from './voucherPayloads.ts'

/** Audits, posts, deletes … many vouchers at once. Those whose status does not fit are skipped. */
export const voucherBatchActionCommand: Command<VoucherBatchResult> = (context, payload) =>
  withAuditedCommandResult(context, () => {
    const { action, voucherIds, ...reversal } = normalizeVoucherBatchPayload(payload)
    if (voucherIds.length === 0) throw invalid('请选择凭证')
    const operatorId = requireBatchRight(context.actor, action).id
    // This follows the rights check, so a user without the voucher_entry permission is refused
    // there and does not get the list of allowed names.
    if (!isVoucherBatchAction(action)) throw unknownAction(action)
    const emergencyReversal = action === 'unbookkeep' ? normalizeEmergencyReversalPayload(reversal) : null
    const targets = listVoucherBatchTargets(context.db, voucherIds)
    // An id without a voucher stops the whole batch, unlike a voucher whose status does not fit,
    // which is merely counted as skipped.
    if (targets.length < voucherIds.length) throw invalid('存在无效凭证，操作中止')
    for (const ledgerId of new Set(targets.map((target) => target.ledger_id))) {
      requireCommandLedgerAccess(context.db, context.actor, ledgerId)
    }
    const split = applyVoucherBatchAction(context.db, action, targets, { operatorId, emergencyReversal })
    appendBatchLogs(context, action, split, emergencyReversal)
    return countVouchers(split)
  })

/** Taking back a posting is for administrators alone, whatever permissions a user holds. */
function requireBatchRight(actor: CommandActor | null, action: string): CommandActor {
  switch (action) {
    case 'audit':
    case 'unaudit':
      return requireCommandPermission(actor, 'audit')
    case 'bookkeep':
      return requireCommandPermission(actor, 'bookkeeping')
    case 'unbookkeep':
      return requireCommandAdmin(actor)
    // Unknown names land here too, so this switch must not be taken as proof that the action
    // exists.
    default:
      return requireCommandPermission(actor, 'voucher_entry')
  }
}

/** One row for each ledger in which something has changed. */
function appendBatchLogs(
  context: CommandContext,
  action: string,
  { applicable, skipped }: VoucherBatchSplit,
  emergencyReversal: EmergencyReversal | null,
): void {
  // A ledger that has skipped vouchers alone gets no row, because the loop runs over the
  // applicable ones. With two applicable and one skipped in ledger 1 and one skipped in ledger 2,
  // ledger 1 logs 2, 1 and 3, while the command returns 2, 2 and 4.
  const skippedByLedger = Map.groupBy(skipped, (voucher) => voucher.ledger_id)
  for (const [ledgerId, before] of Map.groupBy(applicable, (voucher) => voucher.ledger_id)) {
    const ids = before.map(({ id }) => id)
    const counts = countVouchers({ applicable: before, skipped: skippedByLedger.get(ledgerId) ?? [] })
    // The rows for "after" are read from the database here, so this must run once the action has
    // been applied. Spreading a null reversal adds no fields.
    appendActorOperationLog(context, {
      ledgerId,
      module: 'voucher',
      action,
      targetType: 'voucher_batch',
      targetId: ids.join(','),
      ...emergencyReversal,
      details: { ...counts, before, after: listVoucherBatchTargets(context.db, ids) },
    })
  }
}

function countVouchers({ applicable, skipped }: VoucherBatchSplit): VoucherBatchResult {
  return {
    processedCount: applicable.length,
    skippedCount: skipped.length,
    requestedCount: applicable.length + skipped.length,
  }
}

/** Skipping every voucher instead would tell a script with a slip in the name that all went well. */
function unknownAction(received: string): CommandError {
  const details = { field: 'action', received, allowed: VOUCHER_BATCH_ACTIONS }
  return invalid(`action 仅支持 ${VOUCHER_BATCH_ACTIONS.join('、')}`, details)
}
