import type { DatabaseSync } from 'node:sqlite'
import type { CarryForwardRuleInput } from '../../../shared/contracts/requests/carryForward.ts'
import { prepareOnce } from '../../database/prepareOnce.ts'

/** Nothing makes a source unique, and a code may name a subject that is gone, or no leaf any more. */
export interface StoredCarryForwardRule {
  id: number
  from_subject_code: string
  to_subject_code: string
}

/** The rules come in the order of their source codes; those of one source oldest first. */
export function listStoredCarryForwardRules(db: DatabaseSync, ledgerId: number): StoredCarryForwardRule[] {
  const query = prepareOnce(
    db,
    `SELECT id, from_subject_code, to_subject_code FROM pl_carry_forward_rules
     WHERE ledger_id = ? ORDER BY from_subject_code, id`,
  )
  return query.all(ledgerId) as unknown as StoredCarryForwardRule[]
}

/** The rules as the audit trail keeps them: in the order in which they were stored. */
export function carryForwardRulesSnapshot(db: DatabaseSync, ledgerId: number): StoredCarryForwardRule[] {
  return listStoredCarryForwardRules(db, ledgerId).sort((a, b) => a.id - b.id)
}

export function insertCarryForwardRule(
  db: DatabaseSync,
  ledgerId: number,
  { fromSubjectCode, toSubjectCode }: CarryForwardRuleInput,
): StoredCarryForwardRule {
  const { lastInsertRowid } = prepareOnce(
    db,
    'INSERT INTO pl_carry_forward_rules (ledger_id, from_subject_code, to_subject_code) VALUES (?, ?, ?)',
  ).run(ledgerId, fromSubjectCode, toSubjectCode)
  return { id: Number(lastInsertRowid), from_subject_code: fromSubjectCode, to_subject_code: toSubjectCode }
}
