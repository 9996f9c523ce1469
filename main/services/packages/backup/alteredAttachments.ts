import type { DatabaseSync } from 'node:sqlite'
import { sqliteErrorCode } from '../../../runtime/sqliteErrors.ts'
import {
  appendVerification,
  type Verification,
  writeVerification,
} from '../../electronicVouchers/electronicVoucherRecords.ts'

export interface PackedFile {
  id: number
  /** In the store of the books. */
  storedPath: string
  receivedSha256: string
  packedSha256: string
}

/**
 * A package is valid only with the digests of the files that it holds. With its new digest an altered document
 * would pass for the one that was verified, so it is marked as failed. Writes into the package's database alone.
 */
export function markAlteredAttachments(db: DatabaseSync, files: PackedFile[]): void {
  const altered = files.filter((file) => file.packedSha256 !== file.receivedSha256)
  const setDigest = db.prepare('UPDATE electronic_voucher_files SET sha256 = ? WHERE id = ?')
  // A digest stands only once in a ledger, and two files may have changed places.
  for (const { id } of altered) setDigest.run(`altered-${id}`, id)
  for (const file of altered) {
    try {
      setDigest.run(file.packedSha256, file.id)
    } catch (error) {
      if (sqliteErrorCode(error) !== 'SQLITE_CONSTRAINT_UNIQUE') throw error
      // The error keeps its code, which the journal records.
      throw Object.assign(error as Error, { message: describeEqualFiles(files, file.packedSha256) })
    }
    writeFailedVerification(db, file)
  }
}

function describeEqualFiles(files: PackedFile[], sha256: string): string {
  const paths = files.filter((file) => file.packedSha256 === sha256).map((file) => file.storedPath)
  return `电子凭证附件在接收后被改动，以下文件的内容已完全相同：${paths.join('、')}`
}

/** A booked document keeps its status. The link alone tells: a purged voucher leaves the status behind. */
function writeFailedVerification(db: DatabaseSync, { id: fileId, receivedSha256 }: PackedFile): void {
  const message = `备份时存档文件与接收时不一致，接收时的校验和：${receivedSha256}`
  const verification: Verification = { status: 'failed', method: 'local-integrity-only', message }
  const records = db
    .prepare(
      `SELECT id, EXISTS (SELECT 1 FROM voucher_source_links
         WHERE source_type = 'electronic_voucher' AND source_record_id = record.id) AS isBooked
       FROM electronic_voucher_records AS record WHERE file_id = ?`,
    )
    .all(fileId) as { id: number; isBooked: number }[]
  for (const { id, isBooked } of records) {
    if (isBooked) {
      appendVerification(db, id, verification)
      db.prepare('UPDATE electronic_voucher_records SET last_error = ? WHERE id = ?').run(message, id)
    } else {
      writeVerification(db, id, verification)
    }
  }
}
