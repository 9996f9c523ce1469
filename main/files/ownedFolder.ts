import { lstatSync, readdirSync, readFileSync, rmdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'

const OWNER_FILE_NAME = 'owner'

/**
 * Whether the folder carries this application's owner marker. A folder in which nothing stands yet but an
 * empty marker was cut off at its creation: it is ours too, and holds nothing to lose.
 */
export function isOwnedFolder(folderPath: string, ownerText: string): boolean {
  const entries = readdirSync(folderPath)
  if (entries.length === 0) return true
  const owner = readOwner(folderPath)
  return owner === ownerText || (owner === '' && entries.length === 1)
}

/** Removes a folder of which every entry is known, and says whether it could. The marker goes last. */
export function removeOwnedFolder(folderPath: string, knownNames: readonly string[]): boolean {
  const entries = readdirSync(folderPath).filter((name) => name !== OWNER_FILE_NAME)
  if (!entries.every((name) => knownNames.includes(name))) return false
  for (const name of entries) rmSync(join(folderPath, name), { recursive: true })
  rmSync(join(folderPath, OWNER_FILE_NAME), { force: true })
  rmdirSync(folderPath)
  return true
}

function readOwner(folderPath: string): string | undefined {
  const path = join(folderPath, OWNER_FILE_NAME)
  return lstatSync(path, { throwIfNoEntry: false })?.isFile() ? readFileSync(path, 'utf8') : undefined
}
