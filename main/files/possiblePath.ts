import { type BigIntStats, lstatSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { blameFile } from '../runtime/explainError.ts'

/** No system takes a longer name, and Windows says of one only that it finds nothing. */
const NAME_LENGTH = 255

/** Refuses a path at which nothing could be made, and makes nothing. */
export function assertPossiblePath(path: string): void {
  if (path.includes('\0')) throw new Error('路径不能含有空字符（NUL）')
  const missingNames: string[] = []
  let existing = path
  while (!lstatSync(existing, { throwIfNoEntry: false }) && dirname(existing) !== existing) {
    missingNames.push(basename(existing))
    existing = dirname(existing)
  }
  // A look-up ends at the first missing folder. So the disk that would hold the other names is asked for each.
  for (const name of missingNames) {
    if (name.length > NAME_LENGTH) throw new Error(`名称太长：${path}`)
    const probe = join(existing, name)
    try {
      lstatSync(probe, { throwIfNoEntry: false })
    } catch (error) {
      throw blameFile(error, path, probe)
    }
  }
}

/** What stands at the path itself, be it a link. Nothing stands at a path that cannot exist. */
export function findEntryAt(path: string): BigIntStats | undefined {
  if (path.includes('\0')) return undefined
  try {
    return lstatSync(path, { bigint: true, throwIfNoEntry: false })
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENAMETOOLONG') return undefined
    throw error
  }
}
