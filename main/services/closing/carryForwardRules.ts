import type { DatabaseSync } from 'node:sqlite'
import type {
  CarryForwardRuleInput,
  CarryForwardRuleRow,
} from '../../../shared/contracts/requests/carryForward.ts'
import {
  type CarryForwardChart,
  type CarryForwardSubject,
  toCarryForwardChart,
} from '../../../shared/subjects/carryForwardChart.ts'
import { nestedTransaction } from '../../database/nestedTransaction.ts'
import { resolveInheritedTargetFromRules } from '../accounts/inheritedCarryForward.ts'
import { loadLedger } from '../ledgers/ledgerCatalog.ts'
import { normalizeStoredCarryForwardRules } from './effectiveRules.ts'
import { checkCarryForwardRules } from './ruleValidation.ts'
import {
  insertCarryForwardRule,
  listStoredCarryForwardRules,
  type StoredCarryForwardRule,
} from './storedRules.ts'

/** The rules in force, complete or not. This writes: a source without a rule first inherits one where it can. */
export function listPLCarryForwardRules(
  db: DatabaseSync,
  ledgerId: number,
  chart = loadCarryForwardChart(db, ledgerId),
): CarryForwardRuleRow[] {
  return nestedTransaction(db, () =>
    normalizeStoredCarryForwardRules(chart, autoAttachInheritedCarryForwardRules(db, ledgerId, chart)),
  )
}

/** Replaces all rules of the ledger with a complete set; answers how many they are. */
export function savePLCarryForwardRules(
  db: DatabaseSync,
  { ledgerId, rules }: { ledgerId: number; rules: readonly CarryForwardRuleInput[] },
): number {
  const checked = checkCarryForwardRules(loadCarryForwardChart(db, ledgerId), rules)
  checked.sort((a, b) => (a.fromSubjectCode < b.fromSubjectCode ? -1 : 1))
  nestedTransaction(db, () => {
    db.prepare('DELETE FROM pl_carry_forward_rules WHERE ledger_id = ?').run(ledgerId)
    for (const rule of checked) insertCarryForwardRule(db, ledgerId, rule)
  })
  return checked.length
}

export function loadCarryForwardChart(db: DatabaseSync, ledgerId: number): CarryForwardChart {
  const { standard_type } = loadLedger(db, ledgerId)
  const subjects = db
    .prepare('SELECT code, name, category, parent_code FROM subjects WHERE ledger_id = ? ORDER BY code')
    .all(ledgerId) as unknown as CarryForwardSubject[]
  return toCarryForwardChart(standard_type, subjects)
}

/** Answers the stored rules with the new ones. Later sources see what earlier ones have inherited. */
function autoAttachInheritedCarryForwardRules(
  db: DatabaseSync,
  ledgerId: number,
  chart: CarryForwardChart,
): StoredCarryForwardRule[] {
  const rules = listStoredCarryForwardRules(db, ledgerId)
  const ruledCodes = new Set(rules.map((rule) => rule.from_subject_code))
  for (const fromSubjectCode of chart.sources.keys()) {
    if (ruledCodes.has(fromSubjectCode)) continue
    const ancestor = findClosestAncestor(chart, fromSubjectCode)
    const toSubjectCode = ancestor && resolveInheritedTargetFromRules(chart.standardType, ancestor, rules)
    if (toSubjectCode === undefined) continue
    rules.push(insertCarryForwardRule(db, ledgerId, { fromSubjectCode, toSubjectCode }))
  }
  return rules
}

/** The ancestor is found by the code alone, whichever parent the subject names. */
function findClosestAncestor({ subjects }: CarryForwardChart, code: string): CarryForwardSubject | undefined {
  for (let length = code.length - 1; length > 0; length -= 1) {
    const ancestor = subjects.get(code.slice(0, length))
    if (ancestor) return ancestor
  }
  return undefined
}
