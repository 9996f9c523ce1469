import type { CarryForwardRuleRow } from '../../../shared/contracts/requests/carryForward.ts'
import {
  type CarryForwardChart,
  formatSubjectLabel,
  formatSubjectList,
  isInTargetRange,
} from '../../../shared/subjects/carryForwardChart.ts'
import { continuesCode } from '../../../shared/subjects/leafCodes.ts'
import type { StoredCarryForwardRule } from './storedRules.ts'

/**
 * What the stored rules mean for the chart as it is now: at most one for each source, in the order of the chart.
 * Rules of subjects that are no sources any more are passed over; a target that is none stays, for the user to see.
 */
export function normalizeStoredCarryForwardRules(
  chart: CarryForwardChart,
  stored: readonly StoredCarryForwardRule[],
): CarryForwardRuleRow[] {
  const rulesBySource = Map.groupBy(stored, (rule) => rule.from_subject_code)
  return [...chart.sources.values()].flatMap((source) => {
    const rules = rulesBySource.get(source.code)
    if (!rules) return []
    const toSubjectCode = resolveOnlyTarget(chart, source.code, rules)
    return {
      id: rules[0]!.id,
      fromSubjectCode: source.code,
      fromSubjectName: source.name,
      toSubjectCode,
      toSubjectName: chart.subjects.get(toSubjectCode)?.name ?? '',
    }
  })
}

function resolveOnlyTarget(
  chart: CarryForwardChart,
  sourceCode: string,
  rules: readonly StoredCarryForwardRule[],
): string {
  const targets = new Set(
    rules.map(({ to_subject_code: code }) => resolveEffectiveCarryForwardTargetCode(chart, code) ?? code),
  )
  const codes = [...targets].sort()
  if (codes.length === 1) return codes[0]!
  const source = formatSubjectLabel(chart, sourceCode)
  throw new Error(`末级结转来源科目 ${source} 同时配置了多个结转目标：${formatSubjectList(chart, codes)}`)
}

/** A target that has since been given a single leaf hands its rules down to it. */
function resolveEffectiveCarryForwardTargetCode(chart: CarryForwardChart, code: string): string | undefined {
  if (chart.targets.has(code)) return code
  const subject = chart.subjects.get(code)
  if (!subject || !isInTargetRange(chart.standardType, subject)) return undefined
  const leaves = [...chart.targets.keys()].filter((leaf) => continuesCode(leaf, code))
  return leaves.length === 1 ? leaves[0] : undefined
}
