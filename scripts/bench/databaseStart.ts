import { DatabaseSync } from 'node:sqlite'
import { closeDatabase } from '../../main/database/connection.ts'
import { createNodeRuntimeContext, setRuntimeContext } from '../../main/runtime/runtimeContext.ts'
import { initializeDatabase } from '../../main/services/databaseStart/init.ts'
import type { Measurement } from './all.ts'
import { copyLargeBooks } from './largeBooks.ts'
import { median } from './median.ts'

const ROUNDS = 7

/** A start checks all books; beside the checks of SQLite alone it may cost next to nothing. */
export async function run(): Promise<Measurement[]> {
  const { appDataPath, databasePath } = copyLargeBooks()
  setRuntimeContext(createNodeRuntimeContext({ appDataPath }))
  const starts: number[] = []
  const checks: number[] = []
  // The first round brings the file into memory and is not counted.
  for (let round = 0; round <= ROUNDS; round += 1) {
    starts.push(measure(start))
    checks.push(measure(() => checkOnly(databasePath)))
  }
  const [startMs, checkMs] = [starts, checks].map((times) => median(times.slice(1))) as [number, number]
  return [
    {
      name: 'opening books with 200,000 vouchers, beside the checks of SQLite alone',
      ratio: startMs / checkMs,
      limit: 1.3,
      detail: `${startMs.toFixed(0)} ms / ${checkMs.toFixed(0)} ms`,
    },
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

function measure(action: () => void): number {
  const startedAt = performance.now()
  action()
  return performance.now() - startedAt
}
