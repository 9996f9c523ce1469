import { statSync } from 'node:fs'
import { DatabaseSync } from 'node:sqlite'
import { recoverDatabaseFileSwitch } from '../../files/databaseSwitch/databaseFileSwitch.ts'
import {
  acquireDatabaseConnectionLease,
  withDatabaseReplacementLock,
} from '../../files/databaseSwitch/switchLock.ts'
import { retryWhileBusy } from '../../files/retryWhileBusy.ts'
import { readHeaderVersion } from '../databaseHead.ts'
import { makeWritesDurable } from '../durableWrites.ts'
import { CURRENT_SCHEMA_VERSION } from '../schema.ts'
import { preflightDatabaseVersion } from '../schemaVersion.ts'
import { runDatabaseMigrations } from './migrations.ts'

/** How long a second start waits while the first one migrates. */
const WAIT_MS = 60_000
const BUSY_TIMEOUT_MS = 5000

/**
 * Creates new books, and migrates those of an older version, before anybody opens them. Both need the file
 * alone: after a double click two starts would each keep it open and wait for the other one, so the later one
 * waits here. This process must not have the books open.
 */
export function migrateOlderBooks(databasePath: string): void {
  if (!isOlder(databasePath)) return
  retryWhileBusy(WAIT_MS, () => {
    // The file shows its new version before the start that migrates it has let go of it.
    if (!isOlder(databasePath)) return acquireDatabaseConnectionLease(databasePath)()
    withDatabaseReplacementLock(databasePath, () => {
      recoverDatabaseFileSwitch(databasePath)
      // Another start may have migrated them since the first look.
      if (!isOlder(databasePath)) return
      preflightDatabaseVersion(databasePath)
      const db = new DatabaseSync(databasePath, { timeout: BUSY_TIMEOUT_MS })
      try {
        makeWritesDurable(db)
        runDatabaseMigrations(db)
      } finally {
        // Closing moves the write-ahead log into the file, so that the next look finds the new version there.
        db.close()
      }
    })
  })
}

function isOlder(databasePath: string): boolean {
  if (!statSync(databasePath, { throwIfNoEntry: false })?.size) return true
  const version = readHeaderVersion(databasePath)
  return version !== undefined && version < CURRENT_SCHEMA_VERSION
}
