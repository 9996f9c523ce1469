import { spawnSync } from 'node:child_process'
import { buildInstalledEnvironment, LAUNCHER } from '../../../test/support/launcher.ts'
import { createBenchFolder } from './benchFolder.ts'

/** The built `bin/zelkacc` on new books, with the administrator signed in. Whatever fails throws. */
export function openBenchCli() {
  const appDataPath = createBenchFolder()
  const env = buildInstalledEnvironment(appDataPath, 'bench')

  /** Answers what the program has printed. */
  function start(file: string, words: string[], input = ''): string {
    const shell = process.platform === 'win32' && file === LAUNCHER
    const { status, stdout, stderr } = spawnSync(file, words, { env, input, shell, encoding: 'utf8' })
    if (status !== 0) throw new Error(`${file} ${words.join(' ')}: ${stderr}`)
    return stdout
  }
  const zelkacc = (line: string, ...more: string[]) => start(LAUNCHER, [...line.split(' '), ...more])

  zelkacc('auth login --username admin --password bench')
  return { appDataPath, start, zelkacc, startBareRuntime: () => start(process.execPath, ['--eval', '0']) }
}
