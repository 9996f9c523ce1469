import { spawn } from 'node:child_process'
import { constants } from 'node:os'
import { projectRoot } from './runtime.mjs'

const SIGNALS = ['SIGINT', 'SIGTERM', 'SIGHUP']

/**
 * Runs a program to its end and gives back its exit code. A signal that ends this process ends the program first, so
 * that no installation or test goes on by itself; one that `endsAtOnce` is not asked to tidy up.
 *
 * @param {string} command
 * @param {readonly string[]} words
 * @param {import('node:child_process').SpawnOptions & { onOutput?: (text: string) => void, endsAtOnce?: boolean }} options
 * @returns {Promise<number>}
 */
export function run(command, words, { onOutput, endsAtOnce = false, ...options } = {}) {
  return new Promise((done, fail) => {
    const child = spawn(command, words, { cwd: projectRoot, stdio: 'inherit', ...options })
    let stoppedBy
    const stop = (signal) => {
      stoppedBy = signal
      child.kill(endsAtOnce ? 'SIGKILL' : signal)
    }
    for (const signal of SIGNALS) process.on(signal, stop)
    for (const stream of [child.stdout, child.stderr]) stream?.setEncoding('utf8').on('data', onOutput)
    child.once('error', fail)
    child.once('close', (code, signal) => {
      for (const name of SIGNALS) process.off(name, stop)
      if (stoppedBy) process.exit(128 + constants.signals[stoppedBy])
      done(code ?? 128 + constants.signals[signal])
    })
  })
}

/** Says what is being done, and every ten seconds that it still is. Standard output stays clean. */
export async function tellWhile(text, work) {
  const startedAt = Date.now()
  console.error(`${text}…`)
  const timer = setInterval(() => {
    console.error(`${text}，已用 ${Math.round((Date.now() - startedAt) / 1000)} 秒…`)
  }, 10_000)
  try {
    return await work()
  } finally {
    clearInterval(timer)
  }
}
