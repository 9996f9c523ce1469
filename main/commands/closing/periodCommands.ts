/*
 * Defines the commands that close and reopen periods and that list, save, preview and execute the
 * carrying forward of profit and loss. Each one normalizes its payload, checks the rights of the
 * actor on the ledger named there, and only then calls a closing service. Commands that change
 * something also append an operation log, built from snapshots taken around the service call. The
 * snapshots must enclose that call, because the services can store inherited rules as a side
 * effect.
 */
import { isDeepStrictEqual } from 'node:util'
import type { PeriodStatusSummary } from '../../../shared/contracts/periodStatus.ts'
import type {
  CarryForwardExecutionResult,
  CarryForwardPreview,
  CarryForwardRuleRow,
} from '../../../shared/contracts/requests/carryForward.ts'
import type { LedgerPeriod, PeriodCloseResult } from '../../../shared/contracts/requests/period.ts'
import type { CommandActor } from '../../security/sessionIdentity.ts'
import { listPLCarryForwardRules, savePLCarryForwardRules } from '../../services/closing/carryForwardRules.ts'
import { closePeriod, periodAuditSnapshot, reopenPeriod } from '../../services/closing/periodClose.ts'
import { executePLCarryForward, previewPLCarryForward } from '../../services/closing/plCarryForward.ts'
import { carryForwardRulesSnapshot } from '../../services/closing/storedRules.ts'
import { getPeriodStatusSummary } from '../../services/ledgers/periodState.ts'
import { withAuditedCommandResult } from '../framework/auditedResult.ts'
import {
  requireCommandLedgerAccess,
  requireCommandPermission,
  requireLedgerSettings,
} from '../framework/authz.ts'
import { appendActorOperationLog, createObjectLog } from '../framework/operationLog.ts'
import { withCommandResult } from '../framework/result.ts'
import type { Command, CommandContext } from '../framework/types.ts'
import {
  normalizeCarryForwardExecutePayload,
  normalizeCarryForwardRulesPayload,
  normalizeLedgerIdPayload,
  normalizeLedgerPeriodPayload,
} from './closingPayloads.ts'

/**
 * Both logs belong to one module but point at different objects: saved or attached rules at the
 * ledger, an execution at the voucher it made.
 */
const appendRulesLog = createObjectLog('plCarryForward', 'ledger')
const appendVoucherLog = createObjectLog('plCarryForward', 'voucher')

/**
 * Access to the ledger is enough here; no bookkeeping right is asked for and no log is appended.
 */
export const getPeriodStatusCommand: Command<PeriodStatusSummary> = (context, payload) =>
  withCommandResult(context, () => {
    const { ledgerId, period } = normalizeLedgerPeriodPayload(payload, '查询期间状态 payload 格式不正确')
    requireCommandLedgerAccess(context.db, context.actor, ledgerId)
    return getPeriodStatusSummary(context.db, ledgerId, period)
  })

/** Closing a closed period succeeds, and is logged only when something has changed by it. */
export const closePeriodCommand: Command<PeriodCloseResult> = (context, payload) =>
  withAuditedCommandResult(context, () => {
    const { db } = context
    const place = normalizeLedgerPeriodPayload(payload, '结账 payload 格式不正确')
    requireBookkeeping(context, place.ledgerId)
    // Both snapshots have to be taken before closePeriod, which may attach rules as well as change
    // the period and the ledger.
    const rulesBefore = carryForwardRulesSnapshot(db, place.ledgerId)
    const before = periodAuditSnapshot(db, place)
    const { hasChanged, carriedForward, nextPeriod, carriedCount } = closePeriod(db, place)
    const rulesAfter = carryForwardRulesSnapshot(db, place.ledgerId)
    // Two separate reasons to log. A repeated close of 2025-12 may leave the period alone and
    // still attach a rule for a new subject; hasChanged does not tell that, so the rules are
    // compared by content.
    if (hasChanged || !isDeepStrictEqual(rulesBefore, rulesAfter)) {
      const after = periodAuditSnapshot(db, place)
      const details = { nextPeriod, carriedForward, carriedCount, before, rulesBefore, rulesAfter, after }
      appendPeriodLog(context, 'close', place, details)
    }
    // hasChanged stays inside: the caller gets the same answer whether or not a log was written.
    return { carriedForward, nextPeriod, carriedCount }
  })

export const reopenPeriodCommand: Command<{ period: string }> = (context, payload) =>
  withAuditedCommandResult(context, () => {
    const place = normalizeLedgerPeriodPayload(payload, '反结账 payload 格式不正确')
    requireBookkeeping(context, place.ledgerId)
    // Must be read before reopenPeriod. The matching snapshot is taken while the log details are
    // built, which is after the reopening.
    const before = periodAuditSnapshot(context.db, place)
    reopenPeriod(context.db, place)
    appendPeriodLog(context, 'reopen', place, { before, after: periodAuditSnapshot(context.db, place) })
    return { period: place.period }
  })

export const listCarryForwardRulesCommand: Command<CarryForwardRuleRow[]> = (context, payload) =>
  withAuditedCommandResult(context, () => {
    const { ledgerId } = normalizeLedgerIdPayload(payload)
    requireCommandLedgerAccess(context.db, context.actor, ledgerId)
    // Even this listing can write, so it runs as an audited command and is wrapped to log what it
    // attaches.
    return logInheritedRules(context, ledgerId, () => listPLCarryForwardRules(context.db, ledgerId))
  })

export const saveCarryForwardRulesCommand: Command<{ savedCount: number }> = (context, payload) =>
  withAuditedCommandResult(context, () => {
    const { ledgerId, rules } = normalizeCarryForwardRulesPayload(payload)
    // Rules are a setting of the ledger, so the bookkeeping right alone does not allow this.
    requireLedgerSettings(context, ledgerId)
    const savedCount = savePLCarryForwardRules(context.db, { ledgerId, rules })
    // The ledger id is given twice: once as the ledger the log belongs to, once as the object it
    // is about.
    appendRulesLog(context, 'saveRules', ledgerId, ledgerId, { savedCount })
    return { savedCount }
  })

export const previewCarryForwardCommand: Command<CarryForwardPreview> = (context, payload) =>
  withAuditedCommandResult(context, () => {
    const scope = normalizeCarryForwardExecutePayload(payload)
    requireCommandLedgerAccess(context.db, context.actor, scope.ledgerId)
    // The preview takes the same scope as the execution, but needs only access to the ledger and
    // makes no voucher log.
    return logInheritedRules(context, scope.ledgerId, () => previewPLCarryForward(context.db, scope))
  })

export const executeCarryForwardCommand: Command<CarryForwardExecutionResult> = (context, payload) =>
  withAuditedCommandResult(context, () => {
    const scope = normalizeCarryForwardExecutePayload(payload)
    // The operator is the actor who passed the check, never a value from the payload.
    const operatorId = requireBookkeeping(context, scope.ledgerId).id
    const after = executePLCarryForward(context.db, { ...scope, operatorId })
    // The whole result is logged as after. There is no before, as the voucher did not exist until
    // now.
    appendVoucherLog(context, 'execute', scope.ledgerId, after.voucherId, { period: scope.period, after })
    return after
  })

/**
 * Returns the actor as the access check hands it back, so a caller can use its id without another
 * check.
 */
function requireBookkeeping({ db, actor }: CommandContext, ledgerId: number): CommandActor {
  // Comes first, so an actor who lacks both the right and the ledger is refused for the right,
  // with FORBIDDEN.
  requireCommandPermission(actor, 'bookkeeping')
  return requireCommandLedgerAccess(db, actor, ledgerId)
}

/** Reading the rules may store inherited ones: the audit trail tells which. */
function logInheritedRules<Data>(context: CommandContext, ledgerId: number, read: () => Data): Data {
  // A pair of snapshots shows what read stored without read having to report it. If read throws,
  // nothing is logged here.
  const before = carryForwardRulesSnapshot(context.db, ledgerId)
  const data = read()
  const after = carryForwardRulesSnapshot(context.db, ledgerId)
  // Each snapshot is a new value, so === would always differ. Lists are compared position by
  // position, which counts on the snapshot giving its rules in a steady order.
  if (!isDeepStrictEqual(before, after)) {
    appendRulesLog(context, 'auto_attach_rules', ledgerId, ledgerId, { before, after })
  }
  return data
}

function appendPeriodLog(
  context: CommandContext,
  action: string,
  { ledgerId, period }: LedgerPeriod,
  details: object,
): void {
  // The period text itself, such as 2025-06, serves as the id of the object; the ledger id beside
  // it tells the ledgers apart.
  const target = { targetType: 'period', targetId: period }
  appendActorOperationLog(context, { ledgerId, module: 'period', action, ...target, details })
}
