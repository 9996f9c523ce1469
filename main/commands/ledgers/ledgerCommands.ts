/*
 * Carries out what users ask about ledgers: listing, viewing, creating, changing and deleting
 * them, and switching their accounting standard. A command hands its body to an envelope, which
 * renews `context.actor` and turns a thrown refusal into a failed result. That is why rights are
 * checked inside the body. The body reads the payload, checks the rights, calls a service and
 * shapes the answer. Commands that change a ledger also take snapshots around the change and
 * append them to the operation log.
 */
import type { DatabaseSync } from 'node:sqlite'
import type {
  LedgerDeletionRisk,
  LedgerRow,
  LedgerYearOverview,
  PeriodRow,
} from '../../../shared/contracts/requests/ledger.ts'
import type { StandardTemplateSummary } from '../../../shared/contracts/subjectTemplates.ts'
import { getStandardTemplateSummaries } from '../../database/seed/index.ts'
import { type CommandError, refusal } from '../../runtime/commandError.ts'
import { findLedger, listAccessibleLedgers, listLedgerPeriods } from '../../services/ledgers/ledgerCatalog.ts'
import { getLedgerDeletionRiskSnapshot } from '../../services/ledgers/ledgerCompliance.ts'
import { deleteLedger } from '../../services/ledgers/ledgerDeletion.ts'
import {
  applyLedgerStandardTemplate,
  createLedgerWithTemplate,
  updateLedgerConfiguration,
} from '../../services/ledgers/ledgerLifecycle.ts'
import { getLedgerYearOverview } from '../../services/ledgers/ledgerOverview.ts'
import { withAuditedCommandResult } from '../framework/auditedResult.ts'
import {
  assertRiskConfirmed,
  requireCommandActor,
  requireCommandLedgerAccess,
  requireCommandPermission,
  requireLedgerSettings,
} from '../framework/authz.ts'
import { writeContextDiagnostic } from '../framework/contextDiagnostics.ts'
import { appendActorOperationLog } from '../framework/operationLog.ts'
import { withOwnGrantsResult } from '../framework/ownGrants.ts'
import { withCommandResult } from '../framework/result.ts'
import type { Command, CommandContext } from '../framework/types.ts'
import {
  assertStandardType,
  normalizeApplyLedgerTemplatePayload,
  normalizeCreateLedgerPayload,
  normalizeDeleteLedgerPayload,
  normalizeLedgerIdPayload,
  normalizeLedgerOverviewPayload,
  normalizeUpdateLedgerPayload,
} from './ledgerPayloads.ts'

export const listLedgersCommand: Command<LedgerRow[]> = (context) =>
  withCommandResult(context, () => {
    // Throws when nobody is signed in. The admin flag goes along because grants limit just the
    // ordinary users.
    const { id, isAdmin } = requireCommandActor(context.actor)
    return listAccessibleLedgers(context.db, { userId: id, isAdmin })
  })

export const getLedgerYearOverviewCommand: Command<LedgerYearOverview> = (context, payload) =>
  withCommandResult(context, () => {
    // Checked before the payload is read, so that a caller without a session hears about the
    // session and not about a wrong field.
    requireCommandActor(context.actor)
    const { ledgerId, year } = normalizeLedgerOverviewPayload(payload)
    requireCommandLedgerAccess(context.db, context.actor, ledgerId)
    const overview = getLedgerYearOverview(context.db, ledgerId, year)
    // An admin gets past the access check even for an id that does not exist, so the missing
    // ledger is noticed here: id 99 ends as NOT_FOUND.
    if (!overview) throw ledgerNotFound({ ledgerId })
    return overview
  })

/**
 * Uses the envelope for own grants, because creating a ledger also gives its creator access to it.
 */
export const createLedgerCommand: Command<{ id: number }> = (context, payload) =>
  withOwnGrantsResult(context, () => {
    const request = normalizeCreateLedgerPayload(payload)
    const actor = requireCommandPermission(context.actor, 'ledger_settings')
    const standardType = assertStandardType(request.standardType)
    // The operator is passed on so that an ordinary user is granted the new ledger together with
    // its creation.
    const { ledgerId, normalizedName, customSubjectCount } = createLedgerWithTemplate(context.db, {
      ...request,
      standardType,
      operatorUserId: actor.id,
      operatorIsAdmin: actor.isAdmin,
    })
    // Shared by the audit entry and the diagnostic. Both learn whether a taxpayer number was
    // given, but not the number.
    const facts = {
      standardType,
      startPeriod: request.startPeriod,
      hasTaxpayerIdentificationNumber: request.taxpayerIdentificationNumber !== undefined,
    }
    // Read back from the database, so the log shows what was stored, such as the trimmed name.
    const after = ledgerAuditSnapshot(context.db, ledgerId)
    appendLedgerLog(context, 'create', ledgerId, { ...facts, customSubjectCount, before: null, after })
    writeContextDiagnostic(context.runtime, {
      event: 'ledger.create.context',
      db: context.db,
      context: { ledgerId, ledgerName: normalizedName, ...facts, status: 'success' },
    })
    return { id: ledgerId }
  })

export const updateLedgerCommand: Command<{ id: number }> = (context, payload) =>
  withAuditedCommandResult(context, () => {
    // Taking `id` out leaves just the editable fields in `changes`, which the test for an empty
    // update below relies on.
    const { id, ...changes } = normalizeUpdateLedgerPayload(payload)
    requireLedgerSettings(context, id)
    // Has to be read before the update, or the log would show the new values on both sides.
    const before = ledgerAuditSnapshot(context.db, id)
    if (!before) throw ledgerNotFound({ id })
    // An update that gives nothing succeeds without touching the ledger or the log. A blank
    // taxpayer number arrives here as an empty text, not as undefined, so it counts as a change.
    if (Object.values(changes).every((value) => value === undefined)) return { id }
    updateLedgerConfiguration(context.db, { ledgerId: id, ...changes })
    const { name, currentPeriod, taxpayerIdentificationNumber: taxpayerNumber } = changes
    // The flag for the number has three states: undefined when it was not given, false when it was
    // cleared and true when a new one was set.
    appendLedgerLog(context, 'update', id, {
      name,
      before,
      after: ledgerAuditSnapshot(context.db, id),
      currentPeriod,
      hasTaxpayerIdentificationNumber: taxpayerNumber === undefined ? undefined : taxpayerNumber !== '',
    })
    return { id }
  })

/** Ledgers without a checked backup and a checked archive go only when the user has acknowledged that. */
export const deleteLedgerCommand: Command<{ ledgerId: number }> = (context, payload) =>
  withOwnGrantsResult(context, () => {
    const { ledgerId, riskAcknowledged } = normalizeDeleteLedgerPayload(payload)
    requireLedgerSettings(context, ledgerId)
    // Taken before the deletion, since the counts are also written to the log afterwards.
    const risk = getLedgerDeletionRiskSnapshot(context.db, ledgerId)
    if (risk.missingValidatedBackup || risk.missingValidatedArchive) {
      assertRiskConfirmed(
        riskAcknowledged,
        '当前账套仍缺少已校验备份或电子档案导出，请显式确认风险后再继续删除。',
      )
    }
    // The last chance to read the ledger: after the next line there is no row left to describe.
    const before = ledgerAuditSnapshot(context.db, ledgerId)
    deleteLedger(context.db, ledgerId)
    // `riskAcknowledged` is logged as it was sent, even when both copies exist and nobody had to
    // be asked.
    appendLedgerLog(context, 'delete', ledgerId, { ...risk, before, after: null, riskAcknowledged })
    return { ledgerId }
  })

export const getLedgerDeletionRiskCommand: Command<LedgerDeletionRisk> = (context, payload) =>
  withCommandResult(context, () => {
    const ledgerId = normalizeLedgerIdPayload(payload)
    requireLedgerSettings(context, ledgerId)
    // The same snapshot decides in `deleteLedgerCommand`, so what the user is told here matches
    // what the deletion will demand, as long as no copy is added or lost in between.
    return getLedgerDeletionRiskSnapshot(context.db, ledgerId)
  })

export const listLedgerPeriodsCommand: Command<PeriodRow[]> = (context, payload) =>
  withCommandResult(context, () => {
    const ledgerId = normalizeLedgerIdPayload(payload)
    // Access to the ledger is enough for reading its periods; the settings permission is not asked
    // for.
    requireCommandLedgerAccess(context.db, context.actor, ledgerId)
    return listLedgerPeriods(context.db, ledgerId)
  })

export const listLedgerTemplatesCommand: Command<StandardTemplateSummary[]> = (context) =>
  withCommandResult(context, () => {
    // The templates belong to no ledger, so being signed in is the one condition.
    requireCommandActor(context.actor)
    return getStandardTemplateSummaries()
  })

export const applyLedgerTemplateCommand: Command<{ ledger: LedgerRow; subjectCount: number }> = (
  context,
  payload,
) =>
  withAuditedCommandResult(context, () => {
    const request = normalizeApplyLedgerTemplatePayload(payload)
    const { ledgerId } = request
    requireLedgerSettings(context, ledgerId)
    // Must precede the template, as it records the standard that is about to be replaced.
    const before = ledgerAuditSnapshot(context.db, ledgerId)
    const standardType = assertStandardType(request.standardType)
    // The service refuses a ledger that already has business data. It throws then, so the log
    // entry below is not reached.
    const { updatedLedger, subjectCount, customSubjectCount } = applyLedgerStandardTemplate(context.db, {
      ledgerId,
      standardType,
    })
    const after = ledgerAuditSnapshot(context.db, ledgerId)
    const details = { standardType, subjectCount, customSubjectCount, before, after }
    appendLedgerLog(context, 'apply_standard_template', ledgerId, details)
    return { ledger: updatedLedger, subjectCount }
  })

/** The ledger as the audit trail keeps it; null when there is none. */
function ledgerAuditSnapshot(db: DatabaseSync, ledgerId: number): object | null {
  const ledger = findLedger(db, ledgerId)
  if (!ledger) return null
  const { id, name, standard_type, start_period, current_period } = ledger
  // The fields are picked by name, so a column added to the ledger later does not slip into the
  // audit trail. The taxpayer number is not among them.
  return { id, name, standard_type, start_period, current_period }
}

/**
 * The ledger is both the place and the target of the entry, so its id is given twice.
 */
function appendLedgerLog(context: CommandContext, action: string, ledgerId: number, details: object): void {
  appendActorOperationLog(context, {
    ledgerId,
    module: 'ledger',
    action,
    targetType: 'ledger',
    targetId: ledgerId,
    details,
  })
}

/**
 * Returns the error for the caller to throw. With the `throw` at the call, TypeScript knows that
 * the value is not null afterwards.
 */
function ledgerNotFound(details: Record<string, number>): CommandError {
  return refusal('NOT_FOUND', '账套不存在', details)
}
