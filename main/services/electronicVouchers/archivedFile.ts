import { dirname } from 'node:path'
import { deriveUserDataPathFromDatabasePath } from '../../database/userDataPath.ts'
import { resolveContainedPath } from '../../files/containedPath.ts'
import { isRegularFile } from '../../files/fileIdentity.ts'

/** Where the documents lie that were received here, and those that came with an imported ledger. */
const STORES = ['electronic-vouchers', 'import-assets']

/**
 * Where the original of an electronic voucher lies now. Its record names the place of the receipt, which is another
 * one once the data folder has moved: to a new machine, from another system, or with a renamed user. Answers the
 * recorded path when the file is in neither place.
 */
export function locateArchivedFile(databasePath: string | null, storedPath: string): string {
  if (isRegularFile(storedPath) || !databasePath) return storedPath
  return findInStores(databasePath, storedPath) ?? storedPath
}

function findInStores(databasePath: string, storedPath: string): string | undefined {
  const names = storedPath.split(/[\\/]/)
  const start = names.findLastIndex((name, index) => index < names.length - 1 && STORES.includes(name))
  if (start < 0) return undefined
  const isImported = names[start] === 'import-assets'
  const folder = isImported ? dirname(databasePath) : deriveUserDataPathFromDatabasePath(databasePath)
  try {
    const path = resolveContainedPath(folder, names.slice(start).join('/'))
    return isRegularFile(path) ? path : undefined
  } catch {
    // No way inside the data folder: it leads up, through a link, or where nobody may look.
    return undefined
  }
}
