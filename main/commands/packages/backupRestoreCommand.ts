/*
 * Replaces the whole database with a snapshot file named by record or by folder. Both ways yield
 * one Snapshot, which is validated while the books are still open. Only then does
 * runDatabaseReplacement start, and its callback closes the database, restores the file and writes
 * the folder preference and log entry into the restored database before committing it. After that
 * the program is asked to relaunch, unless this is suppressed.
 */
import { resolve } from 'node:path'
import type { DatabaseSync } from 'node:sqlite'
import type { RestoredBackup } from '../../../shared/contracts/requests/backup.ts'
import { parsePositiveInteger } from '../../../shared/isPositiveInteger.ts'
import { fieldsOf } from '../../../shared/isRecord.ts'
import { closeDatabase } from '../../database/connection.ts'
import { appendCliE2eEvent, shouldSuppressCliE2eRelaunch } from '../../runtime/cliE2eEvents.ts'
import { invalid } from '../../runtime/commandError.ts'
import { requestEmbeddedCliRelaunch } from '../../runtime/embeddedCliState.ts'
import { requireOperationId } from '../../services/operations/fileOperationRecord.ts'
import { resolveBackupArtifactPaths } from '../../services/packages/backup/backupLocation.ts'
import { validateBackupArtifact } from '../../services/packages/backup/snapshotValidation.ts'
import { restoreBackupArtifact } from '../../services/packages/backupRecovery/legacyRestore.ts'
import { findJsonIn } from '../../services/packages/packageFiles.ts'
import { BACKUP_RESTORE_LAST_DIR_KEY } from '../../services/packages/packageFolders.ts'
import { rememberFolderOf } from '../../services/settings/pathPreference.ts'
import { requireCommandAdmin } from '../framework/authz.ts'
import { type Replacement, runDatabaseReplacement } from '../framework/fileOperationReplacement.ts'
import { appendActorOperationLog } from '../framework/operationLog.ts'
import { withCommandResult } from '../framework/result.ts'
import type { Command, CommandContext } from '../framework/types.ts'
import { BACKUPS } from './backupCommands.ts'
import { readOptionalId, readPackagePath } from './packagePayloads.ts'
import { loadPackage } from './packageRecords.ts'

/**
 * Shared by both ways of naming a package, so a ledger backup gets the same answer by ID and by
 * path.
 */
const USE_IMPORT_MESSAGE = '账套备份不支持整库恢复，请改用 backup import 导入为新账套'

/**
 * The common form of both sources; the code after the lookup no longer needs to know which one it
 * was.
 */
interface Snapshot {
  backupPath: string
  manifestPath: string | null
  /**
   * Comes from a record or straight from the JSON of a manifest, so its type is left open and the
   * validation has to cope with any value.
   */
  expectedChecksum: unknown
  ledgerId: number | null
  /** One of the two tells how the user named it. */
  backupId: number | null
  /**
   * Set only for a package named by path. It decides whether the folder is remembered in the
   * restored books.
   */
  packagePath: string | null
}

/** Puts a snapshot of an older release in the place of all books. Everybody has to sign in again. */
export const restoreBackupCommand: Command<RestoredBackup> = (context, payload) =>
  withCommandResult(context, () => {
    // Comes before the payload is read, so others learn nothing about records or paths.
    requireCommandAdmin(context.actor)
    const fields = fieldsOf(payload)
    const snapshot =
      readOptionalId(fields.backupId) === undefined
        ? locateByPath(context.db, fields.packagePath)
        : locateByRecord(context, fields)
    const { backupPath, manifestPath, expectedChecksum, ledgerId } = snapshot
    // Done before an operation is planned, so a checksum or manifest that does not match is
    // refused with the books open and untouched.
    const { valid, error } = validateBackupArtifact(backupPath, expectedChecksum, manifestPath)
    if (!valid) throw invalid(error || '备份文件校验失败', { backupPath, manifestPath })

    const operationId = requireOperationId(fields.operationId)
    // Ties the operation ID to this payload and this database file: the same ID with another
    // snapshot gives other values.
    const definedBy = [expectedChecksum, resolve(context.db.location() ?? '')]
    const result = runDatabaseReplacement<RestoredBackup>(
      context,
      { operationId, kind: 'backup_restore', ledgerId, definedBy },
      (replacement) => restoreSnapshot(context, { ...snapshot, operationId }, replacement),
    )
    // Reached only after the replacement has returned. A failed restore throws before this and
    // asks for no relaunch.
    appendCliE2eEvent('backup.restore.relaunch-requested', { backupPath, manifestPath })
    if (!shouldSuppressCliE2eRelaunch()) requestEmbeddedCliRelaunch()
    return result
  })

function locateByRecord(context: CommandContext, fields: Record<string, unknown>): Snapshot {
  const record = loadPackage(context, BACKUPS, fields, '备份记录不存在')
  // Only this type is refused. A record without a type passes and is treated as a snapshot of all
  // books.
  if (record.package_type === 'ledger_backup') {
    throw invalid(USE_IMPORT_MESSAGE, { backupId: record.id, packageType: record.package_type })
  }
  return {
    backupPath: record.backup_path,
    manifestPath: record.manifest_path,
    expectedChecksum: record.checksum,
    ledgerId: record.ledger_id,
    backupId: record.id,
    packagePath: null,
  }
}

function locateByPath(db: DatabaseSync, sentPath: unknown): Snapshot {
  const packagePath = readPackagePath(sentPath)
  if (!packagePath) throw invalid('请提供整库备份包目录路径')
  // This writes to the present books, which the restore is about to replace; restoreSnapshot
  // therefore stores the folder a second time.
  rememberFolderOf(db, BACKUP_RESTORE_LAST_DIR_KEY, packagePath)
  const paths = resolveBackupArtifactPaths(packagePath)
  const manifest = findJsonIn(paths.manifestPath)
  // Only text that yields no JSON ends here. A manifest without a packageType passes on to the
  // validation.
  if (manifest === undefined) throw new Error('备份清单文件损坏')
  const { packageType, checksum, ledgerId } = fieldsOf(manifest)
  if (packageType === 'ledger_backup') throw invalid(USE_IMPORT_MESSAGE, { packagePath, packageType })
  // A ledgerId that is no positive integer becomes null instead of failing, since it only labels
  // the operation and its log entry.
  return {
    ...paths,
    expectedChecksum: checksum,
    ledgerId: parsePositiveInteger(ledgerId) ?? null,
    backupId: null,
    packagePath,
  }
}

function restoreSnapshot(
  context: CommandContext,
  { expectedChecksum, operationId, ...named }: Snapshot & { operationId: string },
  { targetPath, commitCandidate }: Replacement,
): void {
  // The actor is checked again here and then signs the log entry in the restored database.
  const actor = requireCommandAdmin(context.actor)
  const { backupPath, manifestPath, ledgerId, packagePath } = named
  // The rest object leaves out the checksum and operation ID, so the event tells only how the
  // snapshot was named and where it lies.
  appendCliE2eEvent('backup.restore.requested', named)
  // The open connection belongs to the file that is about to be replaced, so it has to be closed
  // before the restore begins.
  closeDatabase()
  restoreBackupArtifact({
    backupPath,
    manifestPath,
    expectedChecksum,
    targetPath,
    // Everything that must survive in the new books is written to this db before commitCandidate,
    // as entries in the old database go away with it.
    commitCandidate(db) {
      // A restore by record has no packagePath and leaves the preference as the snapshot had it.
      if (packagePath) rememberFolderOf(db, BACKUP_RESTORE_LAST_DIR_KEY, packagePath)
      appendActorOperationLog(
        { db, actor },
        {
          ledgerId,
          module: 'backup',
          action: 'restore',
          targetType: 'file_operation',
          targetId: operationId,
          details: { operationId, backupMode: 'system_db_snapshot' },
        },
      )
      commitCandidate(db, { restartRequired: true, backupPath, operationId } satisfies RestoredBackup)
    },
  })
}
