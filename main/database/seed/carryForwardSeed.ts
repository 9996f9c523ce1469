import type { DatabaseSync } from 'node:sqlite'
import { getDefaultTarget } from '../../../shared/subjects/carryForwardChart.ts'
import { getCarryForwardSourceCategories } from '../../../shared/subjects/subjectCategoryRules.ts'
import { nestedTransaction } from '../nestedTransaction.ts'
import { getStandardSubjects } from './subjectSeed.ts'

/**
 * Gives a ledger the carry-forward rules of its standard. A subject that already has a rule, from the custom
 * template, gets no second one: with two targets no period could be closed.
 */
export function seedPLCarryForwardRulesForLedger(
  db: DatabaseSync,
  ledgerId: number,
  standardType = 'enterprise',
): void {
  const insert = db.prepare(
    `INSERT INTO pl_carry_forward_rules (ledger_id, from_subject_code, to_subject_code)
     SELECT :ledgerId, :sourceCode, :targetCode
     WHERE NOT EXISTS (
       SELECT 1 FROM pl_carry_forward_rules WHERE ledger_id = :ledgerId AND from_subject_code = :sourceCode
     )`,
  )
  nestedTransaction(db, () => {
    for (const sourceCode of listCarryForwardSources(standardType)) {
      insert.run({ ledgerId, sourceCode, targetCode: getDefaultTarget(standardType, sourceCode) })
    }
  })
}

/** The chart's subjects that take postings and are closed at period end. */
function listCarryForwardSources(standardType: string): string[] {
  const subjects = getStandardSubjects(standardType)
  const parentCodes = new Set(subjects.map((subject) => subject.parent_code))
  const categories = getCarryForwardSourceCategories(standardType)
  return subjects
    .filter((subject) => categories.includes(subject.category) && !parentCodes.has(subject.code))
    .map((subject) => subject.code)
}
