/*
 * Lists and saves the opening balances of a ledger for one period. Both commands normalize the
 * payload first, because the permission check needs the ledger id from it, and both demand the
 * settings permission, even for reading. A save then hands all entries to the service in one call
 * and logs them as one operation.
 */
import type { InitialBalanceRow } from '../../../shared/contracts/requests/initialBalance.ts'
import { listInitialBalances, saveInitialBalances } from '../../services/accounts/initialBalance.ts'
import { withAuditedCommandResult } from '../framework/auditedResult.ts'
import { requireLedgerSettings } from '../framework/authz.ts'
import { appendActorOperationLog } from '../framework/operationLog.ts'
import { withCommandResult } from '../framework/result.ts'
import type { Command } from '../framework/types.ts'
import {
  normalizeListInitialBalancesPayload,
  normalizeSaveInitialBalancesPayload,
} from './initialBalancePayloads.ts'

export const listInitialBalancesCommand: Command<InitialBalanceRow[]> = (context, payload) =>
  withCommandResult(context, () => {
    const { ledgerId, period } = normalizeListInitialBalancesPayload(payload)
    requireLedgerSettings(context, ledgerId)
    return listInitialBalances(context.db, ledgerId, period)
  })

export const saveInitialBalancesCommand: Command<{ ledgerId: number; period: string }> = (context, payload) =>
  withAuditedCommandResult(context, () => {
    const balances = normalizeSaveInitialBalancesPayload(payload)
    const { ledgerId, period, entries } = balances
    requireLedgerSettings(context, ledgerId)
    saveInitialBalances(context.db, balances)
    // A save covers many subjects and has no single row id, so the target joins ledger and period,
    // as in `3:2025-07`. `entryCount` counts the entries sent, so a subject named twice counts
    // twice.
    appendActorOperationLog(context, {
      ledgerId,
      module: 'initial_balance',
      action: 'save',
      targetType: 'initial_balance',
      targetId: `${ledgerId}:${period}`,
      details: { period, entryCount: entries.length },
    })
    // This is the normalized period: ` 2027-01 ` in the payload comes back as `2027-01`.
    return { ledgerId, period }
  })
