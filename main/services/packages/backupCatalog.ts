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

/** The ledger from which a database file was packed, if these books have recorded its package. */
export function findPackedLedgerId(db: DatabaseSync, checksum: string): number | undefined {
  const row = db.prepare('SELECT ledger_id AS ledgerId FROM backup_packages WHERE checksum = ?').get(checksum)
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
