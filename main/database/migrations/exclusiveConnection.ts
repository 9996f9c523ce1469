import type { DatabaseSync } from 'node:sqlite'

/**
 * Runs the action while no other process can write to the file, across all of its transactions, and without
 * foreign keys being enforced. Both settings are put back afterwards. The connection must have read from the
 * file before: a write-ahead log that is first opened exclusively stays locked until the connection closes.
 */
export function withExclusiveConnection<Result>(db: DatabaseSync, action: () => Result): Result {
  const foreignKeys = readSetting(db, 'foreign_keys')
  const lockingMode = readSetting(db, 'locking_mode')
  const restore = () => {
    db.exec(`PRAGMA foreign_keys = ${foreignKeys}; PRAGMA locking_mode = ${lockingMode}`)
    // SQLite gives up the kept lock only at the next access.
    readSetting(db, 'user_version')
  }
  let result: Result
  try {
    takeLock(db)
    db.exec('PRAGMA foreign_keys = OFF')
    result = action()
  } catch (error) {
    restoreQuietly(restore)
    throw error
  }
  restore()
  return result
}

/**
 * The first transaction waits for its turn without keeping a lock; from its end on the lock stays. Two
 * processes that asked in exclusive mode at once would each keep a read lock and wait for the other one. Only
 * a file with a write-ahead log needs the second transaction.
 */
function takeLock(db: DatabaseSync): void {
  db.exec('BEGIN EXCLUSIVE; PRAGMA locking_mode = EXCLUSIVE; COMMIT; BEGIN EXCLUSIVE; COMMIT')
}

/** The error that ended the action tells more than a second one from the same connection. */
function restoreQuietly(restore: () => void): void {
  try {
    restore()
  } catch {
    // The caller throws the first error.
  }
}

function readSetting(db: DatabaseSync, name: string): unknown {
  return db.prepare(`PRAGMA ${name}`).get()?.[name]
}
