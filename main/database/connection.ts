import { mkdirSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { getRuntimeContext } from '../runtime/runtimeContext.ts'

/** How long a statement waits for another process's write before it fails as busy. */
const BUSY_TIMEOUT_MS = 5000

let connection: DatabaseSync | undefined
let databasePath: string | undefined

export function getDatabasePath(): string {
  const { userDataPath, isDevelopment } = getRuntimeContext()
  databasePath ??= join(userDataPath, isDevelopment ? '' : 'data', 'zelk-accounting.db')
  mkdirSync(dirname(databasePath), { recursive: true })
  return databasePath
}

/** The process's one connection to the books, opened on first use and again after `closeDatabase`. */
export function getDatabase(): DatabaseSync {
  connection ??= openConnection(getDatabasePath())
  return connection
}

export function closeDatabase(): void {
  connection?.close()
  connection = undefined
  databasePath = undefined
}

function openConnection(path: string): DatabaseSync {
  const db = new DatabaseSync(path, { timeout: BUSY_TIMEOUT_MS })
  // FULL flushes the disk at every save: a power cut loses nothing that was acknowledged.
  db.exec('PRAGMA foreign_keys = ON; PRAGMA synchronous = FULL')
  return db
}
