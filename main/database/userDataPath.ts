import { basename, dirname } from 'node:path'

/** An installed application keeps its books in the folder "data" of the user data, a development run among them. */
export function deriveUserDataPathFromDatabasePath(databasePath: string): string {
  const folder = dirname(databasePath)
  return basename(folder).toLowerCase() === 'data' ? dirname(folder) : folder
}
