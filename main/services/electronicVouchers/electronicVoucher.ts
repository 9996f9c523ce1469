/*
 * Archives a received document and records it: a copy in the store, then a file row, a voucher
 * record and a first verification. The metadata are taken from the source beforehand;
 * `copySourceFile` checks the copy against them, and only then can
 * `persistImportedElectronicVoucher` run, as it reads the size from the copy. Nothing here deletes
 * a copy, so after a failure it is the caller's to deal with.
 */
import { constants, copyFileSync, statSync } from 'node:fs'
import { basename, join } from 'node:path'
import type { DatabaseSync } from 'node:sqlite'
import type { ElectronicVoucherType } from '../../../shared/contracts/requests/electronicVoucher.ts'
import { nestedTransaction } from '../../database/nestedTransaction.ts'
import { requireStoredFilename } from '../../files/containedPath.ts'
import { computeFileSha256 } from '../../files/fileIntegrity.ts'
import { blameFile, explainError } from '../../runtime/explainError.ts'
import type { RuntimeContext } from '../../runtime/runtimeContext.ts'
import { sqliteErrorCode } from '../../runtime/sqliteErrors.ts'
import {
  buildElectronicVoucherFingerprint,
  type ImportedVoucherMetadata,
  type SourceData,
} from './documentIdentity.ts'
import { appendVerification, findRecordIdByFingerprint } from './electronicVoucherRecords.ts'

/**
 * Shared by the lookup and the unique constraint, so that a user reads the same message whichever
 * of them finds the duplicate.
 */
const DUPLICATE_MESSAGE = '检测到重复电子凭证，已阻止重复入账'

/**
 * Number, date and amount may each be null. The document is recorded all the same, and its
 * fingerprint then rests on the digest.
 */
export interface ElectronicVoucherImportInput extends SourceData {
  ledgerId: number
  sourcePath: string
  /** The ledger's folder in the store. */
  storageDir: string
  importedBy: number
}

export interface ImportedElectronicVoucher {
  fileId: number
  recordId: number
  storedName: string
  storedPath: string
  fingerprint: string
  voucherType: ElectronicVoucherType
}

/** Where new documents are archived. To read one, ask `locateArchivedFile`: it may lie elsewhere, or have moved. */
export function getElectronicVoucherRootDir({ runtime }: { runtime: RuntimeContext }): string {
  return join(runtime.userDataPath, 'electronic-vouchers')
}

/** Copies the document under its own name, and makes sure that the copy is the file which the metadata describe. */
export function copySourceFile(
  { sourcePath, folder }: { sourcePath: string; folder: string },
  { originalName, sha256 }: ImportedVoucherMetadata,
): void {
  // Checked before copying, so that a refused name never reaches the store.
  try {
    requireStoredFilename(originalName)
  } catch (cause) {
    throw new Error(`${explainError(cause)}，请将文件改名后重新接收`, { cause })
  }
  const copyPath = join(folder, originalName)
  try {
    // `COPYFILE_EXCL` makes the copy fail when the name is taken, so a document archived earlier
    // is not overwritten.
    copyFileSync(sourcePath, copyPath, constants.COPYFILE_EXCL)
  } catch (error) {
    // The system names the source, even when it is the store's disk that is full.
    throw (error as NodeJS.ErrnoException).code === 'ENOSPC' ? blameFile(error, copyPath, sourcePath) : error
  }
  // The digest is taken from the copy, not from the source again. This covers a source that
  // changed after its metadata were read as well as a copy that went wrong.
  if (computeFileSha256(copyPath) !== sha256) throw new Error('电子凭证源文件在导入期间发生变化')
}

/**
 * Looks within one ledger only. It writes nothing, so it can also be asked before a copy is made.
 */
export function assertNoDuplicateElectronicVoucher(
  db: DatabaseSync,
  ledgerId: number,
  fingerprint: string,
): void {
  if (findRecordIdByFingerprint(db, ledgerId, fingerprint) !== undefined) throw new Error(DUPLICATE_MESSAGE)
}

/** Writes the rows of a document whose copy already lies at `storedPath`. */
export function persistImportedElectronicVoucher(
  db: DatabaseSync,
  input: ElectronicVoucherImportInput,
  storedPath: string,
  metadata: ImportedVoucherMetadata,
): ImportedElectronicVoucher {
  const { ledgerId, sourceNumber, sourceDate, amountCents } = input
  const { sha256, voucherType } = metadata
  // The kind is part of the fingerprint: number 04400 of 2024-03-05 over 12345 cents gives
  // `digital_invoice:04400:2024-03-05:12345`, but begins with `bank_receipt` when the file's name
  // speaks of a receipt.
  const fingerprint = buildElectronicVoucherFingerprint({ ...input, sha256, type: voucherType })
  // One transaction for all three rows: if the record or its verification fails, the file row goes
  // too, and the document can be received again without meeting its own remains.
  return nestedTransaction(db, () => {
    assertNoDuplicateElectronicVoucher(db, ledgerId, fingerprint)
    const fileId = insertFile(db, input, storedPath, metadata)
    const { lastInsertRowid } = db
      .prepare(
        `INSERT INTO electronic_voucher_records
           (ledger_id, file_id, voucher_type, source_number, source_date, amount_cents, fingerprint, status)
         VALUES (?, ?, ?, ?, ?, ?, ?, 'imported')`,
      )
      .run(ledgerId, fileId, voucherType, sourceNumber, sourceDate, amountCents, fingerprint)
    const recordId = Number(lastInsertRowid)
    appendVerification(db, recordId, { status: 'pending', method: 'initial-import', message: '待验签/验真' })
    return { fileId, recordId, storedName: basename(storedPath), storedPath, fingerprint, voucherType }
  })
}

function insertFile(
  db: DatabaseSync,
  { ledgerId, importedBy }: ElectronicVoucherImportInput,
  storedPath: string,
  { originalName, fileExt, sha256 }: ImportedVoucherMetadata,
): number {
  // Fails before anything is inserted when no copy lies at `storedPath`.
  const { size } = statSync(storedPath)
  try {
    const { lastInsertRowid } = db
      .prepare(
        `INSERT INTO electronic_voucher_files
           (ledger_id, original_name, stored_name, stored_path, file_ext, sha256, file_size, imported_by)
         VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
      )
      .run(ledgerId, originalName, basename(storedPath), storedPath, fileExt, sha256, size, importedBy)
    return Number(lastInsertRowid)
  } catch (error) {
    // The same bytes under another fingerprint. The error keeps its code, which the journal records.
    if (sqliteErrorCode(error) === 'SQLITE_CONSTRAINT_UNIQUE') (error as Error).message = DUPLICATE_MESSAGE
    throw error
  }
}
