import { createHash } from 'node:crypto'
import { readFileSync, statSync } from 'node:fs'
import { extname } from 'node:path'
import type { ElectronicVoucherSource } from '../../../shared/contracts/requests/electronicVoucher.ts'
import { type ErrorDetails, invalid, refusal } from '../../runtime/commandError.ts'
import { locateArchivedFile } from '../../services/electronicVouchers/archivedFile.ts'
import { withAuditedCommandResult } from '../framework/auditedResult.ts'
import { requireCommandLedgerAccess, requireCommandPermission } from '../framework/authz.ts'
import { createObjectLog } from '../framework/operationLog.ts'
import type { CommandContext, CommandFailure, CommandResult } from '../framework/types.ts'

export const appendSourceLog = createObjectLog('electronic_voucher', 'electronic_voucher_record')

/** The verification method of a source that a person has confirmed, with the basis in the message. */
export const MANUAL_VERIFICATION_METHOD = 'manual-evidence-v1'

export interface ElectronicVoucherFileInspection {
  status: 'failed' | 'pending'
  message: string
  /** The file is whole and of a kind that can be booked. */
  supported: boolean
}

export function loadElectronicVoucher(
  { db, actor }: CommandContext,
  recordId: number,
  notFoundDetails: ErrorDetails | null = null,
): ElectronicVoucherSource {
  requireCommandPermission(actor, 'voucher_entry')
  const source = db
    .prepare(
      `SELECT record.*, original_name, stored_path, sha256, file_size
       FROM electronic_voucher_records AS record JOIN electronic_voucher_files AS file ON file.id = file_id
       WHERE record.id = ?`,
    )
    .get(recordId) as ElectronicVoucherSource | undefined
  if (!source) throw refusal('NOT_FOUND', '电子凭证记录不存在', notFoundDetails)
  requireCommandLedgerAccess(db, actor, source.ledger_id)
  return { ...source, stored_path: locateArchivedFile(db.location(), source.stored_path) }
}

export function requireUnlinkedElectronicVoucher({ db }: CommandContext, recordId: number): void {
  const link = db
    .prepare(
      `SELECT 1 FROM voucher_source_links WHERE source_type = 'electronic_voucher' AND source_record_id = ?`,
    )
    .get(recordId)
  if (link) {
    throw refusal('CONFLICT', '该电子凭证已关联记账凭证，不允许重复处理或入账')
  }
}

/** Whether the archived file is still the one that was taken in, and a whole PDF. Not whether it is genuine. */
export function inspectElectronicVoucherFile(
  source: ElectronicVoucherSource,
): ElectronicVoucherFileInspection {
  const content = readArchivedFile(source.stored_path)
  if (!content) return failed('存档文件不存在或无法读取，请检查原始文件')
  if (createHash('sha256').update(content).digest('hex') !== source.sha256) {
    return failed('存档文件校验和不一致，已阻止处理')
  }
  if (extname(source.original_name).toLowerCase() !== '.pdf') {
    return { status: 'pending', message: '当前格式尚无离线核验处理能力，保留待核验', supported: false }
  }
  const isWhole =
    content.subarray(0, 5).equals(Buffer.from('%PDF-')) && content.subarray(-1024).includes('%%EOF')
  if (!isWhole) return failed('PDF 基础格式不完整，已阻止处理')
  return {
    status: 'pending',
    message: '文件完整性检查通过；尚未验签验真，请提供人工核验依据',
    supported: true,
  }
}

/** Refuses a source that no person has confirmed, or whose data, when they are needed, nobody has reviewed. */
export function requireVerifiedElectronicVoucher(
  context: CommandContext,
  source: ElectronicVoucherSource,
  parsedRequired = false,
): void {
  requireUnlinkedElectronicVoucher(context, source.id)
  const hasStatus = source.status === 'parsed' || (!parsedRequired && source.status === 'verified')
  if (!hasStatus || !isManuallyVerified(context, source.id)) {
    throw invalid(parsedRequired ? '请先完成有依据的核验和结构化复核' : '请先完成有依据的人工核验')
  }
  const { supported, message } = inspectElectronicVoucherFile(source)
  if (!supported) throw invalid(message)
}

/** Notes which voucher a source supports. */
export function linkElectronicVoucher(
  context: CommandContext,
  { ledgerId, recordId, voucherId }: { ledgerId: number; recordId: number; voucherId: number },
  logDetails: object = {},
): void {
  const { db } = context
  db.prepare(
    `INSERT INTO voucher_source_links (voucher_id, source_type, source_record_id)
     VALUES (?, 'electronic_voucher', ?)`,
  ).run(voucherId, recordId)
  db.prepare(
    `UPDATE electronic_voucher_records
     SET status = 'converted', last_error = NULL, updated_at = datetime('now') WHERE id = ?`,
  ).run(recordId)
  appendSourceLog(context, 'link', ledgerId, recordId, { voucherId, ...logDetails })
}

/**
 * Leaves the failure of a step on the electronic voucher that it was about. Runs after the step has been rolled
 * back; when the failure cannot be noted, the step's own result still counts.
 */
export async function trackElectronicVoucherResult<Data>(
  context: CommandContext,
  recordId: unknown,
  step: string,
  pending: Promise<CommandResult<Data>>,
): Promise<CommandResult<Data>> {
  const result = await pending
  if (result.status === 'success' || !Number.isSafeInteger(recordId) || recordId === 0) return result
  await withAuditedCommandResult(context, () => {
    const { id, ledger_id: ledgerId } = loadElectronicVoucher(context, recordId as number)
    const error = describeFailure(result.error)
    context.db.prepare('UPDATE electronic_voucher_records SET last_error = ? WHERE id = ?').run(error, id)
    appendSourceLog(context, `${step}_failed`, ledgerId, id, { state: 'failed', error })
  })
  return result
}

/** What broke inside the application stays out of the books. */
function describeFailure({ code, message }: CommandFailure): string {
  return code === 'INTERNAL_ERROR'
    ? '电子凭证处理失败，请检查存档和操作日志后重试'
    : message || '电子凭证处理失败'
}

/** The latest verification alone counts: it may take an earlier one back. */
function isManuallyVerified({ db }: CommandContext, recordId: number): boolean {
  const latest = db
    .prepare(
      `SELECT verification_status AS status, verification_method AS method, verification_message AS basis
       FROM electronic_voucher_verifications WHERE record_id = ? ORDER BY id DESC LIMIT 1`,
    )
    .get(recordId) as { status: string; method: string | null; basis: string | null } | undefined
  return (
    latest?.status === 'verified' &&
    latest.method === MANUAL_VERIFICATION_METHOD &&
    Boolean(latest.basis?.trim())
  )
}

function readArchivedFile(path: string): Buffer | undefined {
  try {
    return statSync(path).isFile() ? readFileSync(path) : undefined
  } catch {
    return undefined
  }
}

function failed(message: string): ElectronicVoucherFileInspection {
  return { status: 'failed', message, supported: false }
}
