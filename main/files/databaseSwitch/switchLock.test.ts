/*
 * The lock between processes is tried with a real second process, because locks and their loss at
 * a process's death cannot be shown within one. `startOther` runs a piece of code there and
 * returns once that code has reported `ready()`, so each test knows what the other side holds
 * before it makes its own attempt. A failed attempt shows as SQLite's "database is locked".
 */
import { closeSync, existsSync, openSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { type SecondProcess, startSecondProcess } from '../../../test/support/secondProcess.ts'
import { createTemporaryFolder } from '../../../test/support/temporaryFolder.ts'
import { acquireDatabaseConnectionLease, withDatabaseReplacementLock } from './switchLock.ts'

let folder: string
let databasePath: string
let other: SecondProcess | undefined

beforeEach(() => {
  folder = createTemporaryFolder()
  databasePath = join(folder, 'books.db')
})
afterEach(async () => {
  await other?.kill()
  other = undefined
})

/**
 * `JSON.stringify` keeps the backslashes of a Windows path intact inside the generated source.
 */
async function startOther(code: string): Promise<SecondProcess> {
  other = startSecondProcess(`
    import { acquireDatabaseConnectionLease, withDatabaseReplacementLock } from './main/files/databaseSwitch/switchLock.ts'
    const databasePath = ${JSON.stringify(databasePath)}
    ${code}`)
  await other.ready
  return other
}

const replace = () => withDatabaseReplacementLock(databasePath, () => 'replaced')

// The second `startOther` is itself a check: its code reports ready only on error code 5, SQLite's
// busy, which it meets only if this process took its shared lock again after both calls of
// `replace`.
test('while another process has the books open, nobody replaces them; when it dies, one may', async () => {
  const release = acquireDatabaseConnectionLease(databasePath)
  const { kill } = await startOther('acquireDatabaseConnectionLease(databasePath); ready()')
  expect(replace).toThrow('database is locked')
  await kill()
  expect(replace()).toBe('replaced')

  // The lease of this process has survived both attempts.
  await startOther(`
    try { withDatabaseReplacementLock(databasePath, () => {}) } catch (error) { if (error.errcode === 5) ready() }`)
  release()
})

test('while another process replaces the books, nobody opens them', async () => {
  await startOther('withDatabaseReplacementLock(databasePath, () => { ready(); sleep(60000) })')
  expect(() => acquireDatabaseConnectionLease(databasePath)).toThrow('database is locked')
})

test('inside a replacement the process closes and opens the books at will', async () => {
  const closeFirst = acquireDatabaseConnectionLease(databasePath)
  const closeSecond = withDatabaseReplacementLock(databasePath, () => {
    closeFirst()
    // Giving a lease back twice does no harm, since the second call finds it gone from the set.
    closeFirst()
    const close = acquireDatabaseConnectionLease(databasePath)
    // The inner call sees `isExclusive` and just runs its action. It must not reach the `finally`
    // of the outer section, which would end the exclusive lock too early.
    expect(replace()).toBe('replaced')
    return close
  })
  const { ended } = await startOther(`
    ready()
    try { withDatabaseReplacementLock(databasePath, () => {}) } catch (error) { console.log(error.message) }
    process.disconnect()`)
  expect(await ended).toContain('database is locked')
  // Until here the lease taken inside the section counts: on leaving, the lock became shared again
  // instead of being closed.
  closeSecond()
  expect(replace()).toBe('replaced')
})

// Closing a plain handle drops the locks that SQLite holds on a file, only not on Windows.
test.skipIf(process.platform === 'win32')('books whose lease cannot be had again are closed', async () => {
  const onLost = vi.fn()
  const taken = join(folder, 'taken')
  const free = join(folder, 'free')
  acquireDatabaseConnectionLease(databasePath, onLost)
  await startOther(`
    import { existsSync, writeFileSync } from 'node:fs'
    ready()
    while (!existsSync(${JSON.stringify(free)})) sleep(1)
    for (;;) {
      try {
        withDatabaseReplacementLock(databasePath, () => {
          writeFileSync(${JSON.stringify(taken)}, '')
          sleep(60000)
        })
      } catch {
        sleep(1)
      }
    }`)
  // The order matters. Closing the plain handle drops this process's lock, and only then does
  // `free` let the other process try, so it cannot slip in before the exclusive lock is held.
  // Waiting for `taken` makes sure that the other side has the lock when this section ends; the
  // lease is then retried for 1000 ms and given up.
  withDatabaseReplacementLock(databasePath, () => {
    closeSync(openSync(`${databasePath}.switch-lock.sqlite`, 'r'))
    writeFileSync(free, '')
    while (!existsSync(taken)) Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 1)
  })
  expect(onLost).toHaveBeenCalledTimes(1)
  // The lost lease was cleared and its connection closed, so this call opens a new one and meets
  // the other process's lock.
  expect(() => acquireDatabaseConnectionLease(databasePath)).toThrow('database is locked')
})
