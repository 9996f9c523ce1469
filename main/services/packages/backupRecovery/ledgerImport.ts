import { createHash } from 'node:crypto'
import { chmodSync, mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { LedgerImportResult } from '../../../../shared/contracts/requests/backup.ts'
import { assertSynchronousOperation } from '../../../database/auditedTransaction.ts'
import { withDatabaseSnapshot } from '../../../database/databaseSnapshot.ts'
import { runDatabaseMigrations } from '../../../database/migrations/migrations.ts'
import { resolveContainedPath } from '../../../files/containedPath.ts'
import { switchDatabaseFile } from '../../../files/databaseSwitch/databaseFileSwitch.ts'
import { assetLocation } from '../../../files/databaseSwitch/databaseSwitchRecovery.ts'
import { withDatabaseImportStaging } from '../../../files/databaseSwitch/importStaging.ts'
import { requireOperationId } from '../../operations/fileOperationRecord.ts'
import type { BackupArtifactPaths, LedgerBackupManifest } from '../backup/backupManifest.ts'
import { packageDirOf, requireValidLedgerBackup } from '../backup/backupValidation.ts'
import { withPrivateDatabase } from '../backup/packageDatabase.ts'
import { copyMeasured, isSameMeasure, MANIFEST_NAME, measureFile } from '../packageFiles.ts'
import { importLedgerIntoStaging } from './ledgerCopy.ts'
import type { ImportAssetFolders, LedgerImportRequest } from './ledgerImportRequest.ts'

/**
 * Adds a package's ledger to the books as a new one. Neither is written in place: the ledger goes from a copy of the
 * package into a copy of the books, which takes their place together with the package's files, or not at all.
 */
export function importLedgerBackupArtifact(request: LedgerImportRequest): LedgerImportResult {
  const { targetPath, expectedManifestDigest } = request
  const manifest = requireValidLedgerBackup(request)
  if (expectedManifestDigest && digestManifest(manifest) !== expectedManifestDigest) {
    throw new Error('操作规划后源备份清单发生变化，禁止导入')
  }
  const generation = requireOperationId(request.operationId)
  const finalAssets = assetLocation(targetPath, generation)

  return withDatabaseImportStaging(targetPath, (staging) => {
    const staged = stagePackage(manifest, { packageDir: packageDirOf(request.manifestPath), staging })
    const folders = { stagedAssets: join(staging, 'assets'), finalAssets }
    mkdirSync(folders.stagedAssets)
    // Not later: reading the file of the books as a plain file drops the locks that this process has on it.
    request.closeBooks?.()
    return withDatabaseSnapshot(targetPath, (copyPath) => {
      const result = importLedgerIntoStaging({ ...request, ...staged, targetPath: copyPath }, folders)
      announceAssets(request, folders)
      switchDatabaseFile(copyPath, targetPath, { preparedPath: folders.stagedAssets, generation })
      return result
    })
  })
}

/** Blanks and line breaks in the file make no difference, values and their order do. */
export function digestManifest(manifest: unknown): string {
  return createHash('sha256').update(JSON.stringify(manifest)).digest('hex')
}

/** A copy of the package that nobody else can change, in the current schema. */
function stagePackage(
  manifest: LedgerBackupManifest,
  { packageDir, staging }: { packageDir: string; staging: string },
): BackupArtifactPaths {
  const stagedDir = join(staging, 'package')
  const database = { ...manifest, relativePath: manifest.databaseFile }
  for (const file of [database, ...manifest.attachments, ...(manifest.settingsAssets ?? [])]) {
    const target = resolveContainedPath(stagedDir, file.relativePath)
    const copy = copyMeasured(resolveContainedPath(packageDir, file.relativePath), target)
    if (!isSameMeasure(copy, file)) throw new Error('创建导入副本时源包发生变化或复制不完整')
    // Careful users write-protect their backups, and a copy inherits that.
    chmodSync(target, 0o600)
  }
  const backupPath = join(stagedDir, manifest.databaseFile)
  withPrivateDatabase(backupPath, (db) =>
    runDatabaseMigrations(db, { backupDirectory: join(staging, 'migration-backups') }),
  )
  const manifestPath = join(stagedDir, MANIFEST_NAME)
  writeFileSync(manifestPath, JSON.stringify({ ...manifest, ...measureFile(backupPath) }), { flag: 'wx' })
  return { backupPath, manifestPath }
}

function announceAssets({ preparedAssets }: LedgerImportRequest, folders: ImportAssetFolders): void {
  if (!preparedAssets) return
  assertSynchronousOperation(preparedAssets)
  const returned: unknown = preparedAssets(folders)
  if (returned !== undefined) throw new Error('导入附件准备必须同步完成')
}
