import type { DatabaseSync } from 'node:sqlite'
import type {
  ElectronicVoucherExtract,
  ElectronicVoucherListRow,
  ElectronicVoucherSource,
  ElectronicVoucherStatus,
  VerificationStatus,
} from '../../../shared/contracts/requests/electronicVoucher.ts'
import { refusal } from '../../runtime/commandError.ts'
import { buildElectronicVoucherFingerprint } from './documentIdentity.ts'

export interface Verification {
  status: VerificationStatus
  method: string
  /** What the check has found, or the basis or reason that a person gave. */
  message: string
}

const STATUS_AFTER: Record<VerificationStatus, ElectronicVoucherStatus> = {
  pending: 'imported',
  verified: 'verified',
  failed: 'rejected',
}

/** Newest first. No file is looked at. */
export function listElectronicVouchers(db: DatabaseSync, ledgerId: number): ElectronicVoucherListRow[] {
  return db
    .prepare(
      `SELECT record.*, original_name, stored_path, sha256, file_size,
         (SELECT voucher_id FROM voucher_source_links
          WHERE source_type = 'electronic_voucher' AND source_record_id = record.id) AS linked_voucher_id,
         (SELECT verification_status FROM electronic_voucher_verifications
          WHERE record_id = record.id ORDER BY id DESC LIMIT 1) AS latest_verification_status
       FROM electronic_voucher_records AS record JOIN electronic_voucher_files AS file ON file.id = file_id
       WHERE record.ledger_id = ? ORDER BY record.id DESC`,
    )
    .all(ledgerId) as unknown as ElectronicVoucherListRow[]
}

export function findRecordIdByFingerprint(
  db: DatabaseSync,
  ledgerId: number,
  fingerprint: string,
): number | undefined {
  const query = db.prepare(
    'SELECT id FROM electronic_voucher_records WHERE ledger_id = ? AND fingerprint = ?',
  )
  return query.get(ledgerId, fingerprint)?.id as number | undefined
}

/** Adds to the history of verifications, and leaves the record's status as it is. */
export function appendVerification(
  db: DatabaseSync,
  recordId: number,
  { status, method, message }: Verification,
): void {
  db.prepare(
    `INSERT INTO electronic_voucher_verifications
       (record_id, verification_status, verification_method, verification_message, verified_at)
     VALUES (:recordId, :status, :method, :message, iif(:status = 'verified', datetime('now'), NULL))`,
  ).run({ recordId, status, method, message })
}

/** The record follows its latest verification. An extract stays, but has to be reviewed again. */
export function writeVerification(db: DatabaseSync, recordId: number, verification: Verification): void {
  const { status, message } = verification
  appendVerification(db, recordId, verification)
  db.prepare(
    `UPDATE electronic_voucher_records SET status = ?, last_error = ?, updated_at = datetime('now') WHERE id = ?`,
  ).run(STATUS_AFTER[status], status === 'verified' ? null : message, recordId)
}

/** Refuses data that show the document to be one which the ledger holds already. */
export function writeExtract(
  db: DatabaseSync,
  source: ElectronicVoucherSource,
  extract: ElectronicVoucherExtract,
): void {
  const { id, ledger_id: ledgerId, voucher_type: type, sha256 } = source
  const { sourceNumber, sourceDate, amountCents, counterpartName } = extract
  if (isNumberTaken(db, source, sourceNumber)) {
    throw refusal('CONFLICT', '相同类型和来源号码已存在，已阻止重复或冲突入账')
  }
  const fingerprint = buildElectronicVoucherFingerprint({ ...extract, sha256, type })
  if ((findRecordIdByFingerprint(db, ledgerId, fingerprint) ?? id) !== id) {
    throw refusal('CONFLICT', '解析结果与已有电子凭证重复，已阻止更新')
  }
  db.prepare(
    `UPDATE electronic_voucher_records SET source_number = ?, source_date = ?, amount_cents = ?,
       counterpart_name = ?, fingerprint = ?, status = 'parsed', last_error = NULL, updated_at = datetime('now')
     WHERE id = ?`,
  ).run(sourceNumber, sourceDate, amountCents, counterpartName, fingerprint, id)
}

/** A number that came with an import is stored as it was given, on either side of the comparison. */
function isNumberTaken(db: DatabaseSync, source: ElectronicVoucherSource, sourceNumber: string): boolean {
  const other = db
    .prepare(
      `SELECT 1 FROM electronic_voucher_records
       WHERE ledger_id = ? AND voucher_type = ? AND trim(source_number) = ? AND id <> ?`,
    )
    .get(source.ledger_id, source.voucher_type, sourceNumber.trim(), source.id)
  return other !== undefined
}
