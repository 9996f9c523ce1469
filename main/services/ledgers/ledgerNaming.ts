import type { DatabaseSync } from 'node:sqlite'

export function normalizeLedgerName(name: string): string {
  return name.trim()
}

/**
 * Refuses a name that another ledger has. Nothing else keeps names apart, so this belongs into the write
 * transaction that stores the name.
 */
export function assertLedgerNameAvailable(db: DatabaseSync, name: string, excludeLedgerId?: number): void {
  const wanted = normalizeLedgerName(name)
  if (!wanted) throw new Error('账套名称不能为空')
  const other = db
    .prepare('SELECT 1 FROM ledgers WHERE name = ? AND id IS NOT ?')
    .get(wanted, excludeLedgerId ?? null)
  if (other) throw new Error('已存在同名账套，请使用其他名称')
}
