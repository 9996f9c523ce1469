/*
 * Reads ledgers and their period rows for the rest of the program and writes nothing. The ledger
 * queries share one column list, so a row has the same shape whether it comes from the list or by
 * its id. A lookup by id comes in two forms: one hands back undefined for an unknown ledger, the
 * other builds on it and throws.
 */
import type { DatabaseSync } from 'node:sqlite'
import type { LedgerRow, PeriodRow } from '../../../shared/contracts/requests/ledger.ts'
import { prepareOnce } from '../../database/prepareOnce.ts'

const LEDGER_COLUMNS =
  'id, name, standard_type, taxpayer_identification_number, start_period, current_period, created_at'

/** The ledgers that a user may open, newest first: all of them for an administrator. */
export function listAccessibleLedgers(
  db: DatabaseSync,
  { userId, isAdmin }: { userId: number; isAdmin: boolean },
): LedgerRow[] {
  // node:sqlite binds no booleans, so isAdmin goes in as 1 or 0. With 1 the condition holds for
  // each row and grants no longer matter.
  return db
    .prepare(
      `SELECT ${LEDGER_COLUMNS} FROM ledgers
       WHERE :isAdmin OR id IN (SELECT ledger_id FROM user_ledger_permissions WHERE user_id = :userId)
       ORDER BY created_at DESC, id DESC`,
    )
    .all({ userId, isAdmin: Number(isAdmin) }) as unknown as LedgerRow[]
}

export function findLedger(db: DatabaseSync, ledgerId: number): LedgerRow | undefined {
  const query = prepareOnce(db, `SELECT ${LEDGER_COLUMNS} FROM ledgers WHERE id = ?`)
  return query.get(ledgerId) as LedgerRow | undefined
}

export function loadLedger(db: DatabaseSync, ledgerId: number): LedgerRow {
  const ledger = findLedger(db, ledgerId)
  if (!ledger) throw new Error('账套不存在')
  return ledger
}

/** The periods that have a row, in order. Every other one is open. */
export function listLedgerPeriods(db: DatabaseSync, ledgerId: number): PeriodRow[] {
  return db
    .prepare(
      'SELECT id, ledger_id, period, is_closed, closed_at FROM periods WHERE ledger_id = ? ORDER BY period',
    )
    .all(ledgerId) as unknown as PeriodRow[]
}
