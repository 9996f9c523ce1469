import type { DatabaseSync } from 'node:sqlite'
import { types } from 'node:util'

/**
 * Runs the operation in one write transaction. The write lock is taken before the operation reads anything,
 * so nobody can change in between what it checks before it writes.
 */
export function auditedTransaction<Result>(db: DatabaseSync, operation: () => Result): Result {
  assertSynchronousOperation(operation)
  db.exec('BEGIN IMMEDIATE')
  try {
    const result = operation()
    if (isDeferred(result)) throw new TypeError('审计事务不允许返回 Promise')
    db.exec('COMMIT')
    return result
  } catch (error) {
    rollBackQuietly(db)
    throw error
  }
}

/** An async function would go on after the transaction has ended; refused before anything runs. */
export function assertSynchronousOperation(operation: (...args: never[]) => unknown): void {
  if (types.isAsyncFunction(operation)) throw new TypeError('审计事务不允许异步回调')
}

/**
 * Ends an open transaction without ever throwing: after some errors, a full disk for one, SQLite has rolled
 * back by itself, and a second error would hide the first.
 */
function rollBackQuietly(db: DatabaseSync): void {
  try {
    if (db.isTransaction) db.exec('ROLLBACK')
  } catch {
    // The caller throws the error that led here.
  }
}

export function isDeferred(value: unknown): boolean {
  return typeof value === 'object' && value !== null && 'then' in value
}
