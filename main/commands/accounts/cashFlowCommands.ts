/*
 * Lists a ledger's cash flow items and mapping rules, and creates, changes and deletes those
 * rules. Each command first turns the untyped payload into typed fields, then checks the actor's
 * rights, and only then calls the service with `context.db`. The writes append their log entry
 * after the service has returned, so a rule that the service refuses is not logged as done.
 * Reading needs access to the ledger, writing the settings permission as well.
 */
import type { CashFlowItemRow, CashFlowMappingRow } from '../../../shared/contracts/requests/cashFlow.ts'
import {
  createCashFlowMapping,
  deleteCashFlowMapping,
  listCashFlowItems,
  listCashFlowMappings,
  loadCashFlowMapping,
  updateCashFlowMapping,
} from '../../services/accounts/cashFlowMappingRules.ts'
import { withAuditedCommandResult } from '../framework/auditedResult.ts'
import { loadForSettings, requireCommandLedgerAccess, requireLedgerSettings } from '../framework/authz.ts'
import { createObjectLog } from '../framework/operationLog.ts'
import { withCommandResult } from '../framework/result.ts'
import type { Command } from '../framework/types.ts'
import {
  normalizeCreateCashFlowMappingPayload,
  normalizeDeleteCashFlowMappingPayload,
  normalizeListCashFlowItemsPayload,
  normalizeListCashFlowMappingsPayload,
  normalizeUpdateCashFlowMappingPayload,
} from './cashFlowPayloads.ts'

/**
 * Module and target type are bound once; a call supplies only the action, the ledger and the
 * rule's id.
 */
const appendMappingLog = createObjectLog('cashflow', 'cash_flow_mapping')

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
    const rule = normalizeCreateCashFlowMappingPayload(payload)
    // A new rule has no stored row yet, so the ledger to check can only come from the payload.
    requireLedgerSettings(context, rule.ledgerId)
    const mappingId = createCashFlowMapping(context.db, rule)
    appendMappingLog(context, 'create_mapping', rule.ledgerId, mappingId)
    return { mappingId }
  })

export const updateCashFlowMappingCommand: Command<{ mappingId: number }> = (context, payload) =>
  withAuditedCommandResult(context, () => {
    const rule = normalizeUpdateCashFlowMappingPayload(payload)
    // The rights are checked against the ledger that the stored rule belongs to, whatever ledger
    // the payload names. An unknown id is refused here, before any write.
    const { ledger_id: ledgerId } = loadForSettings(context, loadCashFlowMapping, rule.id)
    updateCashFlowMapping(context.db, rule)
    appendMappingLog(context, 'update_mapping', ledgerId, rule.id)
    return { mappingId: rule.id }
  })

export const deleteCashFlowMappingCommand: Command<{ mappingId: number }> = (context, payload) =>
  withAuditedCommandResult(context, () => {
    const { id } = normalizeDeleteCashFlowMappingPayload(payload)
    // This must come before the delete: afterwards the row that tells the ledger, needed for both
    // the check and the log, is gone.
    const { ledger_id: ledgerId } = loadForSettings(context, loadCashFlowMapping, id)
    deleteCashFlowMapping(context.db, id)
    appendMappingLog(context, 'delete_mapping', ledgerId, id)
    return { mappingId: id }
  })
