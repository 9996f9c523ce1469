import fs from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'

const CHANGES = [
  'copyFileSync',
  'fsyncSync',
  'linkSync',
  'mkdirSync',
  'mkdtempSync',
  'openSync',
  'renameSync',
  'rmSync',
  'rmdirSync',
  'unlinkSync',
  'writeFileSync',
  'writeSync',
] as const

/**
 * Runs the action as if the process were killed after that many changes of files: from then on every change
 * fails, clean-up included. Says whether the action got that far.
 */
export function crashAfterChanges(count: number, action: () => void): boolean {
  let left = count
  let crashed = false
  const stopWatching = watchFileChanges(() => {
    crashed ||= left === 0
    if (crashed) throw new Error('the process was killed')
    left -= 1
  })
  try {
    action()
  } catch (error) {
    if (!crashed) throw error
  } finally {
    stopWatching()
  }
  return crashed
}

/** Calls the listener before each change of a file, until the returned function is called. */
export function watchFileChanges(listener: (change: (typeof CHANGES)[number]) => void): () => void {
  const originals = CHANGES.map((name) => [name, fs[name]] as const)
  for (const [name, original] of originals) {
    Object.assign(fs, {
      [name]: (...values: unknown[]) => {
        listener(name)
        return (original as (...values: unknown[]) => unknown)(...values)
      },
    })
  }
  syncBuiltinESMExports()
  return () => {
    for (const [name, original] of originals) Object.assign(fs, { [name]: original })
    syncBuiltinESMExports()
  }
}
