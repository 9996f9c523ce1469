import { renameSync } from 'node:fs'
import { dirname } from 'node:path'
import { flushFolder } from './fileTree.ts'
import { retryWhileRead } from './retryWhileBusy.ts'

/** Renames a file or folder and returns once the new name is on the disk. */
export function renameEntry(fromPath: string, toPath: string): void {
  retryWhileRead(() => renameSync(fromPath, toPath))
  flushFolder(dirname(toPath))
}
