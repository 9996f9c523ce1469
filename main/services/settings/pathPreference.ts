import { dirname, extname, join, resolve } from 'node:path'
import type { DatabaseSync } from 'node:sqlite'
import { findSystemSetting, writeSystemSetting } from './systemSettings.ts'

export interface ExportPlace {
  /** The settings that may remember its folder; the first is its own. */
  keys: readonly [string, ...string[]]
  /** Among the user's documents, when they don't. */
  defaultFolder: string
}

/** Where a kind of export goes until the user has chosen another place. */
export function getDefaultExportFolder(documentsPath: string, name: string): string {
  return join(documentsPath, 'Zelk Accounting', name)
}

/** The folder that was last used for a kind of export or import, null when none is stored. */
export function getPathPreference(db: DatabaseSync, key: string): string | null {
  return findSystemSetting(db, key) ?? null
}

/** The first folder that is stored under one of the keys. */
export function getPathPreferenceWithFallback(db: DatabaseSync, keys: readonly string[]): string | null {
  for (const key of keys) {
    const folder = getPathPreference(db, key)
    if (folder) return folder
  }
  return null
}

/** Where an export starts: in the first folder that one of the keys remembers, else in its default one. */
export function getExportFolder(
  db: DatabaseSync,
  documentsPath: string,
  { keys, defaultFolder }: ExportPlace,
): string {
  return getPathPreferenceWithFallback(db, keys) ?? getDefaultExportFolder(documentsPath, defaultFolder)
}

/** Remembers the folder of a chosen file, or a chosen folder itself. A name with an extension is a file's. */
export function rememberPathPreference(db: DatabaseSync, key: string, targetPath: string): void {
  writeSystemSetting(db, key, extname(targetPath) ? dirname(targetPath) : targetPath)
}

/** Remembers the folder of a file that was written, whatever its name looks like and wherever the process stood. */
export function rememberFolderOf(db: DatabaseSync, key: string, filePath: string): void {
  writeSystemSetting(db, key, dirname(resolve(filePath)))
}
