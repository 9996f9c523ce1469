/*
 * Import staging runs here on a real temporary folder, with its replacement lock and its recovery
 * at work. Staging folders are made and filled through `withDatabaseImportStaging`, or planted by
 * hand under the prefix that it uses. `recoverDatabaseFileSwitch` then has to clear them or refuse
 * to go on, and the names left in the folder tell which happened.
 */
import { mkdirSync, readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { crashAfterChanges } from '../../../test/support/diskCrash.ts'
import { createTemporaryFolder } from '../../../test/support/temporaryFolder.ts'
import { recoverDatabaseFileSwitch } from './databaseFileSwitch.ts'
import { withDatabaseImportStaging } from './importStaging.ts'

let folder: string
let databasePath: string

beforeEach(() => {
  folder = createTemporaryFolder()
  databasePath = join(folder, 'books.db')
})

/**
 * Hides `books.db.switch-lock.sqlite`, which stays beside the books after the lock is closed.
 */
const listFolders = () => readdirSync(folder).filter((name) => !name.endsWith('.sqlite'))

/**
 * `package` is among the names that the removal knows; under another name the folder would be kept
 * and the removal would throw.
 */
function fillStaging(staging: string): string {
  mkdirSync(join(staging, 'package'))
  writeFileSync(join(staging, 'package', 'ledger.db'), 'a ledger')
  return staging
}

test('an import has a folder of its own, which goes with it', () => {
  const staging = withDatabaseImportStaging(databasePath, fillStaging)
  expect(staging.startsWith(`${databasePath}.import-staging-`)).toBe(true)
  // The very same message also shows that the clean-up worked: had it failed too, an
  // `AggregateError` with another text would come instead.
  expect(() =>
    withDatabaseImportStaging(databasePath, (path) => {
      fillStaging(path)
      throw new Error('the package is damaged')
    }),
  ).toThrow(new Error('the package is damaged'))
  expect(listFolders()).toEqual([])
})

test('a kill at any moment leaves nothing that stops the next opening', () => {
  let changes = 0
  while (crashAfterChanges(changes, () => withDatabaseImportStaging(databasePath, fillStaging))) {
    recoverDatabaseFileSwitch(databasePath)
    expect(listFolders(), `after ${changes} changes`).toEqual([])
    changes += 1
  }
  // Guards against a loop that ends at once and so has checked nothing.
  expect(changes).toBeGreaterThan(8)
})

test.each<[string, (path: string) => void, string]>([
  ['a file', (path) => writeFileSync(path, 'x'), '导入暂存路径不是目录，已保留'],
  [
    'a folder of somebody else',
    (path) => {
      mkdirSync(path)
      writeFileSync(join(path, 'package'), 'x')
    },
    '导入暂存目录所有权未知，已保留',
  ],
  [
    'a folder with an unknown entry',
    (path) => {
      mkdirSync(path)
      writeFileSync(join(path, 'owner'), 'zelk-import-staging-v1')
      writeFileSync(join(path, 'notes.txt'), 'x')
    },
    '导入暂存目录含未知文件，已保留',
  ],
])('%s under a staging name stays and stops the opening', (_case, create, message) => {
  create(`${databasePath}.import-staging-abc123`)
  expect(() => recoverDatabaseFileSwitch(databasePath)).toThrow(message)
  expect(listFolders()).toEqual(['books.db.import-staging-abc123'])
  // The prefix contains the name of the database, so leftovers of `books.db` do not concern
  // `other.db`.
  expect(() => recoverDatabaseFileSwitch(join(folder, 'other.db'))).not.toThrow()
})
