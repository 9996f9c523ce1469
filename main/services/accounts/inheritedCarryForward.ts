import type { DatabaseSync } from 'node:sqlite'
import { isCarryForwardSourceCategory } from '../../../shared/accountingStandards.ts'
import { toLongerCodePattern } from './leafSubjects.ts'
import type { StoredSubject } from './subjectChart.ts'

/** Lets a new subject be closed at period end into the same subject as its parent. */
export function inheritPLCarryForwardRule(
  db: DatabaseSync,
  standardType: string,
  parent: StoredSubject,
  code: string,
): void {
  const target = resolveInheritedPLCarryForwardTarget(db, standardType, parent)
  if (target === undefined) return
  db.prepare(
    'INSERT INTO pl_carry_forward_rules (ledger_id, from_subject_code, to_subject_code) VALUES (?, ?, ?)',
  ).run(parent.ledger_id, code, target)
}

/** The parent's own target, or the one on which all subjects below it agree. */
function resolveInheritedPLCarryForwardTarget(
  db: DatabaseSync,
  standardType: string,
  { ledger_id, category, code }: StoredSubject,
): string | undefined {
  if (!isCarryForwardSourceCategory(standardType, category)) return undefined
  const own = db
    .prepare(
      `SELECT to_subject_code AS target FROM pl_carry_forward_rules
       WHERE ledger_id = ? AND from_subject_code = ? ORDER BY id LIMIT 1`,
    )
    .get(ledger_id, code) as { target: string } | undefined
  if (own) return own.target
  const below = db
    .prepare(
      `SELECT DISTINCT to_subject_code AS target FROM pl_carry_forward_rules
       WHERE ledger_id = ? AND from_subject_code LIKE ? ESCAPE '\\' LIMIT 2`,
    )
    .all(ledger_id, toLongerCodePattern(code)) as { target: string }[]
  return below.length === 1 ? below[0]!.target : undefined
}
