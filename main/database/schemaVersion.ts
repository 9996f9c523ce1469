import { existsSync, statSync } from 'node:fs'
import { DatabaseSync } from 'node:sqlite'
import { HEAD_ONLY, readHeaderVersion } from './databaseHead.ts'
import { withDatabaseSnapshot } from './databaseSnapshot.ts'
import { CURRENT_SCHEMA_VERSION } from './schema.ts'

/** The schema version of an open database, 0 for an empty or very old one. */
export function readVersion(db: DatabaseSync): number {
  const row = db.prepare('PRAGMA user_version').get() as { user_version: number }
  refuseUnknownVersion(row.user_version)
  return row.user_version
}

/**
 * Refuses books of a newer program before SQLite opens them, so that nothing of them is touched. Comes before
 * the first opening: this process must not have the file open.
 */
export function preflightDatabaseVersion(databasePath: string): void {
  if (!existsSync(databasePath)) return
  if (!hasContent(`${databasePath}-wal`)) {
    const version = readHeaderVersion(databasePath)
    if (version !== undefined) {
      refuseUnknownVersion(version)
      return
    }
    // The very first write was cut off: SQLite takes it back when it opens the file.
    if (hasContent(`${databasePath}-journal`)) return
  }
  withDatabaseSnapshot(databasePath, readFileVersion, HEAD_ONLY)
}

function readFileVersion(path: string): number {
  const db = new DatabaseSync(path, { readOnly: true })
  try {
    return readVersion(db)
  } finally {
    db.close()
  }
}

function refuseUnknownVersion(version: number): void {
  if (version >= 0 && version <= CURRENT_SCHEMA_VERSION) return
  throw new Error(`不支持的数据库版本 ${version}，当前程序最高支持 ${CURRENT_SCHEMA_VERSION}；禁止降级写入`)
}

function hasContent(path: string): boolean {
  return (statSync(path, { throwIfNoEntry: false })?.size ?? 0) > 0
}
