/*
 * Kills a second process at a random moment while it migrates a set of books, then finishes the
 * migration in this process and compares the totals. The books are written once per journal mode
 * and one undisturbed run is timed, which sets the range of the random delays. Each round then
 * starts from a fresh copy of the same original.
 */
import { copyFileSync } from 'node:fs'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { setTimeout as wait } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { startSecondProcess } from '../../../test/support/secondProcess.ts'
import { createTemporaryFolder } from '../../../test/support/temporaryFolder.ts'
import { CURRENT_SCHEMA_VERSION, createCurrentSchema } from '../schema.ts'
import { preflightDatabaseVersion } from '../schemaVersion.ts'
import { runDatabaseMigrations } from './migrations.ts'

/** How long migrations are started and killed; CRASH_TEST_SECONDS=600 looks for the rare moments. */
const SECONDS = Number(process.env.CRASH_TEST_SECONDS ?? 3)

/**
 * The process calls ready() with the books open but not yet migrated, so the delay before the kill
 * covers the migration and not the start of the process.
 */
const MIGRATION = `
  import { DatabaseSync } from 'node:sqlite'
  import { runDatabaseMigrations } from './main/database/migrations/migrations.ts'
  const db = new DatabaseSync(process.env.BOOKS)
  ready()
  runDatabaseMigrations(db)
  db.close()`

test.each(['DELETE', 'WAL'])(
  'a migration that is killed at any moment loses nothing, in %s mode',
  async (mode) => {
    const folder = createTemporaryFolder()
    const original = join(folder, 'original.db')
    writeUnversionedBooks(original, mode)

    const fullRun = measureMigration(original, join(folder, 'measured.db'))
    // Each mode gets half of the time: with the default of 3 seconds, rounds start for 1.5
    // seconds.
    for (const end = Date.now() + (SECONDS * 1000) / 2; Date.now() < end; ) {
      const books = join(folder, 'books.db')
      copyFileSync(original, books)
      const migration = startSecondProcess(MIGRATION, { BOOKS: books })
      await migration.ready
      // The range goes a fifth beyond the measured time, so some kills may come after the last
      // commit: a run of 500 ms gives delays from 0 to 600 ms.
      const killedAfter = Math.random() * fullRun * 1.2
      await wait(killedAfter)
      await migration.kill()

      preflightDatabaseVersion(books)
      const db = new DatabaseSync(books)
      runDatabaseMigrations(db)
      // The first run completes what the kill cut short; the second must find the current version
      // already written.
      expect(runDatabaseMigrations(db).fromVersion).toBe(CURRENT_SCHEMA_VERSION)
      // killedAfter stands on both sides only so that a failed comparison prints the moment of the
      // kill.
      expect({ killedAfter, ...readTotals(db) }).toEqual({
        killedAfter,
        vouchers: 20_000,
        cents: 200_010_000,
      })
      db.close()
    }
  },
  SECONDS * 1000 + 30_000,
)

function writeUnversionedBooks(path: string, mode: string): void {
  const db = new DatabaseSync(path)
  createCurrentSchema(db, 2)
  // Voucher n has one entry with a debit of n, so the sum is 20000 * 20001 / 2 = 200,010,000. A
  // lost or doubled entry would change it.
  db.exec(`PRAGMA journal_mode = ${mode};
    INSERT INTO ledgers (id, name, start_period, current_period) VALUES (1, '甲公司', '2026-01', '2026-01');
    WITH RECURSIVE numbers (n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM numbers WHERE n < 20000)
      INSERT INTO vouchers (id, ledger_id, period, voucher_date, voucher_number) SELECT n, 1, '2026-01', '2026-01-31', n FROM numbers;
    INSERT INTO voucher_entries (voucher_id, subject_code, debit_amount) SELECT id, '1001', id FROM vouchers`)
  // Closing the last connection moves the write-ahead log into the main file, and copyFileSync
  // takes only that file.
  db.close()
}

function measureMigration(original: string, path: string): number {
  copyFileSync(original, path)
  const db = new DatabaseSync(path)
  const start = performance.now()
  runDatabaseMigrations(db)
  db.close()
  return performance.now() - start
}

function readTotals(db: DatabaseSync): Record<string, unknown> {
  return db
    .prepare('SELECT count(DISTINCT voucher_id) AS vouchers, sum(debit_amount) AS cents FROM voucher_entries')
    .get()!
}
