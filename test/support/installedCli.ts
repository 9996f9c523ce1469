import { spawn, spawnSync } from 'node:child_process'
import { onTestFinished } from 'vitest'
import type { CommandResult } from '../../main/commands/framework/types.ts'
import { ADMIN_PASSWORD, createAppData } from './desktop.ts'
import { buildInstalledEnvironment, LAUNCHER, prepareBuild } from './launcher.ts'

const isWindows = process.platform === 'win32'

/** The built `bin/zelkacc` on an installation of its own, as a script would use it. */
export function openInstalledCli(appData = createAppData()) {
  prepareBuild()
  const env = buildInstalledEnvironment(appData, ADMIN_PASSWORD)
  const start = (words: string[], input = '') =>
    spawnSync(LAUNCHER, words, { env, input, encoding: 'utf8', shell: isWindows, maxBuffer: Infinity })

  /** It ends with the test at the latest. */
  function startInBackground(words: string[]) {
    const child = spawn(LAUNCHER, words, { env, shell: isWindows })
    onTestFinished(() => void child.kill())
    return child
  }

  /** The data of a command that must succeed. */
  function run<Data = unknown>(command: string, payload: object = {}): Data {
    const { status, stdout, stderr } = start(
      [...command.split(' '), '--payload-stdin'],
      JSON.stringify(payload),
    )
    if (status !== 0) throw new Error(`${command}: ${stderr}`)
    return (JSON.parse(stdout) as CommandResult<Data>).data as Data
  }

  return {
    start,
    startInBackground,
    run,
    signIn: () => run('auth login', { username: 'admin', password: ADMIN_PASSWORD }),
  }
}
