/*
 * Exercises the page files on a real disk, in temporary folders: creation, disposal, a failed
 * write and a folder that holds something foreign.
 */
import { readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { createTemporaryFolder } from '../../../test/support/temporaryFolder.ts'
import { createPrintLocalResource } from './printLocalResource.ts'

test('each page has a private file of its own, which goes with its folder', () => {
  // Two levels that do not exist yet, so creating a page has to make its root as well.
  const root = join(createTemporaryFolder(), 'not', 'there')
  const first = createPrintLocalResource(root, '<p>甲</p>')
  const second = createPrintLocalResource(root, '<p>乙</p>')
  // The mask drops the file type from the mode. Windows keeps no such permission bits.
  if (process.platform !== 'win32') expect(statSync(first.filePath).mode & 0o777).toBe(0o600)

  first.dispose()
  // A second disposal finds neither file nor folder and must pass quietly.
  first.dispose()
  expect(readFileSync(second.filePath, 'utf8')).toBe('<p>乙</p>')
  second.dispose()
  expect(readdirSync(root)).toEqual([])
})

test('a page that cannot be written leaves nothing', () => {
  const root = createTemporaryFolder()
  expect(() => createPrintLocalResource(root, undefined as never)).toThrow()
  expect(readdirSync(root)).toEqual([])
})

test('what somebody else put beside a page is not removed', () => {
  const page = createPrintLocalResource(createTemporaryFolder(), '')
  writeFileSync(join(dirname(page.filePath), 'other'), '')
  // The page itself is already gone when removing the folder fails.
  expect(page.dispose).toThrow()
  expect(readdirSync(dirname(page.filePath))).toEqual(['other'])
})
