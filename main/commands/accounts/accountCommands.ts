/*
 * Answers requests to list, search, create, update and delete the subjects and auxiliary items of
 * a ledger. A command normalises its payload, passes an access check, calls one service function
 * and, if it writes, logs the change before it returns the id. The access check takes one of three
 * forms: plain ledger access for reads, requireLedgerSettings for creates, and loadForSettings for
 * updates and deletes, which starts from a row id and hands back the stored row.
 */
import type { AuxiliaryItemRow } from '../../../shared/contracts/requests/auxiliary.ts'
import type { SubjectRow, SubjectSearchRow } from '../../../shared/contracts/requests/subject.ts'
import { createSubject, updateSubject } from '../../services/accounts/accountSetup.ts'
import {
  createAuxiliaryItem,
  deleteAuxiliaryItem,
  listAuxiliaryItems,
  loadAuxiliaryItem,
  updateAuxiliaryItem,
} from '../../services/accounts/auxiliaryItems.ts'
import { listSubjects, loadSubject, searchSubjects } from '../../services/accounts/subjectChart.ts'
import { deleteSubject } from '../../services/accounts/subjectDeletion.ts'
import { withAuditedCommandResult } from '../framework/auditedResult.ts'
import { loadForSettings, requireCommandLedgerAccess, requireLedgerSettings } from '../framework/authz.ts'
import { createObjectLog } from '../framework/operationLog.ts'
import { withCommandResult } from '../framework/result.ts'
import type { Command } from '../framework/types.ts'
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

/**
 * The module and target type are bound once at load time. Context, action, ledger and target id
 * come with each call, so the function is shared by all requests.
 */
const appendSubjectLog = createObjectLog('subject', 'subject')
const appendAuxiliaryLog = createObjectLog('auxiliary', 'auxiliary_item')

export const listSubjectsCommand: Command<SubjectRow[]> = (context, payload) =>
  withCommandResult(context, () => {
    const { ledgerId } = normalizeListSubjectsPayload(payload)
    // The services take a ledger id and no actor, so the check must stand between reading the
    // payload and running the query.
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
    // Must precede createSubject: the ledger id is taken from the payload and nothing else here
    // ties it to the actor.
    requireLedgerSettings(context, ledgerId)
    const subjectId = createSubject(context.db, subject)
    // Uses the normalised code and parentCode, so a code sent as the number 660201 is logged as
    // the string "660201".
    appendSubjectLog(context, 'create', ledgerId, subjectId, { code, parentCode })
    return { subjectId }
  })

export const updateSubjectCommand: Command<{ subjectId: number }> = (context, payload) =>
  withAuditedCommandResult(context, () => {
    const changes = normalizeUpdateSubjectPayload(payload)
    // The loader is passed as a function because the ledger to check is found in the row it reads.
    // An id that does not exist therefore fails here, before updateSubject runs.
    const subject = loadForSettings(context, loadSubject, changes.subjectId)
    updateSubject(context.db, changes)
    // Logged even if the changes leave the subject as it was. No details are passed, which is
    // stored as '{}'.
    appendSubjectLog(context, 'update', subject.ledger_id, subject.id)
    return { subjectId: subject.id }
  })

export const deleteSubjectCommand: Command<{ subjectId: number }> = (context, payload) =>
  withAuditedCommandResult(context, () => {
    const { subjectId } = normalizeDeleteSubjectPayload(payload)
    const subject = loadForSettings(context, loadSubject, subjectId)
    // Gets the whole row and may still refuse, for instance for a system subject or one that
    // vouchers use. The log line below is then not reached.
    deleteSubject(context.db, subject)
    appendSubjectLog(context, 'delete', subject.ledger_id, subject.id)
    return { subjectId: subject.id }
  })

export const listAuxiliaryItemsCommand: Command<AuxiliaryItemRow[]> = (context, payload) =>
  withCommandResult(context, () => {
    const { ledgerId, category } = normalizeListAuxiliaryItemsPayload(payload)
    requireCommandLedgerAccess(context.db, context.actor, ledgerId)
    // The category is undefined when the payload leaves it out or blank, and the list then covers
    // all categories.
    return listAuxiliaryItems(context.db, ledgerId, category)
  })

export const createAuxiliaryItemCommand: Command<{ auxiliaryItemId: number }> = (context, payload) =>
  withAuditedCommandResult(context, () => {
    const item = normalizeCreateAuxiliaryItemPayload(payload)
    const { ledgerId, category, code } = item
    requireLedgerSettings(context, ledgerId)
    const auxiliaryItemId = createAuxiliaryItem(context.db, item)
    // Category and code are logged together because a code is unique only within its category:
    // supplier 9 and customer 9 can both exist.
    appendAuxiliaryLog(context, 'create', ledgerId, auxiliaryItemId, { category, code })
    return { auxiliaryItemId }
  })

export const updateAuxiliaryItemCommand: Command<{ auxiliaryItemId: number }> = (context, payload) =>
  withAuditedCommandResult(context, () => {
    const changes = normalizeUpdateAuxiliaryItemPayload(payload)
    // The same gate as for subjects with another loader; the row it returns supplies the ledger id
    // for the log.
    const item = loadForSettings(context, loadAuxiliaryItem, changes.id)
    updateAuxiliaryItem(context.db, changes)
    appendAuxiliaryLog(context, 'update', item.ledger_id, item.id)
    return { auxiliaryItemId: item.id }
  })

export const deleteAuxiliaryItemCommand: Command<{ auxiliaryItemId: number }> = (context, payload) =>
  withAuditedCommandResult(context, () => {
    const { id } = normalizeDeleteAuxiliaryItemPayload(payload)
    const item = loadForSettings(context, loadAuxiliaryItem, id)
    // Refused while a voucher entry or a subject's setup still refers to the item, so those
    // references have to go first.
    deleteAuxiliaryItem(context.db, item.id)
    // The item no longer exists at this point; its ledger id comes from the row loaded before the
    // delete.
    appendAuxiliaryLog(context, 'delete', item.ledger_id, item.id)
    return { auxiliaryItemId: item.id }
  })
