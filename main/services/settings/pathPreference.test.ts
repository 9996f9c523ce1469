/*
 * Checks, against a test database, which folder is kept for a chosen path and how a list of keys
 * is searched.
 */
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { openTestDatabase } from '../../../test/support/testDatabase.ts'
import { getPathPreference, getPathPreferenceWithFallback, rememberPathPreference } from './pathPreference.ts'

test('remembers the folder of a file, or the folder itself, and falls back to older keys', () => {
  const db = openTestDatabase()
  const folder = join('exports', '2024')
  const keys = ['backup_create_last_dir', 'backup_last_dir']
  expect(getPathPreference(db, 'backup_last_dir')).toBeNull()
  expect(getPathPreferenceWithFallback(db, keys)).toBeNull()

  // By extname, "report." ends in the extension ".", so its folder is stored; ".hidden" has none
  // and is stored whole.
  for (const [chosen, stored] of [
    [join(folder, 'ledger.xlsx'), folder],
    [join(folder, 'report.'), folder],
    [join(folder, '.hidden'), join(folder, '.hidden')],
    [folder, folder],
  ] as const) {
    rememberPathPreference(db, 'backup_last_dir', chosen)
    expect(getPathPreference(db, 'backup_last_dir')).toBe(stored)
  }
  // The empty text is falsy, so the search goes on to the second key, where the loop's last round
  // left the folder.
  rememberPathPreference(db, 'backup_create_last_dir', '')
  expect(getPathPreferenceWithFallback(db, keys)).toBe(folder)
})
