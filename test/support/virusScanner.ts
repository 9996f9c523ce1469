import fs from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'
import { onTestFinished, vi } from 'vitest'

/** Fails the next such change of a file as Windows does while a virus scanner still reads the file. */
export function readByScanner(change: 'renameSync' | 'rmSync'): void {
  const platform = vi.spyOn(process, 'platform', 'get').mockReturnValue('win32')
  const barred = vi.spyOn(fs, change).mockImplementationOnce(() => {
    throw Object.assign(new Error('operation not permitted'), { code: 'EPERM' })
  })
  syncBuiltinESMExports()
  onTestFinished(() => {
    platform.mockRestore()
    barred.mockRestore()
    syncBuiltinESMExports()
  })
}
