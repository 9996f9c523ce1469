/*
 * Renames a folder while a simulated scanner holds it, and checks that `renameEntry` still brings
 * it to its new name.
 */
import { existsSync, mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { createTemporaryFolder } from '../../test/support/temporaryFolder.ts'
import { readByScanner } from '../../test/support/virusScanner.ts'
import { renameEntry } from './renameEntry.ts'

test('on Windows a folder is renamed as soon as the virus scanner has left it', () => {
  const folder = createTemporaryFolder()
  mkdirSync(join(folder, 'staging'))
  readByScanner('renameSync')
  // The expectation below holds only if a barred first attempt is repeated rather than thrown.
  renameEntry(join(folder, 'staging'), join(folder, 'result'))
  expect(existsSync(join(folder, 'result'))).toBe(true)
})
