/*
 * Previews the next voucher number and creates and updates single vouchers. Both writing commands
 * check the user's rights, normalize the payload, check the books and then hand over to the
 * lifecycle service, after which they log the result. Creating can also start from an electronic
 * voucher, which is checked before the save and linked after it. Updating first loads the stored
 * voucher, whose number and status it returns and whose old values go into the log.
 */
import type {
  SavedVoucher,
  SaveVoucherPayload,
  UpdateVoucherPayload,
  VoucherStatus,
} from '../../../shared/contracts/requests/voucher.ts'
import { fieldsOf } from '../../../shared/isRecord.ts'
import { UNAUDITED } from '../../../shared/vouchers/voucherStatus.ts'
import { invalid, refusal } from '../../runtime/commandError.ts'
import type { CommandActor } from '../../security/sessionIdentity.ts'
import { findSystemSetting } from '../../services/settings/systemSettings.ts'
import { getNextVoucherNumber } from '../../services/vouchers/voucherCatalog.ts'
import {
  createVoucherWithEntries,
  isVoucherNumberConflictError,
  updateVoucherWithEntries,
} from '../../services/vouchers/voucherLifecycle.ts'
import {
  linkElectronicVoucher,
  loadElectronicVoucher,
  requireVerifiedElectronicVoucher,
  trackElectronicVoucherResult,
} from '../electronicVouchers/electronicVoucherWorkflow.ts'
import { withAuditedCommandResult } from '../framework/auditedResult.ts'
import { requireCommandLedgerAccess, requireCommandPermission } from '../framework/authz.ts'
import { writeContextDiagnostic } from '../framework/contextDiagnostics.ts'
import { createObjectLog } from '../framework/operationLog.ts'
import { withCommandResult } from '../framework/result.ts'
import type { Command, CommandContext } from '../framework/types.ts'
import {
  extractLedgerIdFromVoucherPayload,
  normalizeSaveVoucherPayload,
  normalizeUpdateVoucherPayload,
  normalizeVoucherPeriodPayload,
} from './voucherPayloads.ts'
import { ensureVoucherPeriod, requireOpenPeriod } from './voucherPeriod.ts'

const appendVoucherLog = createObjectLog('voucher', 'voucher')

/** A preview: another save may take the number first. */
export const getNextVoucherNumberCommand: Command<{ voucherNumber: number }> = (context, payload) =>
  withCommandResult(context, () => {
    const { ledgerId, period } = normalizeVoucherPeriodPayload(payload)
    requireCommandPermission(context.actor, 'voucher_entry')
    requireCommandLedgerAccess(context.db, context.actor, ledgerId)
    // The preview is held to the same period rule as a save, so no number is offered for a period
    // that a save would refuse.
    ensureVoucherPeriod(context, ledgerId, period, 'period')
    return { voucherNumber: getNextVoucherNumber(context.db, ledgerId, period) }
  })

/**
 * The source record id is read from the raw payload because the tracking wraps the whole command,
 * and outside it there is no normalized voucher yet.
 */
export const createVoucherCommand: Command<SavedVoucher> = (context, payload) =>
  trackElectronicVoucherResult(
    context,
    fieldsOf(payload).sourceRecordId,
    'save',
    withAuditedCommandResult(context, () => {
      const actor = requireVoucherEntry(context, payload)
      const voucher = normalizeSaveVoucherPayload(context, payload)
      const { ledgerId, voucherDate, isCarryForward, sourceRecordId } = voucher
      // The source is checked before the period, so a faulty source is reported whatever the
      // voucher's date.
      checkSource(context, voucher)
      const { period } = ensureVoucherPeriod(context, ledgerId, voucherDate, 'date')
      const allowSameMakerAuditor = findSystemSetting(context.db, 'allow_same_maker_auditor') === '1'
      // Such a voucher is posted at once, which takes the right to post.
      if (isCarryForward && allowSameMakerAuditor) requireCommandPermission(actor, 'bookkeeping')
      // The fields after the spread win over fields of the same name in the voucher. The creator
      // is thus the acting user, and the period is the one that was just checked.
      const saved = createVoucherWithEntries(context.db, {
        ...voucher,
        period,
        creatorId: actor.id,
        allowSameMakerAuditor,
      })
      // The link needs the id of the new voucher, so it can only follow the save.
      if (sourceRecordId !== undefined) {
        linkElectronicVoucher(context, { ledgerId, recordId: sourceRecordId, voucherId: saved.voucherId })
      }
      const entryCount = voucher.entries.length
      appendVoucherLog(context, 'create', ledgerId, saved.voucherId, { after: saved, period, entryCount })
      const { voucherId, voucherNumber } = saved
      writeContextDiagnostic(context.runtime, {
        event: 'voucher.save.context',
        db: context.db,
        context: { ledgerId, period, voucherDate, voucherId, voucherNumber, entryCount, status: 'success' },
      })
      return saved
    }),
  )

export const updateVoucherCommand: Command<SavedVoucher> = (context, payload) =>
  withAuditedCommandResult(context, () => {
    requireVoucherEntry(context, payload)
    const changes = normalizeUpdateVoucherPayload(context, payload)
    const { voucherId, ledgerId, voucherDate, entries } = changes
    // The old month is taken out for the check below. What remains is logged as the state before
    // the update and supplies the number and status to return.
    const { period: monthBefore, ...before } = loadUnauditedVoucher(context, voucherId, ledgerId)
    requireUnchangedEntries(context, changes)
    const { period } = ensureVoucherPeriod(context, ledgerId, voucherDate, 'date')
    // A new date can move a voucher to another month, so both months must be open. A voucher of a
    // closed January that is redated to a current February passes the check above and fails here.
    requireOpenPeriod(context, ledgerId, monthBefore, { ledgerId, voucherId, requestedPeriod: monthBefore })
    try {
      updateVoucherWithEntries(context.db, { voucherId, ledgerId, period, voucherDate, entries })
    } catch (error) {
      // Only a clash of numbers is turned into advice for the user. Other errors go on unchanged.
      if (!isVoucherNumberConflictError(error)) throw error
      throw refusal('CONFLICT', '凭证编号冲突，请调整日期后重试')
    }
    const after = { period, voucherDate, entryCount: entries.length }
    appendVoucherLog(context, 'update', ledgerId, voucherId, { before, after })
    // The update is handed neither number nor status, so the values read before it are returned.
    return { voucherId, voucherNumber: before.voucher_number, status: before.status }
  })

/** Rights come before the payload: who may not enter vouchers learns nothing from its faults. */
function requireVoucherEntry({ db, actor }: CommandContext, payload: unknown): CommandActor {
  requireCommandPermission(actor, 'voucher_entry')
  return requireCommandLedgerAccess(db, actor, extractLedgerIdFromVoucherPayload(payload))
}

/** The electronic voucher that the new one is made from must be in order, and as it was when it was reviewed. */
function checkSource(
  context: CommandContext,
  { ledgerId, sourceRecordId, sourceFingerprint }: SaveVoucherPayload,
): void {
  if (sourceRecordId === undefined) {
    // Without a record there is nothing to compare the fingerprint with, so it is refused instead
    // of being silently ignored.
    if (sourceFingerprint) throw invalid('来源指纹必须同时指定来源记录')
    return
  }
  const source = loadElectronicVoucher(context, sourceRecordId)
  if (source.ledger_id !== ledgerId) throw invalid('电子凭证来源与目标账套不一致')
  requireVerifiedElectronicVoucher(context, source, true)
  // A record without a fingerprint is refused here as well, because undefined never equals the
  // stored one.
  if (sourceFingerprint !== source.fingerprint) {
    throw refusal('CONFLICT', '电子凭证来源已变化，请重新生成预填并复核')
  }
}

function loadUnauditedVoucher({ db }: CommandContext, voucherId: number, ledgerId: number) {
  const voucher = db
    .prepare('SELECT id, ledger_id, period, voucher_number, status FROM vouchers WHERE id = ?')
    .get(voucherId) as
    | { id: number; ledger_id: number; period: string; voucher_number: number; status: VoucherStatus }
    | undefined
  if (!voucher) throw refusal('NOT_FOUND', '凭证不存在', { voucherId })
  // Access was checked for the ledger named in the payload. Without this comparison, access to one
  // ledger would be enough to change a voucher of another.
  if (voucher.ledger_id !== ledgerId) throw invalid('凭证不属于当前账套')
  if (voucher.status !== UNAUDITED) throw invalid('仅未审核凭证可修改')
  return voucher
}

/** After a swap, for one, the same voucher holds the content of another, which would be lost. */
function requireUnchangedEntries(
  { db }: CommandContext,
  { voucherId, basedOnEntryId }: UpdateVoucherPayload,
): void {
  // The check is optional: a payload that names no entry is saved without it.
  if (basedOnEntryId === undefined) return
  // One entry stands for the whole voucher. Saving replaces the entries and a swap moves them
  // elsewhere, so an id that still belongs to this voucher means that neither has happened since
  // it was read.
  const entry = db
    .prepare('SELECT 1 FROM voucher_entries WHERE id = ? AND voucher_id = ?')
    .get(basedOnEntryId, voucherId)
  if (entry) return
  const message = '该凭证在修改期间已被其他操作改动，为避免覆盖未予保存，请点击“新建”后重新打开该凭证再修改'
  throw refusal('CONFLICT', message, { voucherId })
}
