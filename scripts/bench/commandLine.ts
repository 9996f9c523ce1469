import { spawnSync } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import type { Measurement } from './all.ts'
import { median } from './median.ts'

const ROUNDS = 20
const LINES = 10
const isWindows = process.platform === 'win32'
const launcher = resolve(import.meta.dirname, '../../bin', isWindows ? 'zelkacc.cmd' : 'zelkacc')

/** A command line starts a process for every command: what that costs beside the bare runtime. */
export async function run(): Promise<Measurement[]> {
  const appData = mkdtempSync(join(tmpdir(), 'bench-command-line-'))
  const env = {
    ...process.env,
    XDG_CONFIG_HOME: appData,
    APPDATA: appData,
    HOME: appData,
    ZELKACC_INITIAL_ADMIN_PASSWORD: 'bench',
  }
  const start = (file: string, words: string[], input = '') => {
    const startedAt = performance.now()
    const { status, stderr } = spawnSync(file, words, { env, input, shell: isWindows && file === launcher })
    if (status !== 0) throw new Error(`${file} ${words.join(' ')}: ${stderr}`)
    return performance.now() - startedAt
  }
  try {
    start(launcher, ['auth', 'login', '--username', 'admin', '--password', 'bench'])
    const rounds = Array.from({ length: ROUNDS }, () => ({
      bare: start(process.execPath, ['--eval', '0']),
      command: start(launcher, ['auth', 'list-users']),
    }))
    const bareMs = median(rounds.map(({ bare }) => bare))
    const commandMs = median(rounds.map(({ command }) => command))
    const typedMs =
      median(
        Array.from(
          { length: 5 },
          () => start(launcher, [], 'auth list-users\n'.repeat(LINES)) - start(launcher, []),
        ),
      ) / LINES
    return [
      {
        name: 'zelkacc auth list-users on empty books, beside a bare start of the runtime',
        ratio: commandMs / bareMs,
        limit: 2.5,
        detail: `${commandMs.toFixed(0)} ms beside ${bareMs.toFixed(0)} ms`,
      },
      {
        name: 'the same command typed in the shell, beside zelkacc with words',
        ratio: typedMs / commandMs,
        limit: 1.3,
        detail: `${typedMs.toFixed(0)} ms beside ${commandMs.toFixed(0)} ms`,
      },
    ]
  } finally {
    rmSync(appData, { recursive: true })
  }
}
