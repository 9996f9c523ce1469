import { basename, dirname } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { withSideFile } from '../../runtime/sqliteErrors.ts'
import { resolveContainedPath } from '../containedPath.ts'
import { retryWhileBusy } from '../retryWhileBusy.ts'

/**
 * An empty SQLite file beside the books keeps processes apart: whoever has the books open shares its lock,
 * whoever replaces the file of the books needs it alone. SQLite gives the lock up when a process dies.
 */
interface SwitchLock {
  connection: DatabaseSync
  /** What to do for each lease when it is lost, see `withDatabaseReplacementLock`. */
  leases: Set<{ onLost: () => void }>
  isExclusive: boolean
}

/** How long a lease that was given up for an exclusive section is tried again. */
const LEASE_RETURN_MS = 1000

const locks = new Map<string, SwitchLock>()

/**
 * Shares the lock for as long as the process has the books open and returns the function that gives it back.
 * Fails at once while another process replaces the file. When the lease cannot be had again after an
 * exclusive section of this process, `onLost` is called and must close the books.
 */
export function acquireDatabaseConnectionLease(databasePath: string, onLost = () => {}): () => void {
  const path = switchLockPath(databasePath)
  const lock = locks.get(path) ?? withSideFile(path, () => openLock(path))
  const lease = { onLost }
  try {
    if (!lock.connection.isTransaction) beginShared(lock.connection)
    lock.leases.add(lease)
  } finally {
    closeUnused(path, lock)
  }
  return () => {
    if (lock.leases.delete(lease)) closeUnused(path, lock)
  }
}

/**
 * Runs the action while no other process has the books open, and fails at once when one has. Inside the
 * action further exclusive sections and leases of this process cost nothing.
 */
export function withDatabaseReplacementLock<Result>(databasePath: string, action: () => Result): Result {
  const path = switchLockPath(databasePath)
  const lock = locks.get(path) ?? withSideFile(path, () => openLock(path))
  if (lock.isExclusive) return action()
  try {
    endTransaction(lock.connection)
    lock.connection.exec('BEGIN EXCLUSIVE')
    lock.isExclusive = true
    return action()
  } finally {
    lock.isExclusive = false
    returnToShared(lock)
    closeUnused(path, lock)
  }
}

export function switchLockPath(databasePath: string): string {
  return resolveContainedPath(dirname(databasePath), `${basename(databasePath)}.switch-lock.sqlite`)
}

function openLock(path: string): SwitchLock {
  const connection = new DatabaseSync(path, { timeout: 0 })
  try {
    // Nothing is ever stored, so no journal file need appear beside the books.
    connection.exec('PRAGMA journal_mode = MEMORY')
  } catch (error) {
    connection.close()
    throw error
  }
  const lock = { connection, leases: new Set<{ onLost: () => void }>(), isExclusive: false }
  locks.set(path, lock)
  return lock
}

function beginShared(connection: DatabaseSync): void {
  connection.exec('BEGIN')
  try {
    // The transaction takes its lock with the first read.
    connection.prepare('SELECT count(*) FROM sqlite_schema').get()
  } catch (error) {
    endTransaction(connection)
    throw error
  }
}

function endTransaction(connection: DatabaseSync): void {
  if (connection.isTransaction) connection.exec('ROLLBACK')
}

/** Between the exclusive and the shared lock another process may have come first. */
function returnToShared(lock: SwitchLock): void {
  endTransaction(lock.connection)
  if (lock.leases.size === 0) return
  try {
    retryWhileBusy(LEASE_RETURN_MS, () => beginShared(lock.connection))
  } catch {
    const lost = [...lock.leases]
    lock.leases.clear()
    for (const { onLost } of lost) onLost()
  }
}

function closeUnused(path: string, lock: SwitchLock): void {
  if (lock.leases.size > 0 || lock.isExclusive) return
  lock.connection.close()
  locks.delete(path)
}
