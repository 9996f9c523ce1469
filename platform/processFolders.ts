import { mkdtempSync, readdirSync } from 'node:fs'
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
