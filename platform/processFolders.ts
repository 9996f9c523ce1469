import { lstatSync, mkdtempSync, readdirSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

/** A temporary folder whose name tells which process it belongs to, so that nobody removes one that is in use. */
export function createProcessFolder(prefix: string): string {
  return mkdtempSync(join(tmpdir(), `${prefix}${process.pid}-`))
}

/** What processes left behind that were killed. */
export function listAbandonedFolders(prefix: string): string[] {
  return listTemporaryNames()
    .filter((name) => name.startsWith(prefix) && !isRunning(Number.parseInt(name.slice(prefix.length), 10)))
    .map((name) => join(tmpdir(), name))
    .filter(isPrivateFolder)
}

/**
 * Every user of the machine can make folders among the temporary files. One that somebody else can write to could have
 * its parts exchanged for links while it is removed, and take the books with it.
 */
export function isPrivateFolder(path: string): boolean {
  try {
    const entry = lstatSync(path)
    // Windows gives each user a temporary folder of their own, and tells neither owner nor rights this way.
    if (!process.getuid) return entry.isDirectory()
    return entry.isDirectory() && entry.uid === process.getuid() && (entry.mode & 0o022) === 0
  } catch {
    return false
  }
}

function listTemporaryNames(): string[] {
  try {
    return readdirSync(tmpdir())
  } catch {
    // Some systems let nobody list the temporary folder.
    return []
  }
}

function isRunning(pid: number): boolean {
  // Zero would ask after our own group.
  if (!(pid > 0)) return false
  try {
    return process.kill(pid, 0)
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'EPERM'
  }
}
