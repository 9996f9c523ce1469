/*
 * Fills a temporary folder with entries that differ in process, rights and kind, points TMPDIR at
 * it and compares what the sweep lists.
 */
import { chmodSync, mkdirSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { createTemporaryFolder } from '../test/support/temporaryFolder.ts'
import { listAbandonedFolders } from './processFolders.ts'

/**
 * Above 2 ** 22, the highest process id that Linux hands out, so no running process has it.
 */
const DEAD_PID = 2 ** 30

test('a sweep takes only real folders of ended processes that nobody else can write', () => {
  const temp = createTemporaryFolder()
  vi.stubEnv('TMPDIR', temp)
  onTestFinished(() => {
    vi.unstubAllEnvs()
    vi.restoreAllMocks()
  })
  const own = join(temp, `x-${DEAD_PID}-own`)
  const open = join(temp, `x-${DEAD_PID}-open`)
  for (const folder of [own, open, join(temp, `x-${process.pid}-running`)]) mkdirSync(folder, 0o700)
  // The umask cuts the mode given to mkdir, so the write bits need a chmod.
  chmodSync(open, 0o777)
  symlinkSync(own, join(temp, `x-${DEAD_PID}-link`))
  expect(listAbandonedFolders('x-')).toEqual([own])

  const otherUser = process.getuid!() + 1
  vi.spyOn(process as { getuid(): number }, 'getuid').mockReturnValue(otherUser)
  expect(listAbandonedFolders('x-')).toEqual([])
})
