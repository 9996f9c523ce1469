/*
 * Lets the command line and screens' requests list, create, change and delete the rules that map
 * to cash flow items. Each command normalizes its payload first, then checks the actor, then calls
 * the service and wraps the outcome as a command result. Reading needs access to the ledger;
 * writing also needs the ledger_settings permission, runs through the audited wrapper and appends
 * a log entry once the service call has succeeded.
 */
import type { CashFlowItemRow, CashFlowMappingRow } from '../../shared/contracts/requests/cashFlow.ts'
import {
  createCashFlowMapping,
  deleteCashFlowMapping,
  listCashFlowItems,
  listCashFlowMappings,
  loadCashFlowMappingLedgerId,
  updateCashFlowMapping,
} from '../services/accounts/cashFlowMappingRules.ts'
import { withAuditedCommandResult } from './auditedResult.ts'
import { requireCommandLedgerAccess, requireCommandPermission } from './authz.ts'
import {
  normalizeCreateCashFlowMappingPayload,
  normalizeDeleteCashFlowMappingPayload,
  normalizeListCashFlowItemsPayload,
  normalizeListCashFlowMappingsPayload,
  normalizeUpdateCashFlowMappingPayload,
} from './cashFlowPayloads.ts'
import { appendActorOperationLog } from './operationLog.ts'
import { withCommandResult } from './result.ts'
import type { Command, CommandContext } from './types.ts'

export const listCashFlowItemsCommand: Command<CashFlowItemRow[]> = (context, payload) =>
  withCommandResult(context, () => {
    const { ledgerId } = normalizeListCashFlowItemsPayload(payload)
    requireCommandLedgerAccess(context.db, context.actor, ledgerId)
    return listCashFlowItems(context.db, ledgerId)
  })

export const listCashFlowMappingsCommand: Command<CashFlowMappingRow[]> = (context, payload) =>
  withCommandResult(context, () => {
    const { ledgerId } = normalizeListCashFlowMappingsPayload(payload)
    requireCommandLedgerAccess(context.db, context.actor, ledgerId)
    return listCashFlowMappings(context.db, ledgerId)
  })

export const createCashFlowMappingCommand: Command<{ mappingId: number }> = (context, payload) =>
  withAuditedCommandResult(context, () => {
    // A new rule has no stored ledger yet, so the one named in the payload is checked and logged.
    const rule = normalizeCreateCashFlowMappingPayload(payload)
    requireCommandPermission(context.actor, 'ledger_settings')
    requireCommandLedgerAccess(context.db, context.actor, rule.ledgerId)
    const mappingId = createCashFlowMapping(context.db, rule)
    appendMappingLog(context, 'create_mapping', rule.ledgerId, mappingId)
    return { mappingId }
  })

export const updateCashFlowMappingCommand: Command<{ mappingId: number }> = (context, payload) =>
  withAuditedCommandResult(context, () => {
    const rule = normalizeUpdateCashFlowMappingPayload(payload)
    // The ledger comes from the stored rule, not from the payload, so naming another ledger can't
    // get a change past the access check.
    const ledgerId = requireMappingSettings(context, rule.id)
    updateCashFlowMapping(context.db, rule)
    appendMappingLog(context, 'update_mapping', ledgerId, rule.id)
    return { mappingId: rule.id }
  })

export const deleteCashFlowMappingCommand: Command<{ mappingId: number }> = (context, payload) =>
  withAuditedCommandResult(context, () => {
    const { id } = normalizeDeleteCashFlowMappingPayload(payload)
    // Must run before the deletion: the ledger is looked up through the rule, and the log entry
    // below still needs it.
    const ledgerId = requireMappingSettings(context, id)
    deleteCashFlowMapping(context.db, id)
    appendMappingLog(context, 'delete_mapping', ledgerId, id)
    return { mappingId: id }
  })

/** The ledger of the rule that the user wants to change, when it is among the user's own. */
function requireMappingSettings({ db, actor }: CommandContext, mappingId: number): number {
  // The permission is checked before the lookup, so an actor without it is turned away before the
  // rule is read.
  requireCommandPermission(actor, 'ledger_settings')
  const ledgerId = loadCashFlowMappingLedgerId(db, mappingId)
  requireCommandLedgerAccess(db, actor, ledgerId)
  return ledgerId
}

/**
 * Shared by the three writing commands, so their entries differ just in action, ledger and rule
 * id.
 */
function appendMappingLog(context: CommandContext, action: string, ledgerId: number, targetId: number): void {
  appendActorOperationLog(context, {
    ledgerId,
    module: 'cashflow',
    action,
    targetType: 'cash_flow_mapping',
    targetId,
  })
}
