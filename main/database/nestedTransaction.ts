import type { DatabaseSync } from 'node:sqlite'
import { assertSynchronousOperation, auditedTransaction } from './auditedTransaction.ts'

/**
 * Runs writes that belong together: as one step of the caller's transaction, or in one of their own when the
 * caller has none. When the step fails, nothing of it stays, and the caller may still go on.
 */
export function nestedTransaction<Result>(db: DatabaseSync, operation: () => Result): Result {
  if (!db.isTransaction) return auditedTransaction(db, operation)
  assertSynchronousOperation(operation)
  db.exec('SAVEPOINT nested')
  try {
    const result = operation()
    db.exec('RELEASE nested')
    return result
  } catch (error) {
    // After some errors, a full disk for one, SQLite has already ended the whole transaction.
    if (db.isTransaction) db.exec('ROLLBACK TO nested; RELEASE nested')
    throw error
  }
}
