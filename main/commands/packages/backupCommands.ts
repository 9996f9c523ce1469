/*
 * Creates, lists, validates and deletes backup packages through commands that share one
 * descriptor, BACKUPS. Creation runs as a file operation: the request is described, the package is
 * written into a staging folder, and the commit step then records it under its final paths. The
 * other three commands hand BACKUPS to the shared package helpers and add just what is particular
 * to backups, such as which validator fits a row or which paths a deletion covers.
 */
import { dirname, join, relative, resolve } from 'node:path'
import type { PackageDeletion, PackageVerdict } from '../../../shared/contracts/packages.ts'
import type { BackupPackageRow, CreatedBackup } from '../../../shared/contracts/requests/backup.ts'
import type { LedgerRow } from '../../../shared/contracts/requests/ledger.ts'
import { fieldsOf } from '../../../shared/isRecord.ts'
import {
  fileOperationArtifactRecovery,
  prepareFileOperationArtifact,
} from '../../services/operations/fileOperationArtifact.ts'
import { requireOperationId } from '../../services/operations/fileOperationRecord.ts'
import {
  createLedgerBackupArtifact,
  type LedgerBackupArtifact,
} from '../../services/packages/backup/backupCreation.ts'
import { LEDGER_BACKUP_VERSION } from '../../services/packages/backup/backupManifest.ts'
import { validateLedgerBackupArtifact } from '../../services/packages/backup/backupValidation.ts'
import { validateBackupArtifact } from '../../services/packages/backup/snapshotValidation.ts'
import {
  createBackupPackageRecord,
  deleteBackupPackageRecord,
  getBackupPackageById,
  listBackupPackages,
  listBackupPackageVersionIds,
  updateBackupPackageValidation,
} from '../../services/packages/backupCatalog.ts'
import { listBackupPaths } from '../../services/packages/packageContents.ts'
import {
  getBackupPhysicalPackageStatus,
  planPackageDeletion,
} from '../../services/packages/packageDeletion.ts'
import { BACKUP_CREATE_LAST_DIR_KEY } from '../../services/packages/packageFolders.ts'
import { rememberPathPreference } from '../../services/settings/pathPreference.ts'
import { requireCommandActor, requireLedgerSettings } from '../framework/authz.ts'
import { runFileOperation } from '../framework/fileOperation.ts'
import { createObjectLog } from '../framework/operationLog.ts'
import { withCommandResult } from '../framework/result.ts'
import type { Command, CommandContext } from '../framework/types.ts'
import { type ChosenFolder, readChosenFolder } from './packagePayloads.ts'
import {
  listPackages,
  loadLedgerToPack,
  loadPackage,
  type PackageKind,
  recordValidation,
} from './packageRecords.ts'
import { deletePackage } from './packageRemoval.ts'

/**
 * Binds the generic package helpers to the backup catalog. The create log below takes its module
 * and target type from here too, so a change to either affects both.
 */
export const BACKUPS: PackageKind<BackupPackageRow> = {
  catalog: {
    getById: getBackupPackageById,
    listVersionIds: listBackupPackageVersionIds,
    list: listBackupPackages,
    updateValidation: updateBackupPackageValidation,
    deleteRecord: deleteBackupPackageRecord,
  },
  idField: 'backupId',
  label: '备份',
  module: 'backup',
  targetType: 'backup_package',
}

const appendBackupLog = createObjectLog(BACKUPS.module, BACKUPS.targetType)

/**
 * Both paths are the final ones, not those in the staging folder, because this is what gets stored
 * in the catalog.
 */
type PublishedBackup = Pick<
  LedgerBackupArtifact,
  'backupPath' | 'manifestPath' | 'checksum' | 'fileSize' | 'createdAt'
>

/**
 * `folder` and `published` carry data between the callbacks: `describe` sets the first, `prepare`
 * reads it and sets the second, and `commit` needs both. The callbacks therefore depend on running
 * in that order.
 */
export const createBackupCommand: Command<CreatedBackup> = (context, payload) =>
  withCommandResult(context, () => {
    const fields = fieldsOf(payload)
    const ledger = loadLedgerToPack(context, fields.ledgerId)
    const operationId = requireOperationId(fields.operationId)
    let folder: ChosenFolder
    let published: PublishedBackup
    // Resolving the directory makes different spellings define the same request:
    // `/data/x/../backups` and `/data/backups` both yield `/data/backups`.
    function describe() {
      folder = readChosenFolder(context.runtime, fields.directoryPath)
      return { ledgerId: ledger.id, definedBy: [ledger.id, resolve(folder.directoryPath)] }
    }
    return runFileOperation(
      context,
      { operationId, kind: 'backup_create', describe },
      {
        handler: fileOperationArtifactRecovery,
        prepare(journal, lease) {
          prepareFileOperationArtifact(journal, lease, operationId, folder.realPath, (staging, result) => {
            published = writeBackup(context, ledger, { staging, result })
          })
        },
        // Spreading `folder` passes on `directoryPath` as it was chosen, which is what gets
        // remembered and returned, while the package itself was prepared under `realPath`.
        commit: () => recordBackup(context, published, { ledgerId: ledger.id, operationId, ...folder }),
      },
    )
  })

export const listBackupsCommand: Command<BackupPackageRow[]> = (context, payload) =>
  withCommandResult(context, () => listPackages(context, BACKUPS, payload))

export const validateBackupCommand: Command<PackageVerdict> = (context, payload) =>
  withCommandResult(context, () => {
    // The row's `package_type` picks the validator. A ledger backup is checked through its
    // manifest, with a null path turned into a string; other types are checked against the stored
    // checksum and may have a null manifest path.
    const row = loadPackage(context, BACKUPS, payload, '备份记录不存在')
    const verdict =
      row.package_type === 'ledger_backup'
        ? validateLedgerBackupArtifact(row.backup_path, row.manifest_path ?? '')
        : validateBackupArtifact(row.backup_path, row.checksum, row.manifest_path)
    const details = { ...verdict, manifestPath: row.manifest_path, packageType: row.package_type }
    return recordValidation(context, BACKUPS, row, { verdict, details })
  })

export const deleteBackupCommand: Command<PackageDeletion> = (context, payload) =>
  withCommandResult(context, () =>
    deletePackage(context, BACKUPS, payload, (row, databasePath) => {
      const files = { backupPath: row.backup_path, manifestPath: row.manifest_path }
      return {
        ...getBackupPhysicalPackageStatus({ ...files, protectedDir: dirname(databasePath) }),
        // A function, so the deletion plan is worked out when `deletePackage` calls it and not
        // along with the status above.
        planDeletion: () =>
          planPackageDeletion(dirname(row.backup_path), listBackupPaths(files), databasePath),
      }
    }),
  )

/** Answers the paths that the package will have once `staging` has become `result`. */
function writeBackup(
  { db, now }: CommandContext,
  { id: ledgerId, name: ledgerName }: LedgerRow,
  { staging, result }: { staging: string; result: string },
): PublishedBackup {
  // `location()` gives null for a database that has no file, and the fallback keeps the argument a
  // string.
  const sourcePath = db.location() ?? ''
  const artifact = createLedgerBackupArtifact({ sourcePath, backupDir: staging, ledgerId, ledgerName, now })
  // Moves a path from one root to the other: with staging `/b/tmp` and result `/b/pkg`,
  // `/b/tmp/x.db` becomes `/b/pkg/x.db`.
  const publishedPath = (path: string) => join(result, relative(staging, path))
  const { backupPath, manifestPath, checksum, fileSize, createdAt } = artifact
  return {
    backupPath: publishedPath(backupPath),
    manifestPath: publishedPath(manifestPath),
    checksum,
    fileSize,
    createdAt,
  }
}

function recordBackup(
  context: CommandContext,
  { createdAt, ...files }: PublishedBackup,
  { ledgerId, operationId, directoryPath }: { ledgerId: number; operationId: string; directoryPath: string },
): CreatedBackup {
  // Stands before the writes below, so that a refusal here leaves no preference, catalog row or
  // log entry from this function.
  requireLedgerSettings(context, ledgerId)
  rememberPathPreference(context.db, BACKUP_CREATE_LAST_DIR_KEY, directoryPath)
  const backupId = createBackupPackageRecord(context.db, {
    ledgerId,
    backupPeriod: null,
    fiscalYear: null,
    packageType: 'ledger_backup',
    packageSchemaVersion: LEDGER_BACKUP_VERSION,
    ...files,
    createdBy: requireCommandActor(context.actor).id,
    createdAt,
  })
  appendBackupLog(context, 'create', ledgerId, backupId, {
    period: null,
    fiscalYear: null,
    operationId,
    fileSize: files.fileSize,
    createdAt,
    backupMode: 'ledger_current_state_backup',
    packageType: 'ledger_backup',
  })
  // `createdAt` was split off in the parameter list, so `files` adds just the paths, checksum and
  // size to the answer.
  return { operationId, backupId, directoryPath, period: null, ...files }
}
