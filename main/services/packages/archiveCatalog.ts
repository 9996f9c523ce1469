/*
 * Keeps the records of exported archives in the table `archive_exports`. Reading, listing,
 * updating a validation and deleting come from the shared package catalog, set up with the table
 * and two of its columns, while inserting is written out here.
 */
import type { DatabaseSync } from 'node:sqlite'
import type { ArchiveExportRow } from '../../../shared/contracts/requests/archive.ts'
import { createPackageCatalog } from './packageCatalog.ts'

export const {
  getById: getArchiveExportById,
  listVersionIds: listArchiveExportVersionIds,
  list: listArchiveExports,
  updateValidation: updateArchiveExportValidation,
  deleteRecord: deleteArchiveExportRecord,
} = createPackageCatalog<ArchiveExportRow>('archive_exports', ['ledger_id', 'fiscal_year'])

interface NewArchiveExport {
  ledgerId: number
  fiscalYear: string
  exportPath: string
  manifestPath: string
  checksum: string
  itemCount: number
  createdBy: number | null
  createdAt: string
}

/** Answers the id of the record. */
export function createArchiveExportRecord(db: DatabaseSync, input: NewArchiveExport): number {
  // Parameters are bound by property name, so a field of the input and its `:name` must change
  // together.
  const { lastInsertRowid } = db
    .prepare(
      `INSERT INTO archive_exports
         (ledger_id, fiscal_year, export_path, manifest_path, checksum, item_count, created_by, created_at)
       VALUES
         (:ledgerId, :fiscalYear, :exportPath, :manifestPath, :checksum, :itemCount, :createdBy, :createdAt)`,
    )
    .run({ ...input })
  // The driver types the id as number or bigint; callers get a number.
  return Number(lastInsertRowid)
}
