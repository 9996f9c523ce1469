/*
 * Turns an untyped payload and the caller's context into reads or changes of a ledger's subjects
 * and auxiliary items. Each command runs its steps inside a result wrapper: normalise the payload,
 * check rights, call the service and, for a write, append an operation log. Reads need access to
 * the ledger alone, while writes need the 'ledger_settings' permission too. Creates name their
 * ledger in the payload; updates and deletes carry just a row id, so they load the stored row
 * first and take the ledger from it.
 */
import type { AuxiliaryItemRow } from '../../shared/contracts/requests/auxiliary.ts'
import type { SubjectRow, SubjectSearchRow } from '../../shared/contracts/requests/subject.ts'
import { createSubject, updateSubject } from '../services/accounts/accountSetup.ts'
import {
  createAuxiliaryItem,
  deleteAuxiliaryItem,
  listAuxiliaryItems,
  loadAuxiliaryItem,
  updateAuxiliaryItem,
} from '../services/accounts/auxiliaryItems.ts'
import {
  listSubjects,
  loadSubject,
  type StoredSubject,
  searchSubjects,
} from '../services/accounts/subjectChart.ts'
import { deleteSubject } from '../services/accounts/subjectDeletion.ts'
import {
  normalizeCreateAuxiliaryItemPayload,
  normalizeCreateSubjectPayload,
  normalizeDeleteAuxiliaryItemPayload,
  normalizeDeleteSubjectPayload,
  normalizeListAuxiliaryItemsPayload,
  normalizeListSubjectsPayload,
  normalizeSearchSubjectsPayload,
  normalizeUpdateAuxiliaryItemPayload,
  normalizeUpdateSubjectPayload,
} from './accountPayloads.ts'
import { withAuditedCommandResult } from './auditedResult.ts'
import { requireCommandLedgerAccess, requireCommandPermission } from './authz.ts'
import { appendActorOperationLog } from './operationLog.ts'
import { withCommandResult } from './result.ts'
import type { Command, CommandContext } from './types.ts'

export const listSubjectsCommand: Command<SubjectRow[]> = (context, payload) =>
  withCommandResult(context, () => {
    const { ledgerId } = normalizeListSubjectsPayload(payload)
    // The ledger id is the caller's own claim and listSubjects receives no actor, so this check is
    // what ties the query to the user's ledgers. It has to come before the read.
    requireCommandLedgerAccess(context.db, context.actor, ledgerId)
    return listSubjects(context.db, ledgerId)
  })

export const searchSubjectsCommand: Command<SubjectSearchRow[]> = (context, payload) =>
  withCommandResult(context, () => {
    const { ledgerId, keyword } = normalizeSearchSubjectsPayload(payload)
    requireCommandLedgerAccess(context.db, context.actor, ledgerId)
    return searchSubjects(context.db, ledgerId, keyword)
  })

export const createSubjectCommand: Command<{ subjectId: number }> = (context, payload) =>
  withAuditedCommandResult(context, () => {
    const subject = normalizeCreateSubjectPayload(payload)
    const { ledgerId, code, parentCode } = subject
    // A create has no stored row to load, so both checks are written out here against the ledger
    // id of the payload. An actor who fails both is stopped by the permission check first.
    requireCommandPermission(context.actor, 'ledger_settings')
    requireCommandLedgerAccess(context.db, context.actor, ledgerId)
    const subjectId = createSubject(context.db, subject)
    // Written after createSubject because the new id is the log's target. The code and its parent
    // are recorded as details; the update and delete logs pass none.
    appendSubjectLog(context, 'create', ledgerId, subjectId, { code, parentCode })
    return { subjectId }
  })

export const updateSubjectCommand: Command<{ subjectId: number }> = (context, payload) =>
  withAuditedCommandResult(context, () => {
    const changes = normalizeUpdateSubjectPayload(payload)
    // Settles rights before anything is changed. The log and the answer below use the ledger and
    // id of this stored row, as the changes are addressed by subject id alone.
    const subject = requireSubjectSettings(context, changes.subjectId)
    updateSubject(context.db, changes)
    appendSubjectLog(context, 'update', subject.ledger_id, subject.id)
    return { subjectId: subject.id }
  })

export const deleteSubjectCommand: Command<{ subjectId: number }> = (context, payload) =>
  withAuditedCommandResult(context, () => {
    const subject = requireSubjectSettings(context, normalizeDeleteSubjectPayload(payload).subjectId)
    deleteSubject(context.db, subject)
    // The row was read before the delete, so its ledger_id is still at hand here although the
    // subject is gone from the database.
    appendSubjectLog(context, 'delete', subject.ledger_id, subject.id)
    return { subjectId: subject.id }
  })

export const listAuxiliaryItemsCommand: Command<AuxiliaryItemRow[]> = (context, payload) =>
  withCommandResult(context, () => {
    const { ledgerId, category } = normalizeListAuxiliaryItemsPayload(payload)
    // The category narrows the list but plays no part in access: rights are held per ledger.
    requireCommandLedgerAccess(context.db, context.actor, ledgerId)
    return listAuxiliaryItems(context.db, ledgerId, category)
  })

export const createAuxiliaryItemCommand: Command<{ auxiliaryItemId: number }> = (context, payload) =>
  withAuditedCommandResult(context, () => {
    const item = normalizeCreateAuxiliaryItemPayload(payload)
    const { ledgerId, category, code } = item
    requireCommandPermission(context.actor, 'ledger_settings')
    requireCommandLedgerAccess(context.db, context.actor, ledgerId)
    const auxiliaryItemId = createAuxiliaryItem(context.db, item)
    appendAuxiliaryLog(context, 'create', ledgerId, auxiliaryItemId, { category, code })
    return { auxiliaryItemId }
  })

export const updateAuxiliaryItemCommand: Command<{ auxiliaryItemId: number }> = (context, payload) =>
  withAuditedCommandResult(context, () => {
    const changes = normalizeUpdateAuxiliaryItemPayload(payload)
    const item = requireItemSettings(context, changes.id)
    updateAuxiliaryItem(context.db, changes)
    appendAuxiliaryLog(context, 'update', item.ledger_id, item.id)
    return { auxiliaryItemId: item.id }
  })

export const deleteAuxiliaryItemCommand: Command<{ auxiliaryItemId: number }> = (context, payload) =>
  withAuditedCommandResult(context, () => {
    const item = requireItemSettings(context, normalizeDeleteAuxiliaryItemPayload(payload).id)
    // Takes the bare id, whereas deleteSubject is given the whole stored row.
    deleteAuxiliaryItem(context.db, item.id)
    appendAuxiliaryLog(context, 'delete', item.ledger_id, item.id)
    return { auxiliaryItemId: item.id }
  })

/** The subject that the user wants to change, when its ledger is among the user's own. */
function requireSubjectSettings({ db, actor }: CommandContext, subjectId: number): StoredSubject {
  // Checked before the load, so an actor without the permission gets the same refusal whether or
  // not the subject exists.
  requireCommandPermission(actor, 'ledger_settings')
  const subject = loadSubject(db, subjectId)
  // Can run only after the load, since the ledger is known from the row alone. Callers must not
  // touch the subject before this has passed.
  requireCommandLedgerAccess(db, actor, subject.ledger_id)
  return subject
}

/**
 * The same gate for an auxiliary item: permission, then load, then ledger access. The returned row
 * gives update and delete the ledger id for their log.
 */
function requireItemSettings({ db, actor }: CommandContext, itemId: number): AuxiliaryItemRow {
  requireCommandPermission(actor, 'ledger_settings')
  const item = loadAuxiliaryItem(db, itemId)
  requireCommandLedgerAccess(db, actor, item.ledger_id)
  return item
}

/**
 * Fixes the module and target type for subjects, so a command supplies just the action, the
 * ledger, the row id and, on create, the details.
 */
function appendSubjectLog(
  context: CommandContext,
  action: string,
  ledgerId: number,
  targetId: number,
  details?: object,
): void {
  appendActorOperationLog(context, {
    ledgerId,
    module: 'subject',
    action,
    targetType: 'subject',
    targetId,
    details,
  })
}

/**
 * Here the module and the target type differ, 'auxiliary' against 'auxiliary_item'; for subjects
 * both are the same word.
 */
function appendAuxiliaryLog(
  context: CommandContext,
  action: string,
  ledgerId: number,
  targetId: number,
  details?: object,
): void {
  appendActorOperationLog(context, {
    ledgerId,
    module: 'auxiliary',
    action,
    targetType: 'auxiliary_item',
    targetId,
    details,
  })
}
