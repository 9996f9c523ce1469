import { DatabaseSync } from 'node:sqlite'
import { isSqliteBusy } from '../../runtime/sqliteErrors.ts'

/** The right to change file operations. One connection at a time holds it, among all processes. */
export class FileOperationLease {
  /** The journal that gave it out. */
  readonly #owner: object
  readonly #lock: DatabaseSync

  constructor(owner: object, lock: DatabaseSync) {
    this.#owner = owner
    this.#lock = lock
  }

  assertOwner(journal: object): void {
    if (!this.#lock.isOpen || this.#owner !== journal) throw new Error('操作租约无效')
  }

  release(): void {
    if (this.#lock.isOpen) this.#lock.close()
  }
}

/**
 * Opens the lock file and keeps an exclusive transaction on it, which ends with the connection or with the
 * process. Gives undefined at once when somebody else holds it. Nothing is ever written.
 */
export function acquireLock(lockPath: string): DatabaseSync | undefined {
  const lock = new DatabaseSync(lockPath, { timeout: 0 })
  try {
    // A journal file would need room, and the operation that filled the disk could never be undone.
    lock.exec('PRAGMA journal_mode = MEMORY')
    lock.exec('BEGIN EXCLUSIVE')
    return lock
  } catch (error) {
    lock.close()
    if (isSqliteBusy(error)) return undefined
    throw error
  }
}
