import { linkSync, statSync, unlinkSync } from 'node:fs'
import { findEntryAt } from './possiblePath.ts'
import { renameEntry } from './renameEntry.ts'

/** How the systems refuse a hard link on a memory stick or a network drive. */
const NO_HARD_LINKS = ['EPERM', 'ENOTSUP', 'ENOSYS', 'EISDIR', 'EINVAL']

/** Whether anything stands at the path, be it a link that leads nowhere. */
export function pathExists(path: string): boolean {
  return findEntryAt(path) !== undefined
}

/** Links are followed. False also for a path that can't be looked at. */
export function isRegularFile(path: string): boolean {
  return findLinkedEntry(path)?.isFile() ?? false
}

export function isDirectory(path: string): boolean {
  return findLinkedEntry(path)?.isDirectory() ?? false
}

/** Whether both paths lead to one and the same regular file. */
export function isSameFile(firstPath: string, secondPath: string): boolean {
  const [first, second] = [firstPath, secondPath].map(findEntryAt)
  return Boolean(first?.isFile() && second?.isFile() && first.dev === second.dev && first.ino === second.ino)
}

/**
 * Moves a file to a place that must be free. A hard link never replaces anything, whatever another program
 * does at the same moment; where there are none, a rename must do. The place may hold this very file
 * already, from an attempt that was cut off.
 */
export function moveFileToFreePlace(fromPath: string, toPath: string): void {
  try {
    linkSync(fromPath, toPath)
  } catch (error) {
    const { code = '' } = error as NodeJS.ErrnoException
    if (NO_HARD_LINKS.includes(code) && !pathExists(toPath)) {
      renameEntry(fromPath, toPath)
      return
    }
    if (code !== 'EEXIST' || !isSameFile(fromPath, toPath)) throw error
  }
  unlinkSync(fromPath)
}

function findLinkedEntry(path: string) {
  try {
    return statSync(path)
  } catch {
    return undefined
  }
}
