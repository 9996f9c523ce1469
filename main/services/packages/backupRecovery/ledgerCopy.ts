/*
 * Carries out the import on two databases over one connection. The ledger's row comes first, as
 * its new id is needed by the grant, the rows and the attachment folder. Users follow, then the
 * rows that refer to them, then the files, whose paths are updated in rows already copied. An
 * administrator's import also brings the package's grants and settings; anybody else gets a grant
 * for the new ledger alone.
 */
import { dirname, join, toNamespacedPath } from 'node:path'
import type { DatabaseSync } from 'node:sqlite'
import type { LedgerImportResult } from '../../../../shared/contracts/requests/backup.ts'
import { auditedTransaction } from '../../../database/auditedTransaction.ts'
import { resolveContainedPath } from '../../../files/containedPath.ts'
import { formatLocalDateTime } from '../../../runtime/localTime.ts'
import { LOCKED_PASSWORD_HASH } from '../../../security/password.ts'
import type { LedgerBackupAttachment } from '../backup/backupManifest.ts'
import { requireValidLedgerBackup } from '../backup/backupValidation.ts'
import { withPrivateDatabase } from '../backup/packageDatabase.ts'
import { copyMeasured, isSameMeasure } from '../packageFiles.ts'
import { replaceSettingsAndPreferences } from './importedSettings.ts'
import type { ImportAssetFolders, LedgerImportRequest } from './ledgerImportRequest.ts'
import { copyGrants, copyLedgerRows, mapUsersByName } from './ledgerRows.ts'

/**
 * Copies the ledger of a staged package into a private copy of the books, under new ids, and gathers its files.
 * In all statements of the copy `package` is the package's database and `main` the books.
 */
export function importLedgerIntoStaging(
  request: LedgerImportRequest,
  folders: ImportAssetFolders,
): LedgerImportResult {
  // The staged manifest bears the measure of the migrated database, so this checks the staged copy
  // and not the package it came from.
  const manifest = requireValidLedgerBackup(request)
  const packageDir = dirname(request.manifestPath)
  return withPrivateDatabase(request.targetPath, (db) => {
    db.exec('PRAGMA foreign_keys = ON')
    db.prepare('ATTACH ? AS package').run(toNamespacedPath(request.backupPath))
    return auditedTransaction(db, () => {
      const result = insertLedger(db)
      const ledgerId = result.importedLedgerId
      if (!request.operatorIsAdmin) grantLedger(db, { userId: request.operatorUserId, ledgerId })
      // The order matters: once the missing users exist, each username of the package can be found
      // in the books, and the rows copied next can be given the right user ids.
      createMissingUsers(db)
      mapUsersByName(db)
      copyLedgerRows(db, ledgerId)
      stageAttachments(db, manifest.attachments, { ledgerId, packageDir, ...folders })
      if (request.operatorIsAdmin) {
        copyGrants(db, ledgerId)
        // Wallpaper preferences are stored relative to this folder, the parent of the attachment
        // root.
        const userDataPath = dirname(request.attachmentRootDir)
        replaceSettingsAndPreferences(db, manifest.settingsAssets ?? [], {
          packageDir,
          userDataPath,
          ...folders,
        })
      }
      // Still inside the transaction, so an error thrown by the log entry fails the whole import.
      request.appendImportLog?.(db, result)
      return result
    })
  })
}

/** The package's name where it is free, else that name with （导入）, （导入2）, … behind it. */
export function resolveImportedLedgerName(db: DatabaseSync, packageName: string): string {
  const base = packageName.trim() || '导入账套'
  const taken = db.prepare('SELECT 1 FROM main.ledgers WHERE name = ?')
  let name = base
  // A free name ends the loop, as get() then answers undefined. If A and A（导入） are both taken,
  // number 1 gives the latter, and number 2 gives A（导入2）, which is kept.
  for (let number = 1; taken.get(name); number += 1) name = `${base}（导入${number > 1 ? number : ''}）`
  return name
}

function insertLedger(db: DatabaseSync): LedgerImportResult {
  const ledger = db.prepare('SELECT CAST(name AS TEXT) AS name FROM package.ledgers').get()
  if (!ledger) throw new Error('账套备份包缺少账套数据')
  const importedLedgerName = resolveImportedLedgerName(db, ledger.name as string)
  const columns = 'standard_type, taxpayer_identification_number, start_period, current_period, created_at'
  // The id is left out so that the books assign a new one. The SELECT has no condition and relies
  // on the package holding exactly one ledger.
  const { lastInsertRowid } = db
    .prepare(`INSERT INTO main.ledgers (name, ${columns}) SELECT ?, ${columns} FROM package.ledgers`)
    .run(importedLedgerName)
  return { importedLedgerId: Number(lastInsertRowid), importedLedgerName }
}

function grantLedger(db: DatabaseSync, grant: { userId: number; ledgerId: number }): void {
  db.prepare(
    'INSERT INTO main.user_ledger_permissions (user_id, ledger_id, created_at) VALUES (:userId, :ledgerId, :now)',
  ).run({ ...grant, now: formatLocalDateTime() })
}

/** They keep their names on the vouchers, but can do nothing until an administrator gives them a password. */
function createMissingUsers(db: DatabaseSync): void {
  // A username that the books already have is passed over, so its password and rights here stay as
  // they are. New users get neither rights nor the administrator's mark, whatever the package
  // says.
  db.prepare(
    `INSERT INTO main.users (username, real_name, password_hash, permissions, is_admin, created_at)
     SELECT username, real_name, ?, '{}', 0, created_at FROM package.users
     WHERE username NOT IN (SELECT username FROM main.users) ORDER BY id`,
  ).run(LOCKED_PASSWORD_HASH)
}

/** The validation has matched each attachment with exactly one row. */
function stageAttachments(
  db: DatabaseSync,
  attachments: LedgerBackupAttachment[],
  {
    ledgerId,
    packageDir,
    stagedAssets,
    finalAssets,
  }: ImportAssetFolders & { ledgerId: number; packageDir: string },
): void {
  const folder = `ledger-${ledgerId}`
  // Finds the rows by ledger and checksum, so copyLedgerRows must have run before.
  const update = db.prepare(
    'UPDATE main.electronic_voucher_files SET stored_path = ? WHERE ledger_id = ? AND sha256 = ?',
  )
  for (const attachment of attachments) {
    const copy = copyMeasured(
      resolveContainedPath(packageDir, attachment.relativePath),
      resolveContainedPath(stagedAssets, `${folder}/${attachment.storedName}`),
    )
    if (!isSameMeasure(copy, attachment)) throw new Error('staging 附件完整性校验失败')
    // The file lies in staging, but the row already names its place after the switch: a.pdf of
    // ledger 12 is copied to ledger-12/a.pdf under stagedAssets and recorded as ledger-12/a.pdf
    // under finalAssets.
    update.run(join(finalAssets, folder, attachment.storedName), ledgerId, attachment.checksum)
  }
}
