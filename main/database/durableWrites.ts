import type { DatabaseSync } from 'node:sqlite'

/**
 * Every save is on the disk before it counts as done: a power cut loses nothing that was acknowledged. On macOS
 * a plain flush leaves it in the disk's own cache.
 */
export function makeWritesDurable(db: DatabaseSync): void {
  db.exec('PRAGMA synchronous = FULL; PRAGMA fullfsync = ON')
}
