/*
 * Exports one fiscal year of a ledger as an archive package, and lists, validates, reads and
 * deletes the packages made so far. ARCHIVES describes this kind of package to the functions that
 * work on packages in general, so the commands here add just what is special to archives. An
 * export runs as a file operation in three steps that share two variables: describe fixes the
 * request, prepare writes the package and commit records it. The other commands start from a
 * stored record and take paths and expected values from there.
 */
import { join, resolve } from 'node:path'
import type { PackageDeletion, PackageVerdict } from '../../../shared/contracts/packages.ts'
import type {
  ArchiveExportRow,
  ArchiveManifest,
  ExportedArchive,
} from '../../../shared/contracts/requests/archive.ts'
import { fieldsOf } from '../../../shared/isRecord.ts'
import { isReadable } from '../../files/fileIdentity.ts'
import { refusal } from '../../runtime/commandError.ts'
import { formatLocalDateTime } from '../../runtime/localTime.ts'
import {
  fileOperationArtifactRecovery,
  prepareFileOperationArtifact,
} from '../../services/operations/fileOperationArtifact.ts'
import { requireOperationId } from '../../services/operations/fileOperationRecord.ts'
import {
  type ArchiveRequest,
  type WrittenArchive,
  writeArchivePackage,
} from '../../services/packages/archive/archiveExport.ts'
import { validateArchiveExportPackage } from '../../services/packages/archive/archiveValidation.ts'
import {
  createArchiveExportRecord,
  deleteArchiveExportRecord,
  getArchiveExportById,
  listArchiveExports,
  listArchiveExportVersionIds,
  updateArchiveExportValidation,
} from '../../services/packages/archiveCatalog.ts'
import { listArchivePaths } from '../../services/packages/packageContents.ts'
import {
  getArchivePhysicalPackageStatus,
  planPackageDeletion,
} from '../../services/packages/packageDeletion.ts'
import { MANIFEST_NAME, readJsonFile } from '../../services/packages/packageFiles.ts'
import { ARCHIVE_LAST_DIR_KEY } from '../../services/packages/packageFolders.ts'
import { rememberPathPreference } from '../../services/settings/pathPreference.ts'
import { requireCommandActor, requireLedgerSettings } from '../framework/authz.ts'
import { runFileOperation } from '../framework/fileOperation.ts'
import { createObjectLog } from '../framework/operationLog.ts'
import { withCommandResult } from '../framework/result.ts'
import type { Command, CommandContext } from '../framework/types.ts'
import { type ChosenFolder, readChosenFolder, readFiscalYear } from './packagePayloads.ts'
import {
  listPackages,
  loadLedgerToPack,
  loadPackage,
  type PackageKind,
  recordValidation,
} from './packageRecords.ts'
import { deletePackage } from './packageRemoval.ts'

/**
 * The error texts, log entries and payload field of the general package functions come from here.
 * The field must be called exportId, as callers send it under that name.
 */
const ARCHIVES: PackageKind<ArchiveExportRow> = {
  catalog: {
    getById: getArchiveExportById,
    listVersionIds: listArchiveExportVersionIds,
    list: listArchiveExports,
    updateValidation: updateArchiveExportValidation,
    deleteRecord: deleteArchiveExportRecord,
  },
  idField: 'exportId',
  label: '归档',
  module: 'archive',
  targetType: 'archive_export',
}

const appendArchiveLog = createObjectLog(ARCHIVES.module, ARCHIVES.targetType)

/**
 * What prepare leaves for commit: the result of the writing plus the path at which the package
 * will finally lie.
 */
type PublishedArchive = WrittenArchive & { operationId: string; exportPath: string }

export const exportArchiveCommand: Command<ExportedArchive> = (context, payload) =>
  withCommandResult(context, () => {
    const fields = fieldsOf(payload)
    const { id: ledgerId, name: ledgerName } = loadLedgerToPack(context, fields.ledgerId)
    const operationId = requireOperationId(fields.operationId)
    // Read before the operation starts, so a bad year is answered as a validation error and no
    // folder is made.
    const fiscalYear = readFiscalYear(fields.fiscalYear)
    // Both are filled by the callbacks below: request by describe, published by prepare. They
    // depend on being called in the order describe, prepare, commit; commit reads both.
    let request: ArchiveRequest & ChosenFolder
    let published: PublishedArchive
    function describe() {
      const folder = readChosenFolder(context.runtime, fields.directoryPath)
      // The time is taken once, so the manifest and the database record carry the same one.
      request = { ledgerId, ledgerName, fiscalYear, exportedAt: formatLocalDateTime(context.now), ...folder }
      // The time and the name of the ledger are left out. A repeat with the same id a minute
      // later, or after the ledger was renamed, is still the same request.
      return { ledgerId, definedBy: [ledgerId, fiscalYear, resolve(folder.directoryPath)] }
    }
    return runFileOperation(
      context,
      { operationId, kind: 'archive_export', describe },
      {
        handler: fileOperationArtifactRecovery,
        prepare(journal, lease) {
          // The files go to the real path of the folder, while directoryPath keeps the form the
          // user chose for the answer and the remembered setting.
          prepareFileOperationArtifact(journal, lease, operationId, request.realPath, (staging, result) => {
            const written = writeArchivePackage(context.db, request, staging)
            // The package is written in staging, but its path is built from result, since that is
            // where it lies once the operation is done.
            published = { ...written, operationId, exportPath: join(result, written.name) }
          })
        },
        commit: () => recordArchive(context, request, published),
      },
    )
  })

export const listArchivesCommand: Command<ArchiveExportRow[]> = (context, payload) =>
  withCommandResult(context, () => listPackages(context, ARCHIVES, payload))

export const validateArchiveCommand: Command<PackageVerdict> = (context, payload) =>
  withCommandResult(context, () => {
    const row = loadPackage(context, ARCHIVES, payload, '电子档案导出记录不存在')
    // The expectations come from the database record, so a manifest that was exchanged or edited
    // cannot vouch for itself.
    const verdict = validateArchiveExportPackage({
      exportPath: row.export_path,
      manifestPath: row.manifest_path,
      expectedChecksum: row.checksum,
      ledgerId: row.ledger_id,
      fiscalYear: row.fiscal_year,
    })
    // A verdict may lack some of these parts. The defaults give the details the same fields
    // whether the package is valid or not.
    const { valid, actualChecksum, error = null, manifest, missingFiles = [] } = verdict
    const details = { valid, actualChecksum, error, manifest, missingFiles }
    return recordValidation(context, ARCHIVES, row, { verdict, details })
  })

export const deleteArchiveCommand: Command<PackageDeletion> = (context, payload) =>
  withCommandResult(context, () =>
    deletePackage(context, ARCHIVES, payload, ({ export_path: exportPath, checksum }, databasePath) => ({
      ...getArchivePhysicalPackageStatus(exportPath),
      // Wrapped in a function, so the folder is searched when deletePackage asks for the plan and
      // not before. The checksum tells whether the package found there still belongs to this
      // record.
      planDeletion: () =>
        planPackageDeletion(exportPath, listArchivePaths(exportPath, checksum), databasePath),
    })),
  )

/** The file as it is now, unchecked. */
export const getArchiveManifestCommand: Command<ArchiveManifest> = (context, payload) =>
  withCommandResult(context, () => {
    const { manifest_path: manifestPath } = loadPackage(context, ARCHIVES, payload, '档案导出记录不存在')
    // A missing file is answered as NOT_FOUND with its path instead of as a raw read error.
    if (!isReadable(manifestPath)) throw refusal('NOT_FOUND', '归档清单文件不存在', { manifestPath })
    return readJsonFile(manifestPath) as ArchiveManifest
  })

function recordArchive(
  context: CommandContext,
  { ledgerId, fiscalYear, directoryPath, exportedAt: createdAt }: ArchiveRequest,
  { operationId, exportPath, checksum, itemCount, copiedOriginalVoucherCount }: PublishedArchive,
): ExportedArchive {
  // Writing a package can take long, and the rights to the ledger may have changed since the
  // export began. This comes before anything is recorded.
  requireLedgerSettings(context, ledgerId)
  rememberPathPreference(context.db, ARCHIVE_LAST_DIR_KEY, directoryPath)
  const manifestPath = join(exportPath, MANIFEST_NAME)
  const exportId = createArchiveExportRecord(context.db, {
    ledgerId,
    fiscalYear,
    exportPath,
    manifestPath,
    checksum,
    itemCount,
    createdBy: requireCommandActor(context.actor).id,
    createdAt,
  })
  // The number of copied originals can be lower than that of the document records, because files
  // that are gone from the store are not copied.
  const details = { fiscalYear, operationId, copiedOriginalVoucherCount, createdAt }
  appendArchiveLog(context, 'export', ledgerId, exportId, details)
  return { operationId, exportId, directoryPath, exportPath, manifestPath }
}
