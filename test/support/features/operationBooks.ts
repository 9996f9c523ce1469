/*
 * Provides file operation tests with a database on disk and with identities for the operations
 * they record.
 */
import { createHash, randomUUID } from 'node:crypto'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { CURRENT_SCHEMA_VERSION, createCurrentSchema } from '../../../main/database/schema.ts'
import type { FileOperationIdentity } from '../../../main/services/operations/fileOperationRecord.ts'
import { createRemovableFolder } from '../temporaryFolder.ts'

/** A folder with empty books in a real file, as file operations need them beside their journal. */
export function createOperationBooks() {
  const { path: folder, remove } = createRemovableFolder()
  const databasePath = join(folder, 'books.db')
  // A second connection may hold a lock for a while; this one waits up to five seconds before it
  // fails.
  const db = new DatabaseSync(databasePath, { timeout: 5000 })
  // Commits don't wait for the disk, which is acceptable for books that are thrown away.
  db.exec('PRAGMA synchronous = OFF')
  createCurrentSchema(db)
  db.exec(`PRAGMA user_version = ${CURRENT_SCHEMA_VERSION}; PRAGMA journal_mode = WAL`)
  return {
    folder,
    databasePath,
    db,
    remove() {
      // A test may have closed the database already, and closing it twice throws. It must be
      // closed before its folder goes, since Windows doesn't delete open files.
      if (db.isOpen) db.close()
      remove()
    },
  }
}

/**
 * Each call has a new operation id but the same request hash, unless `given` replaces them.
 */
export function identityOf(given: Partial<FileOperationIdentity> = {}): FileOperationIdentity {
  return {
    operationId: randomUUID(),
    kind: 'backup_create',
    actorId: 1,
    username: 'admin',
    ledgerId: 3,
    requestHash: createHash('sha256').update('request').digest('hex'),
    ...given,
  }
}
