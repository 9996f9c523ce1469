import type {
  PackageDeletionReply,
  PackageDeletionRequest,
  PackageRow,
  PackageValidationReply,
} from '../packages.ts'
import type { LegacyIpcResult } from '../reply.ts'

/** One ledger, or the whole database as older releases saved it. */
export type BackupPackageType = 'ledger_backup' | 'system_db_snapshot_legacy'

export interface BackupPackageRow extends PackageRow {
  /** Only older releases made backups of a period or a year. */
  backup_period: string | null
  fiscal_year: string | null
  package_type: BackupPackageType
  package_schema_version: string
  /** The package's database file, which `checksum` and `file_size` describe. */
  backup_path: string
  manifest_path: string | null
  checksum: string
  file_size: number
}

export interface BackupCreateRequest {
  ledgerId: number
  /** The user is asked for a folder when it is absent. */
  directoryPath?: string
  operationId?: string
}

export interface CreatedBackup {
  operationId: string
  backupId: number
  directoryPath: string
  period: null
  backupPath: string
  manifestPath: string
  checksum: string
  fileSize: number
}

/** A record or a folder; the user is asked for a folder when both are absent. */
export interface BackupSourceRequest {
  backupId?: number
  packagePath?: string
  operationId?: string
}

export interface LedgerImportResult {
  importedLedgerId: number
  importedLedgerName: string
}

export interface BackupImportResult extends LedgerImportResult {
  operationId: string
}

export type BackupImportReply =
  | ({ success: true } & LedgerImportResult)
  | { success: false; error?: string; reason?: string; cancelled?: true }

export interface RestoredBackup {
  restartRequired: true
  backupPath: string
  operationId: string
}

export interface BackupRequests {
  create(request: BackupCreateRequest): Promise<LegacyIpcResult<CreatedBackup>>
  /** Newest first; without a ledger, all that the user may see. */
  list(ledgerId?: number): Promise<BackupPackageRow[]>
  validate(backupId: number): Promise<PackageValidationReply>
  import(request?: BackupSourceRequest): Promise<BackupImportReply>
  delete(request: PackageDeletionRequest & { backupId: number }): Promise<PackageDeletionReply>
  /** Starts the application again: the reply to a restore that succeeded may never arrive. */
  restore(request?: BackupSourceRequest): Promise<LegacyIpcResult<Omit<RestoredBackup, 'backupPath'>>>
}
