/*
 * Keeps the auxiliary items of a ledger: listing, loading, creating, changing and deleting them.
 * Text from outside is trimmed and checked before it reaches a statement, and a category must be
 * one of the known values. An item's ledger and category are set at creation and no update here
 * touches them.
 */
import type { DatabaseSync } from 'node:sqlite'
import type { AuxiliaryItemRow } from '../../../shared/contracts/requests/auxiliary.ts'
import type { AuxiliaryCategory } from '../../../shared/subjects/auxiliaryCategories.ts'
import { loadLedger } from '../ledgers/ledgerCatalog.ts'
import { normalizeAuxiliaryCategories, normalizeText } from './accountFields.ts'

const ITEM_COLUMNS = 'id, ledger_id, category, code, name, created_at'

/** A ledger's items by category and code, or those of one category. */
export function listAuxiliaryItems(
  db: DatabaseSync,
  ledgerId: number,
  category?: string,
): AuxiliaryItemRow[] {
  loadLedger(db, ledgerId)
  // Null stands for no filter: it makes the first half of the OR true for every row, so one
  // statement serves both cases.
  const wanted = category === undefined ? null : normalizeCategory(category)
  return db
    .prepare(
      `SELECT ${ITEM_COLUMNS} FROM auxiliary_items
       WHERE ledger_id = :ledgerId AND (:wanted IS NULL OR category = :wanted) ORDER BY category, code`,
    )
    .all({ ledgerId, wanted }) as unknown as AuxiliaryItemRow[]
}

export function loadAuxiliaryItem(db: DatabaseSync, id: number): AuxiliaryItemRow {
  const item = db.prepare(`SELECT ${ITEM_COLUMNS} FROM auxiliary_items WHERE id = ?`).get(id)
  if (!item) throw new Error('辅助账不存在')
  return item as unknown as AuxiliaryItemRow
}

export function createAuxiliaryItem(
  db: DatabaseSync,
  input: { ledgerId: number; category: string; code: string; name: string },
): number {
  loadLedger(db, input.ledgerId)
  const category = normalizeCategory(input.category)
  const code = normalizeText(input.code, '辅助账编码')
  const name = normalizeText(input.name, '辅助账名称')
  const { lastInsertRowid } = db
    .prepare('INSERT INTO auxiliary_items (ledger_id, category, code, name) VALUES (?, ?, ?, ?)')
    .run(input.ledgerId, category, code, name)
  return Number(lastInsertRowid)
}

/** What is absent stays as it is. */
export function updateAuxiliaryItem(
  db: DatabaseSync,
  { id, code, name }: { id: number; code?: string; name?: string },
): void {
  // Loading first makes an unknown id fail instead of updating nothing, and supplies the values
  // for absent fields. A blank code or name is not absent and is refused.
  const item = loadAuxiliaryItem(db, id)
  db.prepare('UPDATE auxiliary_items SET code = ?, name = ? WHERE id = ?').run(
    normalizeText(code ?? item.code, '辅助账编码'),
    normalizeText(name ?? item.name, '辅助账名称'),
    id,
  )
}

/** The schema itself keeps an item to which a subject is bound. */
export function deleteAuxiliaryItem(db: DatabaseSync, id: number): void {
  // One voucher entry is enough to refuse the deletion. An id that does not exist passes this
  // check and deletes nothing, without an error.
  const entry = db.prepare('SELECT 1 FROM voucher_entries WHERE auxiliary_item_id = ? LIMIT 1').get(id)
  if (entry) throw new Error('该辅助账已被凭证使用，无法删除')
  db.prepare('DELETE FROM auxiliary_items WHERE id = ?').run(id)
}

/**
 * An unknown category already throws inside the list check. A blank one is dropped there and
 * leaves an empty list, which is why the result is tested again.
 */
function normalizeCategory(text: string): AuxiliaryCategory {
  const [category] = normalizeAuxiliaryCategories([text])
  if (!category) throw new Error('辅助项类别不合法')
  return category
}
