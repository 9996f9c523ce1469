import { type ChildProcess, spawn } from 'node:child_process'
import { constants } from 'node:os'

/** All processes that were started with one profile folder. */
export interface BrowserStarts {
  start(windowFlags: string[]): ChildProcess
  /** Ends them with all their helpers, without asking. */
  killAll(): void
}

export function createBrowserStarts(
  executable: string,
  { flags, env }: { flags: string[]; env: NodeJS.ProcessEnv },
): BrowserStarts {
  const running = new Set<ChildProcess>()
  endOnSignals()
  return {
    start(windowFlags) {
      // Each leads a group of its own, so that its helpers can be ended with it. The pipe ends it when we are killed.
      const child = spawn(executable, ['--remote-debugging-pipe', ...flags, ...windowFlags], {
        detached: process.platform !== 'win32',
        stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
        // The browser's own words, such as the menu of a text field, are Chinese where it knows them.
        env: { ...process.env, ...env, LANGUAGE: 'zh_CN:zh' },
      })
      running.add(child)
      child.stderr!.resume()
      return child.once('exit', () => {
        // Helpers outlive a killed browser for a moment, and go on writing.
        killWithHelpers(child)
        running.delete(child)
      })
    },
    killAll() {
      for (const child of running) killWithHelpers(child)
    },
  }
}

function killWithHelpers(child: ChildProcess): void {
  try {
    if (process.platform === 'win32') child.kill()
    else if (child.pid) process.kill(-child.pid, 'SIGKILL')
  } catch {
    // It has ended already.
  }
}

let endsOnSignals = false

/** A process that a signal ends would leave its browser's files behind, unless it ends by its own hand. */
function endOnSignals(): void {
  if (endsOnSignals) return
  endsOnSignals = true
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
    process.on(signal, () => {
      // Whoever else listens decides what the signal means.
      if (process.listenerCount(signal) === 1) process.exit(128 + constants.signals[signal])
    })
  }
}
