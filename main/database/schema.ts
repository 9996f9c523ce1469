import type { DatabaseSync } from 'node:sqlite'
import { INDEX_SQL, TABLE_SQL } from './baseSchema.ts'
import {
  migrateAuditLogIndex,
  migrateAuthRevision,
  migrateElectronicVoucherWorkflow,
  migrateFileOperationCommits,
} from './migrations/migrationSteps.ts'

/** The schema version that this program reads and writes, kept in SQLite's user version. */
export const CURRENT_SCHEMA_VERSION = 6

/**
 * Builds the schema of a version in an empty database. A new database takes the same steps as an old one, so
 * that both keep the same texts. Transaction, checks and user version are the caller's.
 */
export function createCurrentSchema(db: DatabaseSync, version: number = CURRENT_SCHEMA_VERSION): void {
  db.exec(`${Object.values(TABLE_SQL).join(';\n')};${INDEX_SQL}`)
  if (version >= 3) migrateAuthRevision(db)
  if (version >= 4) migrateFileOperationCommits(db)
  if (version >= 5) migrateAuditLogIndex(db)
  if (version >= 6) migrateElectronicVoucherWorkflow(db)
}
