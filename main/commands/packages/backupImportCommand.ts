/*
 * Imports a ledger backup package into the running books as a new ledger, by way of a replacement
 * of the whole database file. The package is named by a backup record or by a folder path, and
 * both ways end in the same pair of payload and manifest paths. The command checks rights, fixes
 * the manifest by its digest and hands runDatabaseReplacement a describe function and a callback.
 * These two share packedLedgerId, so describe has to run before the callback reads it. The step
 * that renews the session is only collected during the import and runs once the replacement has
 * returned.
 */
import { resolve } from 'node:path'
import type { DatabaseSync } from 'node:sqlite'
import type { BackupImportResult, BackupPackageRow } from '../../../shared/contracts/requests/backup.ts'
import { fieldsOf } from '../../../shared/isRecord.ts'
import { closeDatabase } from '../../database/connection.ts'
import { isReadable } from '../../files/fileIdentity.ts'
import { treeDigest } from '../../files/fileTree.ts'
import { invalid } from '../../runtime/commandError.ts'
import { getElectronicVoucherRootDir } from '../../services/electronicVouchers/electronicVoucher.ts'
import { requireOperationId } from '../../services/operations/fileOperationRecord.ts'
import { resolveBackupArtifactPaths } from '../../services/packages/backup/backupLocation.ts'
import type { BackupArtifactPaths } from '../../services/packages/backup/backupManifest.ts'
import { findPackedLedgerId } from '../../services/packages/backupCatalog.ts'
import {
  digestManifest,
  importLedgerBackupArtifact,
} from '../../services/packages/backupRecovery/ledgerImport.ts'
import { findJsonIn, measureFile } from '../../services/packages/packageFiles.ts'
import { BACKUP_IMPORT_LAST_DIR_KEY } from '../../services/packages/packageFolders.ts'
import { rememberFolderOf } from '../../services/settings/pathPreference.ts'
import { requireCommandActor } from '../framework/authz.ts'
import { type Replacement, runDatabaseReplacement } from '../framework/fileOperationReplacement.ts'
import { appendActorOperationLog } from '../framework/operationLog.ts'
import { renewSession } from '../framework/ownGrants.ts'
import { withCommandResult } from '../framework/result.ts'
import type { Command, CommandContext } from '../framework/types.ts'
import { BACKUPS } from './backupCommands.ts'
import { readOptionalId, readPackagePath } from './packagePayloads.ts'
import { loadPackage, requirePackageRights } from './packageRecords.ts'

/** A package that the user found in a folder has no record. */
interface ImportSource extends BackupArtifactPaths {
  /**
   * Set only when the package was named by backupId; its absence makes the command look the ledger
   * up by checksum instead.
   */
  record?: BackupPackageRow
}

interface PlannedImport extends ImportSource {
  operationId: string
  /**
   * Digest of the manifest as first read. The import gets it as expectedManifestDigest, which ties
   * it to the manifest seen here.
   */
  manifestDigest: string
  /** The ledger of these books whose grant is needed; null for a package from elsewhere. */
  packedLedgerId: number | null
}

/** A user who is no administrator is granted the new ledger. */
export const importBackupCommand: Command<BackupImportResult> = (context, payload) =>
  withCommandResult(context, () => {
    // Comes before the payload is read, with null because no ledger is known yet. The check for
    // the packed ledger follows in describe.
    requirePackageRights(context, null)
    const fields = fieldsOf(payload)
    const source =
      readOptionalId(fields.backupId) === undefined
        ? locateByPath(context.db, fields.packagePath)
        : locateByRecord(context, fields)
    // A missing or unparsable manifest throws here, before runDatabaseReplacement is entered, so
    // such a failure belongs to no file operation.
    const manifestDigest = digestManifest(readManifest(source.manifestPath))
    const operationId = requireOperationId(fields.operationId)
    // Filled by describe and read by the callback further down; it stays null for a package that
    // no record or checksum ties to a ledger.
    let packedLedgerId: number | null = null
    function describe() {
      // The payload is measured anew instead of taking the checksum of the record or manifest, so
      // both the lookup and definedBy rest on the bytes on disk.
      const { checksum } = measureFile(source.backupPath)
      const { id: userId } = requireCommandActor(context.actor)
      // Found in a folder, or copied to another one, a package opens no ledger that its record would not.
      packedLedgerId = source.record?.ledger_id ?? findPackedLedgerId(context.db, checksum, userId) ?? null
      // A recorded package of ledger 3 needs the rights for ledger 3. One found by path needs the
      // same rights if its checksum leads to that ledger, and otherwise the check gets null again.
      requirePackageRights(context, packedLedgerId)
      return {
        ledgerId: source.record?.ledger_id ?? null,
        definedBy: [resolve(context.db.location() ?? ''), manifestDigest, checksum],
      }
    }
    // Does nothing unless the callback below puts the real follow-up in its place.
    let goOn = () => {}
    const imported = runDatabaseReplacement<BackupImportResult>(
      context,
      { operationId, kind: 'backup_import', describe },
      (replacement) => {
        // The object is built when the callback runs, so it picks up the packedLedgerId that
        // describe has stored by then.
        goOn = importLedger(context, { ...source, operationId, manifestDigest, packedLedgerId }, replacement)
      },
    )
    // Reached only if the replacement did not throw, so a failed import leaves the session step
    // undone.
    goOn()
    return imported
  })

function locateByRecord(context: CommandContext, fields: Record<string, unknown>): ImportSource {
  const record = loadPackage(context, BACKUPS, fields, '备份记录不存在')
  // Only a package of type ledger_backup holds one ledger to import. A record with another type,
  // or with none, is refused here before its files are read.
  if (record.package_type !== 'ledger_backup') throw invalid('历史整库备份不支持导入为新账套')
  return { backupPath: record.backup_path, manifestPath: record.manifest_path ?? '', record }
}

function locateByPath(db: DatabaseSync, sentPath: unknown): ImportSource {
  const packagePath = readPackagePath(sentPath)
  if (!packagePath) throw invalid('请提供账套备份目录路径')
  // Goes to the books that are open now, before the package itself is looked at.
  rememberFolderOf(db, BACKUP_IMPORT_LAST_DIR_KEY, packagePath)
  return resolveBackupArtifactPaths(packagePath)
}

function readManifest(manifestPath: string): unknown {
  if (!isReadable(manifestPath)) throw new Error(`账套备份清单不存在：${manifestPath}`)
  const manifest = findJsonIn(manifestPath)
  // Only undefined counts as damaged. A manifest whose whole text is null is valid JSON and
  // passes; it fails later, when its ledger ID is checked.
  if (manifest === undefined) throw new Error('账套备份清单损坏')
  return manifest
}

/** Answers what is left to do once the new books are in place. */
function importLedger(
  context: CommandContext,
  { backupPath, manifestPath, record, operationId, manifestDigest, packedLedgerId }: PlannedImport,
  { targetPath, commitCandidate, planAssets }: Replacement,
): () => void {
  // Checked again inside the replacement, because the check in describe was made before the
  // callback started.
  requirePackageRights(context, packedLedgerId)
  const actor = requireCommandActor(context.actor)
  let goOn = () => {}
  // Closing the live database is handed over as closeBooks, so the import decides when the books
  // close.
  importLedgerBackupArtifact({
    backupPath,
    manifestPath,
    targetPath,
    attachmentRootDir: getElectronicVoucherRootDir(context),
    operatorUserId: actor.id,
    operatorIsAdmin: actor.isAdmin,
    operationId,
    expectedManifestDigest: manifestDigest,
    closeBooks: closeDatabase,
    // The db given here receives the log entry and the renewed session first, and commitCandidate
    // comes last, so that both are part of what is committed. The function from renewSession is
    // kept for after the replacement.
    appendImportLog(db, result) {
      appendActorOperationLog(
        { db, actor },
        {
          ledgerId: result.importedLedgerId,
          module: 'backup',
          action: 'import',
          targetType: 'ledger',
          targetId: result.importedLedgerId,
          details: {
            operationId,
            sourceBackupId: record?.id ?? null,
            sourceLedgerId: record?.ledger_id ?? null,
            packageType: 'ledger_backup',
          },
        },
      )
      goOn = renewSession(context, db)
      commitCandidate(db, { ...result, operationId })
    },
    // The plan names the final folder, but the digest is computed from the staged files, since
    // those are the ones at hand when the plan is made.
    preparedAssets: ({ stagedAssets, finalAssets }) =>
      planAssets({ assetPath: finalAssets, assetDigest: treeDigest(stagedAssets) }),
  })
  return goOn
}
