/*
 * Holds the commands for a document that is to back a voucher: list, verify, parse, convert and
 * link. Apart from the list, they are built by recordStep, which checks the right, runs the step
 * and has a failure noted on the record. The steps build on each other through the stored record:
 * parse needs a verified document, convert and link also need its extract, and the fingerprint of
 * that extract ties a request to the data that was reviewed. A step loads the record again and
 * trusts no status sent by the caller.
 */
import type {
  ElectronicVoucherDraft,
  ElectronicVoucherListRow,
  ElectronicVoucherSource,
  ParsedElectronicVoucher,
  VerificationStatus,
} from '../../../shared/contracts/requests/electronicVoucher.ts'
import { type Fields, fieldsOf } from '../../../shared/isRecord.ts'
import { POSTED } from '../../../shared/vouchers/voucherStatus.ts'
import { invalid, refusal } from '../../runtime/commandError.ts'
import {
  listElectronicVouchers,
  type Verification,
  writeExtract,
  writeVerification,
} from '../../services/electronicVouchers/electronicVoucherRecords.ts'
import { withAuditedCommandResult } from '../framework/auditedResult.ts'
import { requireCommandLedgerAccess, requireCommandPermission } from '../framework/authz.ts'
import { withCommandResult } from '../framework/result.ts'
import type { Command, CommandContext } from '../framework/types.ts'
import { readExtract, readGivenId } from './electronicVoucherPayloads.ts'
import {
  appendSourceLog,
  inspectElectronicVoucherFile,
  linkElectronicVoucher,
  loadElectronicVoucher,
  MANUAL_VERIFICATION_METHOD,
  requireUnlinkedElectronicVoucher,
  requireVerifiedElectronicVoucher,
  trackElectronicVoucherResult,
} from './electronicVoucherWorkflow.ts'

export const listElectronicVouchersCommand: Command<ElectronicVoucherListRow[]> = (context, payload) =>
  withCommandResult(context, () => {
    // The right comes before the ledger id is even read, so whoever lacks it learns nothing about
    // the rest of the payload.
    requireCommandPermission(context.actor, 'voucher_entry')
    const ledgerId = readGivenId(fieldsOf(payload), 'ledgerId')
    requireCommandLedgerAccess(context.db, context.actor, ledgerId)
    return listElectronicVouchers(context.db, ledgerId)
  })

/** Records a person's decision on a document, or else what a check of its archived file finds. */
export const verifyElectronicVoucherCommand: Command<{ verificationStatus: VerificationStatus }> = recordStep(
  'verify',
  (context, recordId, fields) => {
    const source = loadElectronicVoucher(context, recordId)
    // A linked document can no longer be checked anew. An earlier verdict is no obstacle: a new
    // one may replace it, even a pass.
    requireUnlinkedElectronicVoucher(context, source.id)
    // Throws when a pass lacks its basis, and so has to come before the first write.
    const verification = decideVerification(source, fields)
    writeVerification(context.db, source.id, verification)
    const { status, method } = verification
    // Pending is logged as succeeded, because the check itself ran; only a failed verdict counts
    // as failed.
    appendSourceLog(context, 'verify', source.ledger_id, source.id, {
      verificationStatus: status,
      state: status === 'failed' ? 'failed' : 'succeeded',
      verificationMethod: method,
    })
    return { verificationStatus: status }
  },
)

export const parseElectronicVoucherCommand: Command<ParsedElectronicVoucher> = recordStep(
  'parse',
  (context, recordId, fields) => {
    // The third argument ends up in the details of the error when the record is not found.
    const source = loadElectronicVoucher(context, recordId, { recordId })
    // Comes before the fields are read, so a document without a pass is refused for that and not
    // for its data.
    requireVerifiedElectronicVoucher(context, source)
    // The source is handed in too, because fields that the request leaves out are taken from the
    // record.
    const extract = readExtract(fields, source)
    writeExtract(context.db, source, extract)
    const { sourceNumber, sourceDate, amountCents } = extract
    appendSourceLog(context, 'parse', source.ledger_id, source.id, { sourceNumber, sourceDate, amountCents })
    return { structuredData: { ...extract, originalName: source.original_name } }
  },
)

/** Books nothing: the save of the drafted voucher checks everything again, and makes the link. */
export const convertElectronicVoucherCommand: Command<{ draftVoucher: ElectronicVoucherDraft }> = recordStep(
  'convert',
  (context, recordId, fields) => {
    const source = loadElectronicVoucher(context, recordId, { recordId })
    // With true the structured review is required as well as the pass, since the draft is made
    // from the extract.
    requireVerifiedElectronicVoucher(context, source, true)
    const draftVoucher = buildDraft(source, fields, context.now)
    const { voucherDate } = draftVoucher
    appendSourceLog(context, 'convert', source.ledger_id, source.id, { voucherDate })
    return { draftVoucher }
  },
)

/** Adds a document to a posted voucher, which stays as it is. */
export const linkElectronicVoucherCommand: Command<{ voucherId: number }> = recordStep(
  'link',
  (context, recordId, fields) => {
    const source = loadElectronicVoucher(context, recordId)
    requireVerifiedElectronicVoucher(context, source, true)
    // Refuses a user who still looks at older data: if the document was parsed again with another
    // amount, its fingerprint is different by now.
    if (fields.sourceFingerprint !== source.fingerprint) {
      throw refusal('CONFLICT', '电子凭证来源已变化，请刷新后重新复核')
    }
    const voucherId = readGivenId(fields, 'voucherId')
    // Number, ledger and status are matched in one query, so a voucher that is missing, unposted
    // or in another ledger gives the same refusal.
    const posted = context.db
      .prepare(`SELECT id FROM vouchers WHERE id = ? AND ledger_id = ? AND status = ${POSTED}`)
      .get(voucherId, source.ledger_id) as { id: number } | undefined
    if (!posted) throw invalid('只能关联当前账套已记账凭证')
    const link = { ledgerId: source.ledger_id, recordId: source.id, voucherId: posted.id }
    // existingBookkept goes into the log and marks a voucher that was posted before the document
    // came.
    linkElectronicVoucher(context, link, { existingBookkept: true })
    return { voucherId }
  },
)

/** A step in the life of one document: a single transaction, whose failure is then noted on the document. */
function recordStep<Data>(
  name: string,
  step: (context: CommandContext, recordId: number, fields: Fields) => Data,
): Command<Data> {
  return (context, payload) => {
    // Read outside the audited part, because the record id is needed again for the note once the
    // step has failed.
    const fields = fieldsOf(payload)
    const pending = withAuditedCommandResult(context, () => {
      // The ledger is not known until the step loads the record, so only the right can be checked
      // here.
      requireCommandPermission(context.actor, 'voucher_entry')
      return step(context, readGivenId(fields, 'recordId'), fields)
    })
    // Gets the id as it was sent, since reading it may be the very thing that failed. The note is
    // made around the finished step and not inside it, where a rollback would take it away.
    return trackElectronicVoucherResult(context, fields.recordId, name, pending)
  }
}

/** Nobody can pass a file that is not a whole PDF: what the check has found is recorded instead. */
function decideVerification(source: ElectronicVoucherSource, fields: Fields): Verification {
  const { verificationStatus, verificationMessage, manualConfirmation } = fields
  // A message that is not text counts as no message, the same as one made of blanks.
  const basis = typeof verificationMessage === 'string' ? verificationMessage.trim() : ''
  // A rejection is taken without looking at the file, so it works for pictures and broken PDFs
  // too, and needs no basis.
  if (verificationStatus === 'failed') {
    return { status: 'failed', method: 'manual-rejection', message: basis || '人工核验未通过' }
  }
  const { status, message, supported } = inspectElectronicVoucherFile(source)
  // With no verdict or an unknown one, the finding of the check is the result. The same goes for a
  // pass on a file that is not supported: a picture stays pending, a cut-off PDF becomes failed.
  if (verificationStatus !== 'verified' || !supported)
    return { status, method: 'local-integrity-only', message }
  // Compared with true itself, so the text 'true' is no confirmation.
  if (manualConfirmation !== true || !basis) {
    throw invalid('人工核验通过必须明确确认并填写核验依据；文件完整不代表真实')
  }
  return { status: 'verified', method: MANUAL_VERIFICATION_METHOD, message: basis }
}

function buildDraft(
  source: ElectronicVoucherSource,
  { voucherDate, voucherWord }: Partial<ElectronicVoucherDraft>,
  now: Date,
): ElectronicVoucherDraft {
  // Date and word give way to a default only when null or undefined. The summary skips blanks as
  // well: a number of ' ' trims to nothing and the name of the other party is used, then the file
  // name.
  return {
    ledgerId: source.ledger_id,
    voucherDate: voucherDate ?? source.source_date ?? now.toISOString().slice(0, 10),
    voucherWord: voucherWord ?? '记',
    summary: source.source_number?.trim() || source.counterpart_name?.trim() || source.original_name,
    sourceRecordId: source.id,
    sourceFingerprint: source.fingerprint,
    amountCents: source.amount_cents,
    entries: [],
  }
}
