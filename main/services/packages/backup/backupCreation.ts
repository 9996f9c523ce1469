/*
 * Builds a backup package of one ledger: a folder with a database, copies of the files that it
 * refers to, and a manifest. The database is filled and checked under a temporary name, then moved
 * into the folder, measured and described. The order matters, because the manifest states the
 * checksum of the finished database and the copying of attachments still changes rows in it.
 */
import { randomBytes } from 'node:crypto'
import { mkdirSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { auditedTransaction } from '../../../database/auditedTransaction.ts'
import { checkDatabaseIntegrity } from '../../../database/databaseIntegrity.ts'
import { deriveUserDataPathFromDatabasePath } from '../../../database/userDataPath.ts'
import { buildTimestampToken, buildUniqueDirectoryPath } from '../../../files/fileIntegrity.ts'
import { renameEntry } from '../../../files/renameEntry.ts'
import { formatLocalDateTime } from '../../../runtime/localTime.ts'
import { type FileMeasure, MANIFEST_NAME, measureFile, toNameLabel } from '../packageFiles.ts'
import {
  type BackupArtifactPaths,
  LEDGER_BACKUP_VERSION,
  type LedgerBackupAttachment,
  type LedgerBackupManifest,
  type LedgerBackupSettingsAsset,
} from './backupManifest.ts'
import { copyLedgerAttachments, copyLedgerSettingsAssets } from './packageAssets.ts'
import { assertHoldsLedger, withPrivateDatabase, writeLedgerDatabase } from './packageDatabase.ts'
import { checkSourceLinks } from './packageSchema.ts'

export interface LedgerBackupInput {
  /** The file of the books. Others may go on saving. */
  sourcePath: string
  /** The folder in which the package's folder is made. */
  backupDir: string
  ledgerId: number
  ledgerName: string | null
  now?: Date
}

/**
 * Besides the paths and the measure of the database it repeats the lists of the manifest, so a
 * caller need not read that back.
 */
export interface LedgerBackupArtifact extends BackupArtifactPaths, FileMeasure {
  packageDir: string
  createdAt: string
  attachments: LedgerBackupAttachment[]
  settingsAssets: LedgerBackupSettingsAsset[]
}

/** Writes a ledger into a folder that needs nothing else. What a failure leaves is for the caller to remove. */
export function createLedgerBackupArtifact({
  sourcePath,
  backupDir,
  ledgerId,
  ledgerName,
  now = new Date(),
}: LedgerBackupInput): LedgerBackupArtifact {
  // The database file takes its name from the folder as it was actually made unique, not from the
  // name asked for.
  const packageDir = buildUniqueDirectoryPath(backupDir, buildBackupPackageName(ledgerName, now))
  const databaseFile = `${basename(packageDir)}.db`
  const backupPath = join(packageDir, databaseFile)
  // Wallpaper paths are relative to the user data folder, which is worked out from where the books
  // lie.
  const userDataPath = deriveUserDataPathFromDatabasePath(sourcePath)
  mkdirSync(packageDir, { recursive: true })

  // SQLite opens no path of more than 512 bytes, and the final one has the ledger's name in it twice.
  const unfinishedPath = join(backupDir, `${randomBytes(4).toString('hex')}.tmp`)
  // `voucherCount` is split off here because `files` is spread into the manifest and the result,
  // and neither has that field.
  const { voucherCount, ...files } = withPrivateDatabase(unfinishedPath, (db) => {
    const voucherCount = writeLedgerDatabase(db, sourcePath, ledgerId)
    // One transaction covers the new paths, sizes and digests of all attachments, so an error
    // midway leaves no half-changed rows.
    const attachments = auditedTransaction(db, () => copyLedgerAttachments(db, { packageDir, sourcePath }))
    const settingsAssets = copyLedgerSettingsAssets(db, { packageDir, userDataPath })
    checkDatabaseIntegrity(db)
    checkSourceLinks(db)
    return { voucherCount, attachments, settingsAssets }
  })
  // Looks at the file once more after the work on it has ended, and before it gets its final name.
  assertHoldsLedger(unfinishedPath, { ledgerId, voucherCount })
  renameEntry(unfinishedPath, backupPath)

  // Nothing may write to the database after this: validation compares its checksum and size with
  // the manifest.
  const measure = measureFile(backupPath)
  const createdAt = formatLocalDateTime(now)
  const manifest: LedgerBackupManifest = {
    schemaVersion: LEDGER_BACKUP_VERSION,
    packageType: 'ledger_backup',
    ledgerId,
    ledgerName: ledgerName?.trim() || null,
    period: null,
    fiscalYear: null,
    createdAt,
    databaseFile,
    ...measure,
    ...files,
  }
  const manifestPath = join(packageDir, MANIFEST_NAME)
  // Written last. The search for packages goes by the manifest, so a folder left by an earlier
  // failure is not found as a package.
  writeFileSync(manifestPath, JSON.stringify(manifest, null, 2))
  return { packageDir, backupPath, manifestPath, ...measure, createdAt, ...files }
}

export function buildBackupPackageName(ledgerName: string | null, now: Date): string {
  return `${toNameLabel(ledgerName?.trim() ?? '', '未命名账套')}_备份_${buildTimestampToken(now)}`
}
