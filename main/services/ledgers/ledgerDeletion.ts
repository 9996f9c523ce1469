import type { DatabaseSync } from 'node:sqlite'
import { nestedTransaction } from '../../database/nestedTransaction.ts'
import { withEntryItemIndexes } from './entryItemIndexes.ts'

/**
 * Removes a ledger with everything that belongs to it. The operation log, the lists of backups and archives and
 * the electronic vouchers stay. Users who had been granted the ledger are signed out.
 */
export function deleteLedger(db: DatabaseSync, ledgerId: number): void {
  nestedTransaction(db, () => {
    // The schema keeps an auxiliary item as long as a subject is bound to it.
    db.prepare(
      `DELETE FROM subject_auxiliary_custom_items
       WHERE subject_id IN (SELECT id FROM subjects WHERE ledger_id = ?)`,
    ).run(ledgerId)
    withEntryItemIndexes(db, () => db.prepare('DELETE FROM ledgers WHERE id = ?').run(ledgerId))
  })
}
