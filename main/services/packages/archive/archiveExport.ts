/*
 * Writes one ledger year as a package folder: JSON files of its rows, copies of the original
 * vouchers, and a manifest whose digest becomes the package's checksum. Rows and originals are
 * read within one read transaction, so the counts it returns belong to the same state of the
 * books. The manifest carries those counts and is therefore written last. An error goes straight
 * to the caller, and nothing here removes what was already written.
 */
import { copyFileSync, mkdirSync } from 'node:fs'
import { join } from 'node:path'
import type { DatabaseSync } from 'node:sqlite'
import { readTransaction } from '../../../database/readTransaction.ts'
import { isRegularFile } from '../../../files/fileIdentity.ts'
import { computeFileSha256, sanitizePathSegment } from '../../../files/fileIntegrity.ts'
import { locateArchivedFile } from '../../electronicVouchers/archivedFile.ts'
import { toNameLabel } from '../packageFiles.ts'
import {
  ARCHIVE_FILE_NAMES,
  buildArchiveManifest,
  DATA_FILE_NAMES,
  nameOfOriginal,
  ORIGINALS_FOLDER,
  writeArchiveManifest,
} from './archiveManifest.ts'
import { type ArchiveRowSet, iterateArchiveRows, type LedgerYear } from './archiveRows.ts'
import { writeJsonArrayFile } from './jsonArrayFile.ts'

export interface ArchiveRequest extends LedgerYear {
  ledgerName: string
  exportedAt: string
  /** The folder that the user chose, for the manifest. */
  directoryPath: string
}

export interface WrittenArchive {
  /** The name of the package's folder. */
  name: string
  /** The digest of the package's manifest. */
  checksum: string
  /**
   * Rows of all four sets, not files. With 3 vouchers, 8 entries, 2 electronic vouchers and 5 logs
   * it is 3 + 15 = 18, even if only one of the 2 originals could be copied and
   * copiedOriginalVoucherCount is 1.
   */
  itemCount: number
  copiedOriginalVoucherCount: number
}

/** Writes a ledger's year, as it stood at one moment, into a new folder of the parent. */
export function writeArchivePackage(
  db: DatabaseSync,
  request: ArchiveRequest,
  parent: string,
): WrittenArchive {
  const name = buildArchivePackageDirectoryName(request.ledgerName, request.fiscalYear)
  const packageDir = join(parent, name)
  // With recursive, one call makes the package folder and the originals folder inside it, and
  // existing ones raise no error.
  mkdirSync(join(packageDir, ORIGINALS_FOLDER), { recursive: true })

  const write = (rowSet: ArchiveRowSet) =>
    writeJsonArrayFile(join(packageDir, DATA_FILE_NAMES[rowSet]), iterateArchiveRows(db, rowSet, request))
  const { voucherCount, otherRowCount, originalVoucherFileCount } = readTransaction(db, () => ({
    voucherCount: write('vouchers'),
    otherRowCount: write('entries') + write('electronicVouchers') + write('logs'),
    originalVoucherFileCount: copyOriginals(db, request, join(packageDir, ORIGINALS_FOLDER)),
  }))

  const metadata = {
    exportMode: 'export-first',
    selectedDirectory: request.directoryPath,
    generatedFiles: ARCHIVE_FILE_NAMES,
    reportStatus: 'pending',
  }
  const manifest = buildArchiveManifest({
    ...request,
    originalVoucherFileCount,
    voucherCount,
    reportCount: 0,
    metadata,
  })
  return {
    name,
    checksum: computeFileSha256(writeArchiveManifest(packageDir, manifest)),
    itemCount: voucherCount + otherRowCount,
    copiedOriginalVoucherCount: originalVoucherFileCount,
  }
}

export function buildArchivePackageDirectoryName(ledgerName: string, fiscalYear: string): string {
  return `${toNameLabel(ledgerName, '未命名账套')}_${sanitizePathSegment(fiscalYear, '未设置期间')}_档案包`
}

/** An original that is gone does not hold the year up: its record is in the archive all the same. */
function copyOriginals(db: DatabaseSync, year: LedgerYear, folder: string): number {
  let count = 0
  for (const record of iterateArchiveRows(db, 'electronicVouchers', year)) {
    const path = locateArchivedFile(db.location(), record.stored_path as string)
    if (!isRegularFile(path)) continue
    // Names must differ between records: copyFileSync replaces an existing target by default, and
    // the count would still rise.
    copyFileSync(path, join(folder, nameOfOriginal(record)))
    count += 1
  }
  return count
}
