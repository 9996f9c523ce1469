import type { DatabaseSync } from 'node:sqlite'
import type { BackupPackageRow, BackupPackageType } from '../../../shared/contracts/requests/backup.ts'
import { createPackageCatalog } from './packageCatalog.ts'

export const {
  getById: getBackupPackageById,
  listVersionIds: listBackupPackageVersionIds,
  list: listBackupPackages,
  updateValidation: updateBackupPackageValidation,
  deleteRecord: deleteBackupPackageRecord,
} = createPackageCatalog<BackupPackageRow>('backup_packages', ['ledger_id'])

/**
 * The ledger whose grant a user needs for a database file, if these books have recorded its package. A deleted ledger has
 * no grants left; whoever deleted it held one to the last, and may have it back.
 */
export function findPackedLedgerId(db: DatabaseSync, checksum: string, userId: number): number | undefined {
  const row = db
    .prepare(
      `SELECT ledger_id AS ledgerId FROM backup_packages AS package
       WHERE checksum = ? AND (ledger_id IN (SELECT id FROM ledgers) OR NOT EXISTS (
         SELECT 1 FROM operation_logs AS log
         WHERE log.ledger_id = package.ledger_id AND user_id = ? AND module = 'ledger' AND action = 'delete'
       ))`,
    )
    .get(checksum, userId)
  return row?.ledgerId as number | undefined
}

interface NewBackupPackage {
  ledgerId: number
  backupPeriod: string | null
  fiscalYear: string | null
  packageType: BackupPackageType
  packageSchemaVersion: string
  backupPath: string
  manifestPath: string | null
  checksum: string
  fileSize: number
  createdBy: number | null
  createdAt: string
}

/** Answers the id of the record. */
export function createBackupPackageRecord(db: DatabaseSync, input: NewBackupPackage): number {
  const { lastInsertRowid } = db
    .prepare(
      `INSERT INTO backup_packages (ledger_id, backup_period, fiscal_year, package_type, package_schema_version,
         backup_path, manifest_path, checksum, file_size, created_by, created_at)
       VALUES (:ledgerId, :backupPeriod, :fiscalYear, :packageType, :packageSchemaVersion,
         :backupPath, :manifestPath, :checksum, :fileSize, :createdBy, :createdAt)`,
    )
    .run({ ...input })
  return Number(lastInsertRowid)
}
