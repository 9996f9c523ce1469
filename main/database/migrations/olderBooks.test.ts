/*
 * Runs real child processes against one temporary folder of version 5 books, because locks between
 * starts show only across processes. Each child reports ready and then blocks until the GO file
 * exists, so the test decides when they go on. A child prints the version it finds after
 * initialization, and its output is compared once it has ended.
 */
import { mkdirSync, readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { expect, test } from 'vitest'
import { startSecondProcess } from '../../../test/support/secondProcess.ts'
import { createTemporaryFolder } from '../../../test/support/temporaryFolder.ts'
import { withDatabaseReplacementLock } from '../../files/databaseSwitch/switchLock.ts'
import { CURRENT_SCHEMA_VERSION, createCurrentSchema } from '../schema.ts'
import { migrateOlderBooks } from './olderBooks.ts'

/** A start keeps the books open, so that nobody else could migrate them any more. */
const START = `
  import { getDatabase } from './main/database/connection.ts'
  import { initializeDatabase } from './main/services/databaseStart/init.ts'
  import { createNodeRuntimeContext, setRuntimeContext } from './main/runtime/runtimeContext.ts'
  setRuntimeContext(createNodeRuntimeContext({ appDataPath: process.env.DATA, isDevelopment: false }))
  ready()
  waitForFile(process.env.GO)
  initializeDatabase({ initialAdminPassword: 'first' })
  console.log(getDatabase().prepare('PRAGMA user_version').get().user_version)
  setTimeout(() => process.disconnect(), 500)`

function createOlderBooks() {
  const folder = createTemporaryFolder()
  const environment = { DATA: folder, GO: join(folder, 'go') }
  const booksFolder = join(folder, 'zelk-app', 'data')
  mkdirSync(booksFolder, { recursive: true })
  const db = new DatabaseSync(join(booksFolder, 'zelk-accounting.db'))
  createCurrentSchema(db, 5)
  // The version is set by hand because createCurrentSchema leaves it to its caller. As 5 is below
  // 6, migrateOlderBooks takes these books for older ones. WAL mode stays recorded in the file, so
  // later connections use it too.
  db.exec('PRAGMA journal_mode = WAL; PRAGMA user_version = 5')
  db.close()

  return { environment, booksFolder }
}

test('several starts at the same moment migrate older books once and all open them', async () => {
  const { environment, booksFolder } = createOlderBooks()
  const starts = Array.from({ length: 4 }, () => startSecondProcess(START, environment))
  // Without this wait, a child that loads slowly could arrive after the migration and would not
  // compete for it.
  await Promise.all(starts.map(({ ready }) => ready))
  writeFileSync(environment.GO, '')
  expect(await Promise.all(starts.map(({ ended }) => ended))).toEqual(
    Array(4).fill(`${CURRENT_SCHEMA_VERSION}\n`),
  )
  expect(readdirSync(join(booksFolder, 'schema-backups'))).toHaveLength(1)
})

test('a start waits for a slow one that has migrated the books and still holds them', async () => {
  const { environment, booksFolder } = createOlderBooks()
  const waiting = startSecondProcess(START, environment)
  await waiting.ready
  const path = join(booksFolder, 'zelk-accounting.db')
  // Blocks the whole thread, since nothing ever changes the awaited value 0. The lock's callback
  // is synchronous, so a timer would let it return, and the lock go, at once.
  const sleep = (ms: number) => Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, ms)
  withDatabaseReplacementLock(path, () => {
    writeFileSync(environment.GO, '')
    // Gives the child time to meet the lock while the books are still at version 5.
    sleep(1000)
    migrateOlderBooks(path)
    // The file now says 6 but the lock is still held, so the child has to wait on although the
    // books no longer look older. Both pauses make 3.5 seconds, far below the 60 seconds of
    // WAIT_MS.
    sleep(2500)
  })
  expect(await waiting.ended).toBe(`${CURRENT_SCHEMA_VERSION}\n`)
})
