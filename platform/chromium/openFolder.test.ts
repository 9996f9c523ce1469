/*
 * Runs the real opening code against a fake opener, a shell script whose ending decides the
 * expected answer. The looping script outlasts the wait for an exit, so its later code 3 is never
 * seen.
 */
import { writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { createTemporaryFolder } from '../../test/support/temporaryFolder.ts'
import { openFolder } from './openFolder.ts'

test.skipIf(process.platform === 'win32').each([
  ['ends well', 'exit 0', /^$/],
  ['finds no file manager', 'exit 3', /^无法打开文件夹 .*退出码 3/],
  ['is killed', 'kill -9 $$', /^无法打开文件夹 .*SIGKILL/],
  ['lives as long as the folder is looked at', 'while [ -d "$1" ]; do sleep 0.2; done; exit 3', /^$/],
])('the answer when the opener of a folder %s', async (_, script, answer) => {
  const folder = createTemporaryFolder()
  for (const opener of ['xdg-open', 'open'])
    writeFileSync(join(folder, opener), `#!/bin/sh\n${script}\n`, { mode: 0o755 })
  // The folder goes first so that the fakes win; the rest of PATH stays because the scripts call
  // `sleep`.
  vi.stubEnv('PATH', `${folder}${delimiter}${process.env.PATH}`)
  onTestFinished(() => void vi.unstubAllEnvs())
  expect(await openFolder(folder)).toMatch(answer)
})
