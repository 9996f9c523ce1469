import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { resolve } from 'node:path'
import { onTestFinished } from 'vitest'

const root = resolve(import.meta.dirname, '../..')

export interface SecondProcess {
  /** Resolves once the process has called `ready()`; fails with what it printed when it ends before. */
  ready: Promise<void>
  /** Resolves with all that the process printed, once it has ended. */
  ended: Promise<string>
  kill(): Promise<void>
}

/** What the code of a second process can use beside its own imports. */
const PRELUDE = `
  import { chownSync as changeOwner, existsSync as fileExists } from 'node:fs'
  const parent = process.ppid
  const ready = () => process.send('ready')
  const sleep = (ms) => Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, ms)
  const waitForFile = (path) => {
    while (!fileExists(path)) process.ppid === parent ? sleep(1) : process.exit()
  }
  const dropRootRights = (ownPaths) => {
    if (process.getuid?.() !== 0) return
    for (const path of ownPaths) changeOwner(path, 65534, 65534)
    process.setuid(65534)
  }
  process.on('disconnect', () => process.exit())`

/**
 * Runs a piece of a module in a process of its own, for tests of locks and crashes; it ends with the test. The
 * code imports the application's files by their paths from the project folder, such as
 * './main/files/databaseSwitch/switchLock.ts', and calls `ready()` when the test may go on. `sleep(ms)` and `waitForFile(path)`
 * stop it without using the processor. `dropRootRights(ownPaths)` makes an ordinary user of root, from whom no
 * file is protected; the given files and folders become his.
 */
export function startSecondProcess(code: string, env: NodeJS.ProcessEnv = {}): SecondProcess {
  const child = spawn(process.execPath, ['--input-type=module', '--eval', `${PRELUDE}\n${code}`], {
    cwd: root,
    env: { ...process.env, NODE_OPTIONS: '', ...env },
    stdio: ['ignore', 'pipe', 'pipe', 'ipc'],
  })
  onTestFinished(() => void child.kill('SIGKILL'))
  let output = ''
  child.stdout!.on('data', (data) => (output += data))
  child.stderr!.on('data', (data) => (output += data))
  const ended = once(child, 'close').then(() => output)
  const ready = Promise.race([
    once(child, 'message').then(() => {}),
    ended.then((text) => Promise.reject(new Error(`the second process has ended: ${text}`))),
  ])
  ready.catch(() => {})
  return {
    ready,
    ended,
    async kill() {
      child.kill('SIGKILL')
      await ended
    },
  }
}
