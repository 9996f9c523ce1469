import { DatabaseSync } from 'node:sqlite'
import { recoverDatabaseFileSwitch } from '../files/databaseSwitch/databaseFileSwitch.ts'
import { acquireDatabaseConnectionLease } from '../files/databaseSwitch/switchLock.ts'
import { retryWhileBusy } from '../files/retryWhileBusy.ts'
import { getRuntimeContext } from '../runtime/runtimeContext.ts'
import { blameDatabaseFile } from '../runtime/sqliteErrors.ts'
import { ensurePrimaryDatabasePath } from './databaseLocation.ts'
import { makeWritesDurable } from './durableWrites.ts'
import { preflightDatabaseVersion } from './schemaVersion.ts'

/** How long a statement waits for another process's write before it fails as busy. */
const BUSY_TIMEOUT_MS = 5000

/** How long an opening waits for another start that is just settling an interrupted switch. */
const LEASE_WAIT_MS = 2000

/**
 * A large import leaves a write-ahead log of its own size. Every command line reads the log when it starts
 * beside the desktop, so the next save cuts it down to this.
 */
const KEPT_LOG_BYTES = 16 * 1024 * 1024

let connection: DatabaseSync | undefined
let databasePath: string | undefined
let releaseLease: (() => void) | undefined

/** The file of the books; resolved once and remembered until `closeDatabase`. */
export function getDatabasePath(): string {
  databasePath ??= ensurePrimaryDatabasePath(getRuntimeContext()).targetPath
  return databasePath
}

/** The process's one connection to the books, opened on first use and again after `closeDatabase`. */
export function getDatabase(): DatabaseSync {
  connection ??= openConnection(getDatabasePath())
  return connection
}

export function isDatabaseOpen(): boolean {
  return connection !== undefined
}

/** The lease goes last, so that nobody replaces the file while the connection still exists. */
export function closeDatabase(): void {
  if (connection?.isOpen) connection.close()
  connection = undefined
  databasePath = undefined
  releaseLease?.()
  releaseLease = undefined
}

function openConnection(path: string): DatabaseSync {
  releaseLease = retryWhileBusy(LEASE_WAIT_MS, () => {
    recoverDatabaseFileSwitch(path)
    return acquireDatabaseConnectionLease(path, closeDatabase)
  })
  let db: DatabaseSync | undefined
  try {
    preflightDatabaseVersion(path)
    db = new DatabaseSync(path, { timeout: BUSY_TIMEOUT_MS })
    makeWritesDurable(db)
    db.exec(`PRAGMA foreign_keys = ON; PRAGMA journal_size_limit = ${KEPT_LOG_BYTES}`)
    return db
  } catch (error) {
    db?.close()
    releaseLease()
    releaseLease = undefined
    throw blameDatabaseFile(error, path)
  }
}
