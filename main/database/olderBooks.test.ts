/*
 * Lets four child processes migrate the same version 5 books at once and checks that the work is
 * done a single time. The children spin until the GO file appears, then migrate, take a lease and
 * open the books. The books are closed here before any child starts.
 */
import { mkdtempSync, readdirSync, realpathSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { expect, onTestFinished, test } from 'vitest'
import { startSecondProcess } from '../../test/support/secondProcess.ts'
import { createCurrentSchema } from './schema.ts'

/** What a start does with the books: it keeps them open, so that nobody else could migrate them any more. */
const START = `
  import { existsSync } from 'node:fs'
  import { DatabaseSync } from 'node:sqlite'
  import { runDatabaseMigrations } from './main/database/migrations.ts'
  import { migrateOlderBooks } from './main/database/olderBooks.ts'
  import { acquireDatabaseConnectionLease } from './main/services/files/switchLock.ts'
  ready()
  while (!existsSync(process.env.GO)) {}
  migrateOlderBooks(process.env.BOOKS)
  acquireDatabaseConnectionLease(process.env.BOOKS)
  console.log(runDatabaseMigrations(new DatabaseSync(process.env.BOOKS)).fromVersion)
  setTimeout(() => process.disconnect(), 500)`

test('several starts at the same moment migrate older books once and all open them', async () => {
  const folder = realpathSync(mkdtempSync(join(tmpdir(), 'zelk-older-')))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const environment = { BOOKS: join(folder, 'books.db'), GO: join(folder, 'go') }
  const db = new DatabaseSync(environment.BOOKS)
  createCurrentSchema(db, 5)
  // WAL mode is stored in the file and so also holds for the children. Version 5 makes the books
  // older than the 6 expected below.
  db.exec('PRAGMA journal_mode = WAL; PRAGMA user_version = 5')
  db.close()

  const starts = Array.from({ length: 4 }, () => startSecondProcess(START, environment))
  await Promise.all(starts.map(({ ready }) => ready))
  writeFileSync(environment.GO, '')
  // fromVersion is the version found on opening, after migrateOlderBooks has returned. A child
  // that still had to migrate at that point would print 5 instead of 6.
  expect(await Promise.all(starts.map(({ ended }) => ended))).toEqual(Array(4).fill('6\n'))
  expect(readdirSync(join(folder, 'schema-backups'))).toHaveLength(1)
})
