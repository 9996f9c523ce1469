/*
 * Changes the numbering of vouchers: one command renumbers a period, the other lets two vouchers
 * trade places. Both require the voucher_entry permission first, then read the payload, and check
 * ledger access before the rules on period or status. The changes themselves are made by the
 * services; the commands guard them and add the entry to the operation log afterwards, inside the
 * same withAuditedCommandResult call.
 */
import type { VoucherRenumberResult } from '../../../shared/contracts/requests/voucher.ts'
import { invalid } from '../../runtime/commandError.ts'
import { assertVoucherSwapAllowed } from '../../services/vouchers/voucherControl.ts'
import { renumberVoucherNumbers } from '../../services/vouchers/voucherNumberLifecycle.ts'
import { listVoucherSwapVouchers, swapVoucherContents } from '../../services/vouchers/voucherSwapLifecycle.ts'
import { withAuditedCommandResult } from '../framework/auditedResult.ts'
import { requireCommandLedgerAccess, requireCommandPermission } from '../framework/authz.ts'
import { appendActorOperationLog } from '../framework/operationLog.ts'
import type { Command } from '../framework/types.ts'
import { normalizeVoucherIdsPayload, normalizeVoucherPeriodPayload } from './voucherPayloads.ts'
import { ensureVoucherPeriod } from './voucherPeriod.ts'

const MAX_LOGGED_CHANGES = 50

/** Closes the gaps in the voucher numbers of the ledger's current period. */
export const renumberVoucherNumbersCommand: Command<VoucherRenumberResult> = (context, payload) =>
  withAuditedCommandResult(context, () => {
    requireCommandPermission(context.actor, 'voucher_entry')
    const { ledgerId, period } = normalizeVoucherPeriodPayload(payload)
    requireCommandLedgerAccess(context.db, context.actor, ledgerId)
    // Only the ledger's current period passes: with 2026-01 current, 2026-02 is refused.
    ensureVoucherPeriod(context, ledgerId, period, 'period')
    const result = renumberVoucherNumbers(context.db, ledgerId, period)
    // A run that changes no number leaves no log entry, so repeating the command does not fill the
    // log.
    if (result.updatedCount > 0) {
      const { totalCount, updatedCount, groups, changes } = result
      appendActorOperationLog(context, {
        ledgerId,
        module: 'voucher',
        action: 'renumber_voucher_numbers',
        targetType: 'voucher_period',
        targetId: `${ledgerId}:${period}`,
        details: {
          period,
          totalCount,
          updatedCount,
          groups,
          changeCount: changes.length,
          changes: changes.slice(0, MAX_LOGGED_CHANGES),
        },
      })
    }
    // The caller gets every change; only the log is cut to the first 50, with changeCount holding
    // the full number.
    return result
  })

/** Two vouchers of one period exchange their places: word and number stay, everything else moves. */
export const swapVoucherPositionsCommand: Command<{ voucherIds: number[] }> = (context, payload) =>
  withAuditedCommandResult(context, () => {
    requireCommandPermission(context.actor, 'voucher_entry')
    const { voucherIds } = normalizeVoucherIdsPayload(payload)
    if (voucherIds.length !== 2) throw invalid('仅选择 2 张凭证时才可交换位置')
    // normalizeVoucherIdsPayload keeps duplicates, so [1, 1] passes the count above and has to be
    // caught here.
    if (voucherIds[0] === voucherIds[1]) throw invalid('请选择两张不同的凭证')
    const [first, second] = listVoucherSwapVouchers(context.db, voucherIds)
    // An id without a voucher shows up as a missing element: for [1, 99] at least one of the two
    // is undefined.
    if (!first || !second) throw invalid('存在无效凭证，交换失败')
    requireCommandLedgerAccess(context.db, context.actor, first.ledgerId)
    // Both ledgers are checked, as the two vouchers are not yet known to share one.
    requireCommandLedgerAccess(context.db, context.actor, second.ledgerId)
    assertVoucherSwapAllowed([first, second])
    // Comes after the status rules, so a posted or deleted voucher is reported first even when the
    // periods differ as well.
    if (first.ledgerId !== second.ledgerId || first.period !== second.period) {
      throw invalid('仅支持同一账套、同一期间的两张凭证交换位置')
    }
    swapVoucherContents(context.db, first, second)
    appendActorOperationLog(context, {
      ledgerId: first.ledgerId,
      module: 'voucher',
      action: 'swap_positions',
      targetType: 'voucher_pair',
      targetId: voucherIds.join(','),
      details: { voucherIds },
    })
    return { voucherIds }
  })
