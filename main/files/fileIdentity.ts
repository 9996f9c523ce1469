import { linkSync, lstatSync, unlinkSync } from 'node:fs'

/** Whether anything stands at the path, be it a link that leads nowhere. */
export function pathExists(path: string): boolean {
  return lstatSync(path, { throwIfNoEntry: false }) !== undefined
}

/** Whether both paths lead to one and the same regular file. */
export function isSameFile(firstPath: string, secondPath: string): boolean {
  const [first, second] = [firstPath, secondPath].map((path) =>
    lstatSync(path, { bigint: true, throwIfNoEntry: false }),
  )
  return Boolean(first?.isFile() && second?.isFile() && first.dev === second.dev && first.ino === second.ino)
}

/**
 * Moves a file to a place that must be free. A hard link never replaces anything, whatever another program
 * does at the same moment. The place may hold this very file already, from an attempt that was cut off.
 */
export function moveFileToFreePlace(fromPath: string, toPath: string): void {
  try {
    linkSync(fromPath, toPath)
  } catch (error) {
    const isTaken = (error as NodeJS.ErrnoException).code === 'EEXIST'
    if (!isTaken || !isSameFile(fromPath, toPath)) throw error
  }
  unlinkSync(fromPath)
}
