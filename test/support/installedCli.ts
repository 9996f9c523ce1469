import { execFileSync, spawn, spawnSync } from 'node:child_process'
import { resolve } from 'node:path'
import { onTestFinished } from 'vitest'
import type { CommandResult } from '../../main/commands/framework/types.ts'
import { ADMIN_PASSWORD, createAppData } from './desktop.ts'

const root = resolve(import.meta.dirname, '../..')
const isWindows = process.platform === 'win32'

/** The built `bin/zelkacc` on an installation of its own, as a script would use it. */
export function openInstalledCli(appData = createAppData()) {
  execFileSync(process.execPath, [resolve(root, 'scripts/prepare.mjs')], {
    stdio: ['ignore', 'ignore', 'inherit'],
  })
  const env = {
    ...process.env,
    NODE_OPTIONS: '',
    XDG_CONFIG_HOME: appData,
    APPDATA: appData,
    HOME: appData,
    ZELKACC_INITIAL_ADMIN_PASSWORD: ADMIN_PASSWORD,
  }
  const launcher = resolve(root, 'bin', isWindows ? 'zelkacc.cmd' : 'zelkacc')
  const start = (words: string[], input = '') =>
    spawnSync(launcher, words, { env, input, encoding: 'utf8', shell: isWindows, maxBuffer: Infinity })

  /** It ends with the test at the latest. */
  function startInBackground(words: string[]) {
    const child = spawn(launcher, words, { env, shell: isWindows })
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
