import type { DatabaseSync } from 'node:sqlite'
import { continuesCode } from '../../../shared/subjects/leafCodes.ts'
import { isCarryForwardSourceCategory } from '../../../shared/subjects/subjectCategoryRules.ts'
import {
  insertCarryForwardRule,
  listStoredCarryForwardRules,
  type StoredCarryForwardRule,
} from '../closing/storedRules.ts'
import type { StoredSubject } from './subjectChart.ts'

/** Lets a new subject be closed at period end into the same subject as its parent. */
export function inheritPLCarryForwardRule(
  db: DatabaseSync,
  standardType: string,
  parent: StoredSubject,
  code: string,
): void {
  const rules = listStoredCarryForwardRules(db, parent.ledger_id)
  const toSubjectCode = resolveInheritedTargetFromRules(standardType, parent, rules)
  if (toSubjectCode === undefined) return
  insertCarryForwardRule(db, parent.ledger_id, { fromSubjectCode: code, toSubjectCode })
}

/** The parent's own target, or the one on which all subjects below it agree; as stored, valid or not. */
export function resolveInheritedTargetFromRules(
  standardType: string,
  { category, code }: { code: string; category: string },
  rules: readonly StoredCarryForwardRule[],
): string | undefined {
  if (!isCarryForwardSourceCategory(standardType, category)) return undefined
  const own = rules.find((rule) => rule.from_subject_code === code)
  if (own) return own.to_subject_code
  const below = rules.filter((rule) => continuesCode(rule.from_subject_code, code))
  const targets = new Set(below.map((rule) => rule.to_subject_code))
  return targets.size === 1 ? below[0]!.to_subject_code : undefined
}
