import { dirname, extname } from 'node:path'
import type { DatabaseSync } from 'node:sqlite'

/** The folder that was last used for a kind of export or import, null when none is stored. */
export function getPathPreference(db: DatabaseSync, key: string): string | null {
  const row = db.prepare('SELECT value FROM system_settings WHERE key = ?').get(key)
  return row ? (row.value as string) : null
}

/** The first folder that is stored under one of the keys. */
export function getPathPreferenceWithFallback(db: DatabaseSync, keys: readonly string[]): string | null {
  for (const key of keys) {
    const folder = getPathPreference(db, key)
    if (folder) return folder
  }
  return null
}

/** Remembers the folder of a chosen file, or a chosen folder itself. A name with an extension is a file's. */
export function rememberPathPreference(db: DatabaseSync, key: string, targetPath: string): void {
  const folder = extname(targetPath) ? dirname(targetPath) : targetPath
  db.prepare(
    `INSERT INTO system_settings (key, value, updated_at) VALUES (?, ?, datetime('now'))
     ON CONFLICT (key) DO UPDATE SET value = excluded.value, updated_at = excluded.updated_at`,
  ).run(key, folder)
}
