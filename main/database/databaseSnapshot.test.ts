/*
 * Makes the removal of a finished copy fail and checks that the reader's result still comes back.
 */
import { readFileSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { watchFileChanges } from '../../test/support/diskCrash.ts'
import { createTemporaryFolder } from '../../test/support/temporaryFolder.ts'
import { withDatabaseSnapshot } from './databaseSnapshot.ts'

test('a copy that a virus scanner still reads fails nothing', () => {
  const path = join(createTemporaryFolder(), 'books.db')
  writeFileSync(path, 'books')
  let scannedPath = ''
  const stopWatching = watchFileChanges((change) => {
    // Removals before the read must succeed, as copyUnchanged lets their errors through.
    if (scannedPath && change === 'rmSync') throw new Error('EBUSY')
  })
  onTestFinished(() => {
    stopWatching()
    // The copy's folder was left behind; with the watcher still on, this removal would fail too.
    rmSync(dirname(scannedPath), { recursive: true })
  })
  const read = (copyPath: string) => {
    scannedPath = copyPath
    return readFileSync(copyPath, 'utf8')
  }
  expect(withDatabaseSnapshot(path, read)).toBe('books')
})
