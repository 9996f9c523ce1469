import type { DatabaseSync } from 'node:sqlite'
import { prepareOnce } from '../../database/prepareOnce.ts'

/** Settings that hold for all users and ledgers, each a text under its key. */

export function findSystemSetting(db: DatabaseSync, key: string): string | undefined {
  const row = prepareOnce(db, 'SELECT value FROM system_settings WHERE key = ?').get(key)
  return row?.value as string | undefined
}

export function writeSystemSetting(db: DatabaseSync, key: string, value: string): void {
  db.prepare(
    `INSERT INTO system_settings (key, value) VALUES (?, ?)
     ON CONFLICT (key) DO UPDATE SET value = excluded.value, updated_at = datetime('now')`,
  ).run(key, value)
}

/** Answers whether the setting existed. */
export function deleteSystemSetting(db: DatabaseSync, key: string): boolean {
  return db.prepare('DELETE FROM system_settings WHERE key = ?').run(key).changes > 0
}
