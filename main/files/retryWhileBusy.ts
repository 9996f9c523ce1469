import { isSqliteBusy } from '../runtime/sqliteErrors.ts'

const PAUSE_MS = 10
const READER_WAIT_MS = 5000

/**
 * Repeats an action that fails because another process holds a lock, for at most the given time. For the
 * moments in which SQLite's own busy timeout does not wait, and for files that others keep open.
 */
export function retryWhileBusy<Result>(
  waitMs: number,
  action: () => Result,
  isBusy: (error: unknown) => boolean = isSqliteBusy,
): Result {
  const deadline = performance.now() + waitMs
  for (;;) {
    try {
      return action()
    } catch (error) {
      if (!isBusy(error) || performance.now() >= deadline) throw error
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, PAUSE_MS)
    }
  }
}

/**
 * Moves or removes a file or folder. On Windows a virus scanner that still reads a new file bars that, for every folder
 * above it too, mostly for less than a second.
 */
export function retryWhileRead(change: () => void): void {
  retryWhileBusy(process.platform === 'win32' ? READER_WAIT_MS : 0, change, isBarred)
}

function isBarred(error: unknown): boolean {
  return ['EACCES', 'EPERM', 'EBUSY'].includes((error as NodeJS.ErrnoException).code ?? '')
}
