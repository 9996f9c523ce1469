import { lstatSync, mkdtempSync, readdirSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { writeDurable } from '../durableFile.ts'
import { isOwnedFolder, removeOwnedFolder } from '../ownedFolder.ts'
import { settleSwitch } from './databaseSwitchRecovery.ts'
import { withDatabaseReplacementLock } from './switchLock.ts'

const OWNER_TEXT = 'zelk-import-staging-v1'
const STAGING_NAMES = ['assets', 'package', 'migration-backups']

/**
 * Gives the action a folder of its own beside the books, for what an import prepares, and removes it
 * afterwards. Nobody else has the books open meanwhile.
 */
export function withDatabaseImportStaging<Result>(
  databasePath: string,
  action: (stagingPath: string) => Result,
): Result {
  return withDatabaseReplacementLock(databasePath, () => {
    settleSwitch(databasePath)
    removeImportStaging(databasePath)
    const staging = mkdtempSync(stagingPrefix(databasePath))
    let result: Result
    try {
      writeDurable(join(staging, 'owner'), OWNER_TEXT)
      result = action(staging)
    } catch (error) {
      removeAfterFailure(databasePath, { staging, error })
      throw error
    }
    try {
      removeImportStaging(databasePath)
    } catch {
      // The import is done; the next opening of the books removes the folder.
    }
    return result
  })
}

/** The folders that interrupted imports left beside the books. */
export function listImportStaging(databasePath: string): string[] {
  const prefix = stagingPrefix(databasePath)
  return readdirSync(dirname(databasePath))
    .map((name) => join(dirname(databasePath), name))
    .filter((path) => path.startsWith(prefix))
}

/** Removes them; a folder that holds anything unknown stays and stops the caller. */
export function removeImportStaging(databasePath: string): void {
  for (const folder of listImportStaging(databasePath)) {
    if (!lstatSync(folder).isDirectory()) throw new Error('导入暂存路径不是目录，已保留')
    if (!isOwnedFolder(folder, OWNER_TEXT)) throw new Error('导入暂存目录所有权未知，已保留')
    if (!removeOwnedFolder(folder, STAGING_NAMES)) throw new Error('导入暂存目录含未知文件，已保留')
  }
}

function stagingPrefix(databasePath: string): string {
  return join(dirname(databasePath), `${basename(databasePath)}.import-staging-`)
}

function removeAfterFailure(databasePath: string, failure: { staging: string; error: unknown }): void {
  try {
    removeImportStaging(databasePath)
  } catch (removalError) {
    throw new AggregateError([failure.error, removalError], `导入失败，暂存目录待恢复：${failure.staging}`)
  }
}
