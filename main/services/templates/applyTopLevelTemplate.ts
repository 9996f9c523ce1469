import type { DatabaseSync } from 'node:sqlite'
import type { StandardType } from '../../../shared/accountingStandards.ts'
import { getCustomTopLevelSubjectTemplate } from './topLevelTemplate.ts'

/**
 * Lays the standard's custom template over the chart of a ledger that holds nothing yet, and answers how many
 * subjects it changed or added. A subject of the chart stays a system subject, with its place in the tree.
 */
export function applyCustomTopLevelSubjectTemplate(
  db: DatabaseSync,
  ledgerId: number,
  standardType: StandardType,
): number {
  const updateSubject = db.prepare(
    `UPDATE subjects SET name = ?, category = ?, balance_direction = ?, is_cash_flow = ?
     WHERE ledger_id = ? AND code = ?`,
  )
  const insertSubject = db.prepare(
    `INSERT INTO subjects
       (name, category, balance_direction, is_cash_flow, ledger_id, code, parent_code, has_auxiliary, level, is_system)
     VALUES (?, ?, ?, ?, ?, ?, NULL, 0, 1, 0)`,
  )
  const deleteRules = db.prepare(
    'DELETE FROM pl_carry_forward_rules WHERE ledger_id = ? AND from_subject_code = ?',
  )
  const insertRule = db.prepare(
    'INSERT INTO pl_carry_forward_rules (ledger_id, from_subject_code, to_subject_code) VALUES (?, ?, ?)',
  )
  const { entries } = getCustomTopLevelSubjectTemplate(db, standardType)
  const enabledEntries = entries.filter((entry) => entry.enabled)
  for (const {
    code,
    name,
    category,
    balanceDirection,
    isCashFlow,
    carryForwardTargetCode,
  } of enabledEntries) {
    const values = [name, category, balanceDirection, Number(isCashFlow), ledgerId, code]
    if (!updateSubject.run(...values).changes) insertSubject.run(...values)
    deleteRules.run(ledgerId, code)
    if (carryForwardTargetCode) insertRule.run(ledgerId, code, carryForwardTargetCode)
  }
  return enabledEntries.length
}
