/*
 * Lays out a small data folder with a received document, an imported one and a private file
 * outside it, then asks where recorded paths lead. A path from another machine is matched from its
 * store's folder name onwards; one that leads nowhere allowed comes back unchanged.
 */
import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { createTemporaryFolder } from '../../../test/support/temporaryFolder.ts'
import { locateArchivedFile } from './archivedFile.ts'

let folder: string
const inFolder = (path: string) => join(folder, path)

beforeEach(() => {
  folder = createTemporaryFolder()
  const received = 'zelk-app/electronic-vouchers/ledger-1/发票.pdf'
  for (const path of [received, 'zelk-app/data/import-assets/1/发票.pdf', 'private/发票.pdf']) {
    mkdirSync(dirname(inFolder(path)), { recursive: true })
    writeFileSync(inFolder(path), path)
  }
  // 'junction' matters on Windows only, where it needs no special rights.
  symlinkSync(inFolder('private'), inFolder('zelk-app/electronic-vouchers/link'), 'junction')
})

const locate = (storedPath: string) =>
  locateArchivedFile(inFolder('zelk-app/data/zelk-accounting.db'), storedPath)

// The last path names both stores. The later name counts, so the search goes from `import-assets`
// on, below the database's own folder.
test.each([
  [
    '/home/li/.config/zelk-app/electronic-vouchers/ledger-1/发票.pdf',
    'electronic-vouchers/ledger-1/发票.pdf',
  ],
  [
    'C:\\Users\\li\\zelk-app\\electronic-vouchers\\ledger-1\\发票.pdf',
    'electronic-vouchers/ledger-1/发票.pdf',
  ],
  ['D:\\electronic-vouchers\\zelk-app\\data\\import-assets\\1\\发票.pdf', 'data/import-assets/1/发票.pdf'],
])('the document once stored at %s is found in the data folder of today', (storedPath, found) => {
  expect(locate(storedPath)).toBe(inFolder(join('zelk-app', found)))
})

// Behind the link and the two paths with `..` a real file exists, so these cases show a refusal
// and not mere absence.
test.each([
  '/old/electronic-vouchers/ledger-1/gone.pdf',
  '/old/electronic-vouchers/link/发票.pdf',
  '/old/electronic-vouchers/../../private/发票.pdf',
  'D:\\old\\import-assets\\..\\..\\..\\private\\发票.pdf',
  '/old/private/发票.pdf',
  '/old/electronic-vouchers',
])('%s leads to no file', (storedPath) => {
  expect(locate(storedPath)).toBe(storedPath)
})

test('a document that still lies where it was received is read there', () => {
  expect(locate(inFolder('private/发票.pdf'))).toBe(inFolder('private/发票.pdf'))
})
