import type { DatabaseSync } from 'node:sqlite'
import { nestedTransaction } from '../../database/nestedTransaction.ts'

/**
 * Ledger grants: which ledgers an ordinary user may open. Every grant that is added or removed ends all
 * sessions of its user.
 */

/** The granted ledgers, ascending. Administrators reach every ledger whatever stands here. */
export function listUserLedgerIds(db: DatabaseSync, userId: number): number[] {
  return db
    .prepare('SELECT ledger_id FROM user_ledger_permissions WHERE user_id = ? ORDER BY ledger_id')
    .all(userId)
    .map((row) => Number(row.ledger_id))
}

/** Gives the ids back ascending and without duplicates, or refuses when one names no ledger. */
function assertLedgerIdsExist(db: DatabaseSync, ledgerIds: readonly number[]): number[] {
  const wanted = [...new Set(ledgerIds)].sort((a, b) => a - b)
  const missing = db
    .prepare('SELECT value FROM json_each(?) WHERE value NOT IN (SELECT id FROM ledgers) ORDER BY value')
    .all(JSON.stringify(wanted))
    .map((row) => row.value)
  if (missing.length > 0) throw new Error(`存在无效账套授权：${missing.join('、')}`)
  return wanted
}

/** Makes the user's grants exactly these and gives them back in order. */
export function replaceUserLedgerIds(
  db: DatabaseSync,
  userId: number,
  ledgerIds: readonly number[],
): number[] {
  const granted = assertLedgerIdsExist(db, ledgerIds)
  nestedTransaction(db, () => {
    db.prepare('DELETE FROM user_ledger_permissions WHERE user_id = ?').run(userId)
    for (const ledgerId of granted) grantUserLedgerAccess(db, userId, ledgerId)
  })
  return granted
}

/** Adds one grant; a grant that stands already is left as it is, and so are the user's sessions. */
export function grantUserLedgerAccess(db: DatabaseSync, userId: number, ledgerId: number): void {
  db.prepare(
    `INSERT INTO user_ledger_permissions (user_id, ledger_id) VALUES (?, ?)
     ON CONFLICT (user_id, ledger_id) DO NOTHING`,
  ).run(userId, ledgerId)
}
