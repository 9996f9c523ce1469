/*
 * Settles what a subject is broken down by in two steps. Planning checks the requested categories
 * and items against the ledger and writes nothing; writing stores such a plan and does no checks
 * of its own, so a plan has to come first.
 */
import type { DatabaseSync } from 'node:sqlite'
import type { AuxiliaryCategory } from '../../../shared/subjects/auxiliaryCategories.ts'
import { nestedTransaction } from '../../database/nestedTransaction.ts'
import { normalizeAuxiliaryCategories } from './accountFields.ts'
import { listAuxiliaryItems } from './auxiliaryItems.ts'

/** What a subject is broken down by. */
export interface SubjectAuxiliary {
  categories: AuxiliaryCategory[]
  /** Empty exactly when `custom` is not among the categories. */
  customItemIds: number[]
}

export function planSubjectAuxiliary(
  db: DatabaseSync,
  ledgerId: number,
  categories: readonly string[],
  customItemIds: readonly number[] = [],
): SubjectAuxiliary {
  const normalized = normalizeAuxiliaryCategories(categories)
  // Item ids sent without `custom` are dropped unchecked, which keeps the two fields in step.
  if (!normalized.includes('custom')) return { categories: normalized, customItemIds: [] }
  const itemIds = normalizeCustomAuxiliaryItemIds(db, ledgerId, customItemIds)
  if (itemIds.length === 0) throw new Error('自定义辅助项至少选择一个明细')
  return { categories: normalized, customItemIds: itemIds }
}

/** Replaces all that the subject had. */
export function writeSubjectAuxiliary(
  db: DatabaseSync,
  subjectId: number,
  { categories, customItemIds }: SubjectAuxiliary,
): void {
  // One transaction spans both tables, so a failing insert does not leave the subject with half
  // its set-up.
  nestedTransaction(db, () => {
    db.prepare('DELETE FROM subject_auxiliary_categories WHERE subject_id = ?').run(subjectId)
    const enable = db.prepare('INSERT INTO subject_auxiliary_categories (subject_id, category) VALUES (?, ?)')
    for (const category of categories) enable.run(subjectId, category)

    db.prepare('DELETE FROM subject_auxiliary_custom_items WHERE subject_id = ?').run(subjectId)
    const bind = db.prepare(
      'INSERT INTO subject_auxiliary_custom_items (subject_id, auxiliary_item_id) VALUES (?, ?)',
    )
    for (const itemId of customItemIds) bind.run(subjectId, itemId)
  })
}

function normalizeCustomAuxiliaryItemIds(
  db: DatabaseSync,
  ledgerId: number,
  itemIds: readonly number[],
): number[] {
  // Each item is bound once, in order of first mention: [7, 3, 7] becomes [7, 3].
  const wanted = [...new Set(itemIds)]
  const known = new Set(listAuxiliaryItems(db, ledgerId, 'custom').map(({ id }) => id))
  // One unknown id refuses the whole list. An empty list passes here and is refused by the caller.
  if (!wanted.every((id) => known.has(id))) throw new Error('自定义辅助项明细不合法')
  return wanted
}
