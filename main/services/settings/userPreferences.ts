/*
 * Reads, writes and deletes the texts in user_preferences, where a user and a key together
 * identify a row.
 */
import type { DatabaseSync } from 'node:sqlite'

/** Settings that each user keeps for themselves, each a text under its key. */

export function listUserPreferences(db: DatabaseSync, userId: number): Record<string, string> {
  const rows = db.prepare('SELECT key, value FROM user_preferences WHERE user_id = ?').all(userId)
  return Object.fromEntries(rows.map(({ key, value }) => [key, value]))
}

export function writeUserPreference(db: DatabaseSync, userId: number, key: string, value: string): void {
  db.prepare(
    `INSERT INTO user_preferences (user_id, key, value) VALUES (?, ?, ?)
     ON CONFLICT (user_id, key) DO UPDATE SET value = excluded.value, updated_at = datetime('now')`,
  ).run(userId, key, value)
}

/** Writes what differs from the stored preferences and answers the keys of that. */
export function updateUserPreferences(
  db: DatabaseSync,
  userId: number,
  preferences: Record<string, string>,
): string[] {
  const stored = listUserPreferences(db, userId)
  // A key without a row reads as undefined and so counts as changed; stored keys that the caller
  // leaves out stay as they are.
  const changed = Object.entries(preferences).filter(([key, value]) => stored[key] !== value)
  for (const [key, value] of changed) writeUserPreference(db, userId, key, value)
  return changed.map(([key]) => key)
}

export function deleteUserPreference(
  db: DatabaseSync,
  userId: number,
  key: string,
  { whileItIs }: { whileItIs?: string } = {},
): void {
  // Without whileItIs, coalesce(NULL, value) is the row's own value and the row goes whatever it
  // holds. With it, the comparison and the delete are one statement, so a text written in between
  // is not lost.
  db.prepare('DELETE FROM user_preferences WHERE user_id = ? AND key = ? AND value = coalesce(?, value)').run(
    userId,
    key,
    whileItIs ?? null,
  )
}
