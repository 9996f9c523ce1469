import { accessSync, constants, linkSync, statSync, unlinkSync } from 'node:fs'
import { NO_HARD_LINKS } from '../runtime/explainError.ts'
import { findEntryAt } from './possiblePath.ts'
import { renameEntry } from './renameEntry.ts'

/** Whether anything stands at the path, be it a link that leads nowhere. */
export function pathExists(path: string): boolean {
  return findEntryAt(path) !== undefined
}

/**
 * Whether something stands at the path, links followed. Fails where the user may not look at it or read it: that is no
 * proof that it is missing or damaged.
 */
export function isReadable(path: string): boolean {
  try {
    accessSync(path, constants.R_OK)
    return true
  } catch (error) {
    if (['EACCES', 'EPERM'].includes((error as NodeJS.ErrnoException).code ?? '')) throw error
    return false
  }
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
