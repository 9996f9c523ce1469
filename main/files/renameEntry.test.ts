import fs, { existsSync, mkdirSync } from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { createTemporaryFolder } from '../../test/support/temporaryFolder.ts'
import { renameEntry } from './renameEntry.ts'

test('on Windows a folder is renamed as soon as the virus scanner has left it', () => {
  const folder = createTemporaryFolder()
  mkdirSync(join(folder, 'staging'))
  const platform = vi.spyOn(process, 'platform', 'get').mockReturnValue('win32')
  const rename = vi.spyOn(fs, 'renameSync')
  onTestFinished(() => {
    platform.mockRestore()
    rename.mockRestore()
    syncBuiltinESMExports()
  })
  const barred = Object.assign(new Error('operation not permitted'), { code: 'EPERM' })
  rename.mockImplementationOnce(() => {
    throw barred
  })
  syncBuiltinESMExports()
  renameEntry(join(folder, 'staging'), join(folder, 'result'))
  expect(existsSync(join(folder, 'result'))).toBe(true)
})
