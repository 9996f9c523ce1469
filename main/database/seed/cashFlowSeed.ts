import type { DatabaseSync } from 'node:sqlite'
import { nestedTransaction } from '../nestedTransaction.ts'
import { DEFAULT_CASH_FLOW_ITEMS } from './cashFlowItems.ts'
import { getCashFlowMappingTemplates } from './cashFlowMappings.ts'

/** Gives a ledger the built-in cash-flow items. An item whose code it already has stays as it is. */
export function seedCashFlowItemsForLedger(db: DatabaseSync, ledgerId: number): void {
  const insert = db.prepare(
    `INSERT OR IGNORE INTO cash_flow_items (ledger_id, code, name, category, direction, is_system)
     VALUES (?, ?, ?, ?, ?, 1)`,
  )
  nestedTransaction(db, () => {
    for (const { code, name, category, direction } of DEFAULT_CASH_FLOW_ITEMS) {
      insert.run(ledgerId, code, name, category, direction)
    }
  })
}

/**
 * Gives a ledger the mapping rules of its standard, as far as it has their subjects and items. A rule that it
 * already has for the same subjects and direction stays as it is.
 */
export function seedCashFlowMappingsForLedger(
  db: DatabaseSync,
  ledgerId: number,
  standardType = 'enterprise',
): void {
  const insert = db.prepare(
    `INSERT OR IGNORE INTO cash_flow_mappings
       (ledger_id, subject_code, counterpart_subject_code, entry_direction, cash_flow_item_id)
     VALUES (?, ?, ?, ?, ?)`,
  )
  nestedTransaction(db, () => {
    const itemIds = new Map(
      db
        .prepare('SELECT code, id FROM cash_flow_items WHERE ledger_id = ?')
        .all(ledgerId)
        .map((item) => [item.code, item.id]),
    )
    const subjectCodes = new Set(
      db
        .prepare('SELECT code FROM subjects WHERE ledger_id = ?')
        .all(ledgerId)
        .map((subject) => subject.code),
    )
    for (const template of getCashFlowMappingTemplates(standardType)) {
      const { subjectCode, counterpartSubjectCode, entryDirection, cashFlowItemCode } = template
      const itemId = itemIds.get(cashFlowItemCode)
      if (itemId === undefined) continue
      if (!subjectCodes.has(subjectCode) || !subjectCodes.has(counterpartSubjectCode)) continue
      insert.run(ledgerId, subjectCode, counterpartSubjectCode, entryDirection, itemId)
    }
  })
}
