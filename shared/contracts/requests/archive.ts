import type {
  PackageDeletionReply,
  PackageDeletionRequest,
  PackageRow,
  PackageValidationReply,
} from '../packages.ts'
import type { LegacyIpcResult } from '../reply.ts'

export interface ArchiveExportRow extends PackageRow {
  fiscal_year: string
  /** The package's folder. */
  export_path: string
  manifest_path: string
  /** The digest of the package's manifest. */
  checksum: string | null
  /** The rows of the four data files together. */
  item_count: number
}

export interface ArchiveManifest {
  schemaVersion: '1.0'
  ledgerId: number
  ledgerName: string
  fiscalYear: string
  exportedAt: string
  counts: { originalVoucherFiles: number; vouchers: number; reports: number }
  metadata: Record<string, unknown>
}

export interface ArchiveExportInput {
  ledgerId: number
  fiscalYear: string
  /** A window's user is asked for a folder when it is absent. */
  directoryPath?: string
  operationId?: string
}

export interface ExportedArchive {
  operationId: string
  exportId: number
  directoryPath: string
  exportPath: string
  manifestPath: string
}

export interface ArchiveRequests {
  export(request: ArchiveExportInput): Promise<LegacyIpcResult<ExportedArchive>>
  /** Newest first; without a ledger, all that the user may see. */
  list(ledgerId?: number): Promise<ArchiveExportRow[]>
  validate(exportId: number): Promise<PackageValidationReply>
  delete(request: PackageDeletionRequest & { exportId: number }): Promise<PackageDeletionReply>
  manifest(exportId: number): Promise<ArchiveManifest>
}
