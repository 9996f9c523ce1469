import type { DatabaseSync } from 'node:sqlite'
import { assertSynchronousOperation } from './auditedTransaction.ts'

/** Lets several reads see the books of one moment, whatever another process saves meanwhile. Takes no write lock. */
export function readTransaction<Result>(db: DatabaseSync, read: () => Result): Result {
  assertSynchronousOperation(read)
  if (db.isTransaction) return read()
  db.exec('BEGIN')
  try {
    return read()
  } finally {
    if (db.isTransaction) db.exec('ROLLBACK')
  }
}
