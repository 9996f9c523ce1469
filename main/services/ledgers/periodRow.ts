import type { DatabaseSync } from 'node:sqlite'

/** Gives a period its row, open, and answers whether it had none. A row that is there stays as it is. */
export function ensurePeriodRow(db: DatabaseSync, ledgerId: number, period: string): boolean {
  const insert = db.prepare(
    'INSERT INTO periods (ledger_id, period) VALUES (?, ?) ON CONFLICT (ledger_id, period) DO NOTHING',
  )
  return insert.run(ledgerId, period).changes > 0
}
