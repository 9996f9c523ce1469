/*
 * Counts the rows in a ledger's chart, cash-flow mappings and carry-forward rules that differ from
 * the defaults of its standard. `readOwnSetup` fetches the three lists side by side, and
 * `countOwnSetup` compares them without any request, so it can be tested on plain rows.
 */
import type { StandardType } from '../../../shared/accountingStandards.ts'
import type { CarryForwardRuleInput } from '../../../shared/contracts/requests/carryForward.ts'
import type { CashFlowMappingRow } from '../../../shared/contracts/requests/cashFlow.ts'
import type { SubjectRow } from '../../../shared/contracts/requests/subject.ts'
import { getDefaultTarget } from '../../../shared/subjects/carryForwardChart.ts'
import { getCashFlowBlueprints } from '../../../shared/subjects/cashFlowBlueprints.ts'
import { bridge } from '../../state/requests/bridge.ts'

/** What users have added to the chart and the rules of a standard, or have changed there. */
export interface OwnSetup {
  /**
   * Subjects without the system mark.
   */
  subjectCount: number
  /**
   * Cash-flow mappings and carry-forward rules together.
   */
  ruleCount: number
}

export async function readOwnSetup(ledgerId: number, standardType: StandardType): Promise<OwnSetup> {
  const { subject, cashFlow, carryForward } = bridge.api
  const [subjects, mappings, rules] = await Promise.all([
    subject.list(ledgerId),
    cashFlow.mappings(ledgerId),
    carryForward.rules(ledgerId),
  ])
  return countOwnSetup(standardType, subjects, mappings, rules)
}

export function countOwnSetup(
  standardType: StandardType,
  subjects: readonly Pick<SubjectRow, 'code' | 'is_system'>[],
  mappings: readonly Omit<CashFlowMappingRow, 'id'>[],
  rules: readonly CarryForwardRuleInput[],
): OwnSetup {
  const builtInCodes = new Set(subjects.filter((row) => row.is_system === 1).map(({ code }) => code))
  // Maps a direction and counterpart, such as 'inflow 1405', to its default item. A `Map` keeps
  // the last value for a key, so the reversal lets the first blueprint win.
  const builtInItems = new Map(
    getCashFlowBlueprints(standardType)
      .toReversed()
      .flatMap(({ counterpartSubjectCodes, entryDirection, cashFlowItemCode }) =>
        counterpartSubjectCodes.map((code) => [`${entryDirection} ${code}`, cashFlowItemCode] as const),
      ),
  )
  // A pair that no blueprint names yields undefined here, so its mapping counts as the user's own.
  const ownMappings = mappings.filter(
    (row) =>
      !builtInCodes.has(row.subject_code) ||
      builtInItems.get(`${row.entry_direction} ${row.counterpart_subject_code}`) !== row.cash_flow_item_code,
  )
  // A rule from an added subject counts whatever its target; one from a built-in subject counts
  // only when it leads elsewhere than the default.
  const ownRules = rules.filter(
    ({ fromSubjectCode, toSubjectCode }) =>
      !builtInCodes.has(fromSubjectCode) || toSubjectCode !== getDefaultTarget(standardType, fromSubjectCode),
  )
  return {
    subjectCount: subjects.length - builtInCodes.size,
    ruleCount: ownMappings.length + ownRules.length,
  }
}
