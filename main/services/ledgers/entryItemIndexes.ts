import type { DatabaseSync } from 'node:sqlite'

/**
 * Runs deletions of auxiliary or cash-flow items. For each item that goes, SQLite looks for voucher entries that
 * still name it. The schema has no index for that, so every item would cost a pass over all entries of all
 * ledgers. These indexes live only as long as the deletion: the caller's transaction never commits them.
 */
export function withEntryItemIndexes<Result>(db: DatabaseSync, operation: () => Result): Result {
  db.exec(`
    CREATE INDEX deletion_entry_auxiliary ON voucher_entries(auxiliary_item_id) WHERE auxiliary_item_id IS NOT NULL;
    CREATE INDEX deletion_entry_cash_flow ON voucher_entries(cash_flow_item_id) WHERE cash_flow_item_id IS NOT NULL`)
  const result = operation()
  db.exec('DROP INDEX deletion_entry_auxiliary; DROP INDEX deletion_entry_cash_flow')
  return result
}
