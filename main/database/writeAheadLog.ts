import type { DatabaseSync } from 'node:sqlite'
import { retryWhileBusy } from '../files/retryWhileBusy.ts'

const WAIT_MS = 5000

/**
 * Switches a file to write-ahead logging. While several processes open a new file, SQLite refuses this switch
 * without regard to the connection's own timeout.
 */
export function enableWriteAheadLog(db: DatabaseSync): void {
  retryWhileBusy(WAIT_MS, () => db.exec('PRAGMA journal_mode = WAL'))
}
