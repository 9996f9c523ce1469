import { renameSync } from 'node:fs'
import { dirname } from 'node:path'
import { flushFolder } from './fileTree.ts'
import { retryWhileBusy } from './retryWhileBusy.ts'

const WAIT_MS = 5000

/**
 * Renames a file or folder and returns once the new name is on the disk. On Windows a virus scanner that still
 * reads a new file bars the renaming of every folder above it, mostly for less than a second.
 */
export function renameEntry(fromPath: string, toPath: string): void {
  const waitMs = process.platform === 'win32' ? WAIT_MS : 0
  retryWhileBusy(waitMs, () => renameSync(fromPath, toPath), isBarred)
  flushFolder(dirname(toPath))
}

function isBarred(error: unknown): boolean {
  return ['EACCES', 'EPERM', 'EBUSY'].includes((error as NodeJS.ErrnoException).code ?? '')
}
