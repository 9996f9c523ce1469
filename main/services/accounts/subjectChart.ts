/*
 * Reads subjects from a ledger's chart: the full list with auxiliary set-up, a short keyword
 * search, and single subjects by code or id. The full list joins subjects, enabled categories and
 * bound custom items in memory, by subject id. The search leaves out the codes that
 * leafSubjects.ts finds to be no leaves.
 */
import type { DatabaseSync } from 'node:sqlite'
import type { SubjectRow, SubjectSearchRow } from '../../../shared/contracts/requests/subject.ts'
import type { AuxiliaryCategory } from '../../../shared/subjects/auxiliaryCategories.ts'
import { loadLedger } from '../ledgers/ledgerCatalog.ts'
import { listAuxiliaryItems } from './auxiliaryItems.ts'
import { listNonLeafCodes } from './leafSubjects.ts'

/** A subject without its auxiliary set-up. */
export type StoredSubject = Omit<SubjectRow, 'auxiliary_categories' | 'auxiliary_custom_items'>

/**
 * Rows are cast to StoredSubject without a check, so these columns and that type have to change
 * together.
 */
const SUBJECT_COLUMNS = `id, ledger_id, code, name, parent_code, category, balance_direction, has_auxiliary,
  is_cash_flow, level, is_system, created_at`

/** The whole chart by code, which puts each subject before those below it. */
export function listSubjects(db: DatabaseSync, ledgerId: number): SubjectRow[] {
  loadLedger(db, ledgerId)
  const subjects = db
    .prepare(`SELECT ${SUBJECT_COLUMNS} FROM subjects WHERE ledger_id = ? ORDER BY code`)
    .all(ledgerId) as unknown as StoredSubject[]
  // The set-up is read for the whole ledger and then grouped, so the number of queries does not
  // grow with the chart. Grouping keeps the order of the rows, which is why the helpers sort.
  const categories = Map.groupBy(listEnabledCategories(db, ledgerId), ({ subject_id }) => subject_id)
  const customItems = new Map(listAuxiliaryItems(db, ledgerId, 'custom').map((item) => [item.id, item]))
  const bindings = Map.groupBy(listCustomItemBindings(db, ledgerId), ({ subject_id }) => subject_id)
  // A subject without set-up gets empty lists. A binding whose item is not among the ledger's
  // custom items is left out.
  return subjects.map((subject) => ({
    ...subject,
    auxiliary_categories: categories.get(subject.id)?.map(({ category }) => category) ?? [],
    auxiliary_custom_items:
      bindings.get(subject.id)?.flatMap((binding) => customItems.get(binding.auxiliary_item_id) ?? []) ?? [],
  }))
}

/**
 * The first 20 leaves by code whose code begins with the keyword or whose name holds it; a number is looked for
 * at the beginning of names only. `%` and `_` stand for any characters.
 */
export function searchSubjects(db: DatabaseSync, ledgerId: number, keyword: string): SubjectSearchRow[] {
  loadLedger(db, ledgerId)
  const text = keyword.trim()
  // A blank keyword would become the pattern `%` and match the whole chart.
  if (!text) return []
  // The keyword 10 looks for codes and names like `10%`; 现金 looks for codes like `现金%` and names
  // like `%现金%`. Non-leaves are excluded inside the query, before the limit, so they take none of
  // the 20 places.
  return db
    .prepare(
      `SELECT id, ledger_id, code, name, category, balance_direction, is_cash_flow FROM subjects
       WHERE ledger_id = :ledgerId AND (code LIKE :codePattern OR name LIKE :namePattern)
         AND code NOT IN (SELECT value FROM json_each(:nonLeafCodes))
       ORDER BY code LIMIT 20`,
    )
    .all({
      ledgerId,
      codePattern: `${text}%`,
      namePattern: /^[0-9]+$/.test(text) ? `${text}%` : `%${text}%`,
      nonLeafCodes: JSON.stringify([...listNonLeafCodes(db, ledgerId)]),
    }) as unknown as SubjectSearchRow[]
}

/**
 * Undefined when the ledger has no such code.
 */
export function findSubject(db: DatabaseSync, ledgerId: number, code: string): StoredSubject | undefined {
  const query = db.prepare(`SELECT ${SUBJECT_COLUMNS} FROM subjects WHERE ledger_id = ? AND code = ?`)
  return query.get(ledgerId, code) as StoredSubject | undefined
}

/**
 * Looks by id across all ledgers, and throws where findSubject would return undefined.
 */
export function loadSubject(db: DatabaseSync, subjectId: number): StoredSubject {
  const subject = db.prepare(`SELECT ${SUBJECT_COLUMNS} FROM subjects WHERE id = ?`).get(subjectId)
  if (!subject) throw new Error('科目不存在')
  return subject as unknown as StoredSubject
}

/**
 * Sorted by category, so each subject's categories come out in a fixed order.
 */
function listEnabledCategories(db: DatabaseSync, ledgerId: number) {
  return db
    .prepare(
      `SELECT subject_id, category FROM subject_auxiliary_categories
       WHERE subject_id IN (SELECT id FROM subjects WHERE ledger_id = ?) ORDER BY category`,
    )
    .all(ledgerId) as { subject_id: number; category: AuxiliaryCategory }[]
}

function listCustomItemBindings(db: DatabaseSync, ledgerId: number) {
  return db
    .prepare(
      `SELECT subject_id, auxiliary_item_id FROM subject_auxiliary_custom_items
       WHERE subject_id IN (SELECT id FROM subjects WHERE ledger_id = ?) ORDER BY auxiliary_item_id`,
    )
    .all(ledgerId) as { subject_id: number; auxiliary_item_id: number }[]
}
