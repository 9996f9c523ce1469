import { DatabaseSync } from 'node:sqlite'
import { closeDatabase } from '../../main/database/connection.ts'
import { createNodeRuntimeContext, setRuntimeContext } from '../../main/runtime/runtimeContext.ts'
import { initializeDatabase } from '../../main/services/databaseStart/init.ts'
import type { Measurement } from './all.ts'
import { copyLargeBooks } from './support/largeBooks.ts'
import { measureSideBySide } from './support/sideBySide.ts'

const ROUNDS = 7

/** A start checks all books; beside the checks of SQLite alone it may cost next to nothing. */
export async function run(): Promise<Measurement[]> {
  const { appDataPath, databasePath } = copyLargeBooks()
  setRuntimeContext(createNodeRuntimeContext({ appDataPath }))
  // Brings the file into memory.
  start()
  return [
    await measureSideBySide('opening books with 200,000 vouchers, beside the checks of SQLite alone', {
      action: start,
      yardstick: () => checkOnly(databasePath),
      rounds: ROUNDS,
      limit: 1.3,
    }),
  ]
}

function start(): void {
  initializeDatabase()
  closeDatabase()
}

/** With the file mapped into memory, as the application has it for its checks. */
function checkOnly(databasePath: string): void {
  const db = new DatabaseSync(databasePath)
  db.exec('PRAGMA mmap_size = 0x7fff0000; PRAGMA quick_check; PRAGMA foreign_key_check')
  db.close()
}
