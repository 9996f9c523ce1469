import type { DatabaseSync } from 'node:sqlite'
import { isSqliteBusy } from './sqliteErrors.ts'

const WAIT_MS = 5000
const PAUSE_MS = 10

/**
 * Switches a file to write-ahead logging. While two processes open a new file at once, SQLite refuses this
 * switch at once whatever the connection's timeout says, so the waiting is done here.
 */
export function enableWriteAheadLog(db: DatabaseSync): void {
  const deadline = Date.now() + WAIT_MS
  for (;;) {
    try {
      db.exec('PRAGMA journal_mode = WAL')
      return
    } catch (error) {
      if (!isSqliteBusy(error) || Date.now() > deadline) throw error
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, PAUSE_MS)
    }
  }
}
