import type { DatabaseSync } from 'node:sqlite'
import { auditedTransaction } from '../../database/auditedTransaction.ts'
import { closeDatabase, getDatabase, getDatabasePath, isDatabaseOpen } from '../../database/connection.ts'
import { runDatabaseMigrations } from '../../database/migrations/migrations.ts'
import { migrateOlderBooks } from '../../database/migrations/olderBooks.ts'
import { enableWriteAheadLog } from '../../database/writeAheadLog.ts'
import { recoverPendingFileOperations } from '../operations/fileOperationRecovery.ts'
import { type AdminSeedOptions, seedSystem } from './systemSeed.ts'

/**
 * Readies the books for the first command: current schema, checked file, interrupted file operations settled,
 * an administrator. Fails with `InitialPasswordRequiredError` when new books lack the administrator's password;
 * the caller asks for it and calls again. After any failure the books are closed.
 */
export function initializeDatabase(options: AdminSeedOptions = {}): void {
  if (!isDatabaseOpen()) migrateOlderBooks(getDatabasePath())
  const db = getDatabase()
  try {
    runDatabaseMigrations(db)
    enableWriteAheadLog(db)
    recoverPendingFileOperations(db)
    // Immediate, so that two starts at once wait for each other.
    auditedTransaction(db, () => seedSystem(db, options))
  } catch (error) {
    closeDatabase()
    throw error
  }
}

/**
 * Opens and readies the books again after their file was replaced, or could not be. Nobody is asked for a
 * password in the middle of that.
 */
export function reopenDatabase(): DatabaseSync {
  initializeDatabase({ mayLackAdmin: true })
  return getDatabase()
}
