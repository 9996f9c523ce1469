/*
 * Interrupts operations on files and checks that, after the next recovery, the folder matches what
 * the operation log says. One test cuts a run short after a given number of file changes and
 * raises that number until a run gets through; the other kills a separate process at random
 * moments. Both share one set of books, so each operation gets its own identity and folder, and
 * expectedFiles derives from the log entry what that folder must hold.
 */
import { mkdirSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { crashAfterChanges } from '../../../test/support/diskCrash.ts'
import { createOperationBooks, identityOf } from '../../../test/support/features/operationBooks.ts'
import {
  runTestOperation,
  type TestOperationKind,
  writePackage,
} from '../../../test/support/features/testOperations.ts'
import { startSecondProcess } from '../../../test/support/secondProcess.ts'
import { recoverPendingFileOperations } from './fileOperationRecovery.ts'

/** How long operations are started and killed; CRASH_TEST_SECONDS=600 looks for the rare moments. */
const SECONDS = Number(process.env.CRASH_TEST_SECONDS ?? 3)

const KINDS: TestOperationKind[] = ['backup_create', 'backup_delete', 'audit_log_export']

let books: ReturnType<typeof createOperationBooks>
beforeAll(() => {
  books = createOperationBooks()
})
afterAll(() => books.remove())

/**
 * A deletion needs a package to delete, so only its folder starts with one.
 */
function createFolder(name: string, kind: string): string {
  const folder = join(books.folder, name)
  mkdirSync(folder)
  if (kind === 'backup_delete') writePackage(folder)
  return folder
}

/**
 * The log entry tells on which side of the commit the operation ended, and so which state its
 * files must have.
 */
const isLogged = (operationId: string) =>
  books.db.prepare('SELECT 1 FROM operation_logs WHERE target_id = ?').get(operationId) !== undefined

/** What the folder holds when an operation is logged, and when it is not. */
function expectedFiles(kind: string, operationId: string, logged: boolean): string[] {
  const container = `operation-${operationId}`
  if (kind === 'backup_delete') return logged ? [] : ['manifest.json', 'package']
  if (!logged) return []
  // Already in sorted order, because the tests compare it with a sorted listing: `log.csv` comes
  // before `operation-`.
  return kind === 'backup_create' ? [container] : ['log.csv', container]
}

// A refusal takes everything back, so that its run passes through the clean-up too.
test.each<[TestOperationKind, 'commits' | 'is refused']>([
  ['backup_create', 'is refused'],
  ['audit_log_export', 'is refused'],
  ['backup_delete', 'is refused'],
  ['backup_delete', 'commits'],
])('%s that %s leaves books and files in step, whichever change of a file was the last', (kind, outcome) => {
  const refusal = new Error('no right')
  // The first run is given 0 changes, the next 1, and so on; the loop ends with the first run that
  // did not crash, so each earlier stopping point has been tried.
  for (let changes = 0, crashed = true; crashed; changes += 1) {
    const identity = identityOf({ kind })
    const folder = createFolder(`${kind}-${outcome}-${changes}`, kind)
    crashed = crashAfterChanges(changes, () => {
      try {
        runTestOperation(books.db, identity, folder, (moment) => {
          if (outcome === 'is refused' && moment === 'prepared') throw refusal
        })
      } catch (error) {
        // The refusal is the expected end of such a run; any other error has to reach
        // crashAfterChanges.
        if (error !== refusal) throw error
      }
    })
    expect(recoverPendingFileOperations(books.db)).toMatchObject({ busy: false, manual: 0 })
    const logged = isLogged(identity.operationId)
    expect(readdirSync(folder).sort()).toEqual(expectedFiles(kind, identity.operationId, logged))
  }
})

test(
  'operations that are killed at any moment are finished or undone at the next start',
  async () => {
    // Prints each operation once it has returned.
    const loop = `
      import { DatabaseSync } from 'node:sqlite'
      import { runTestOperation } from './test/support/features/testOperations.ts'
      const { path, operations } = JSON.parse(process.env.WORK)
      const db = new DatabaseSync(path, { timeout: 5000 })
      ready()
      for (const { identity, folder } of operations) {
        runTestOperation(db, identity, folder)
        console.log(identity.operationId)
      }`
    let round = 0
    // The deadline is read only between rounds, so the last round may run past it. The test's own
    // limit therefore adds 30 seconds, which makes 33 with the default of 3.
    for (const end = Date.now() + SECONDS * 1000; Date.now() < end; round += 1) {
      const operations = [...KINDS, ...KINDS].map((kind, index) => {
        return { identity: identityOf({ kind }), folder: createFolder(`killed-${round}-${index}`, kind) }
      })
      const work = startSecondProcess(loop, {
        WORK: JSON.stringify({ path: books.databasePath, operations }),
      })
      await work.ready
      await wait(Math.random() * 150)
      await work.kill()
      const acknowledged = await work.ended

      expect(recoverPendingFileOperations(books.db)).toMatchObject({ busy: false, manual: 0 })
      for (const { identity, folder } of operations) {
        const logged = isLogged(identity.operationId)
        // Holds in one direction only: a process killed between its commit and its print has
        // logged an operation that it never acknowledged.
        if (acknowledged.includes(identity.operationId)) expect(logged).toBe(true)
        expect(readdirSync(folder).sort()).toEqual(expectedFiles(identity.kind, identity.operationId, logged))
      }
    }
    expect(books.db.prepare('PRAGMA quick_check').get()).toEqual({ quick_check: 'ok' })
  },
  SECONDS * 1000 + 30_000,
)
