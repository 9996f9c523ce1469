import type { DatabaseSync } from 'node:sqlite'
import type { BookAuxiliaryItem } from '../../../shared/contracts/requests/book.ts'

export interface BookSubjectRow {
  code: string
  name: string
  parent_code: string | null
  category: string
  balance_direction: number
  level: number
}

/** The chart, in the order of its codes. */
export function listBookSubjects(db: DatabaseSync, ledgerId: number): BookSubjectRow[] {
  const query = db.prepare(
    `SELECT code, name, parent_code, category, balance_direction, level
     FROM subjects WHERE ledger_id = ? ORDER BY code`,
  )
  return query.all(ledgerId) as unknown as BookSubjectRow[]
}

/** The subject that a detail book follows, and the codes that count for it: its own and all that begin with it. */
export function findBranch(
  db: DatabaseSync,
  ledgerId: number,
  subjectCode: string,
): { subject: { code: string; name: string; balance_direction: number }; codes: string[] } | undefined {
  const branch = listBookSubjects(db, ledgerId).filter(({ code }) => code.startsWith(subjectCode))
  const followed = branch.find(({ code }) => code === subjectCode)
  if (!followed) return undefined
  const { code, name, balance_direction } = followed
  return { subject: { code, name, balance_direction }, codes: branch.map((subject) => subject.code) }
}

export function getAuxiliaryItem(db: DatabaseSync, ledgerId: number, itemId: number): BookAuxiliaryItem {
  const query = db.prepare(
    'SELECT id, category, code, name FROM auxiliary_items WHERE id = ? AND ledger_id = ?',
  )
  const item = query.get(itemId, ledgerId) as BookAuxiliaryItem | undefined
  if (!item) throw new Error('auxiliary item not found')
  return { ...item }
}

export function listAuxiliaryItemsById(db: DatabaseSync, itemIds: number[]): Map<number, BookAuxiliaryItem> {
  const query = db.prepare(
    'SELECT id, category, code, name FROM auxiliary_items WHERE id IN (SELECT value FROM json_each(?))',
  )
  const items = query.all(JSON.stringify(itemIds)) as unknown as BookAuxiliaryItem[]
  return new Map(items.map((item) => [item.id, item]))
}

/** By subject code, the item for which its entries count when they name none: the subject's only custom item. */
export function listSoleCustomItemIds(db: DatabaseSync, ledgerId: number): Map<string, number> {
  const query = db.prepare(
    `SELECT code, MIN(auxiliary_item_id) AS itemId
     FROM subjects JOIN subject_auxiliary_custom_items ON subject_id = subjects.id
     WHERE ledger_id = ? GROUP BY code HAVING COUNT(*) = 1`,
  )
  const links = query.all(ledgerId) as { code: string; itemId: number }[]
  return new Map(links.map(({ code, itemId }) => [code, itemId]))
}
