/*
 * Holds the rules as an immutable map from source to target and provides the steps around it:
 * filling it from saved rules or suggestions, comparing two maps, judging each target against the
 * chart, and turning the map back into rules for saving. Both ways of filling go through
 * assignTargets, which gives the map its shape. The functions keep no state and return new values.
 */
import type { CarryForwardRuleInput } from '../../../../shared/contracts/requests/carryForward.ts'
import {
  type CarryForwardChart,
  formatSubjectList,
  getDefaultTarget,
} from '../../../../shared/subjects/carryForwardChart.ts'
import { getRuleTexts } from './ruleTexts.ts'

/** The target of every source by its code, in the order of the chart; the empty text where it has none. */
export type Targets = ReadonlyMap<string, string>

export type RuleState = 'missing' | 'invalid' | 'set'

/**
 * Gives each source of the chart an entry and adds no other codes. Where find returns undefined,
 * the target becomes ''.
 */
export function assignTargets(
  chart: CarryForwardChart,
  find: (source: string) => string | undefined,
): Targets {
  return new Map([...chart.sources.keys()].map((source) => [source, find(source) ?? '']))
}

export function toTargets(chart: CarryForwardChart, rules: readonly CarryForwardRuleInput[]): Targets {
  // If a source is listed twice, the later rule wins. Rules whose source isn't in the chart are
  // dropped by assignTargets.
  const listed = new Map(rules.map((rule) => [rule.fromSubjectCode, rule.toSubjectCode]))
  return assignTargets(chart, (source) => listed.get(source))
}

/**
 * Empty and invalid targets are passed on as well, so findSaveFault has to be asked first.
 */
export function toRules(targets: Targets): CarryForwardRuleInput[] {
  return [...targets].map(([fromSubjectCode, toSubjectCode]) => ({ fromSubjectCode, toSubjectCode }))
}

/** For each source, the first leaf of the subject into which the standard carries it. */
export function suggestTargets(chart: CarryForwardChart): Targets {
  const leaves = [...chart.targets.keys()]
  return assignTargets(chart, (source) => {
    const root = getDefaultTarget(chart.standardType, source)
    // Takes the first match in chart order: for the root 3101 and the leaves 310101, 310102 and
    // 3102 it is 310101. Without a match the source stays without a target.
    return leaves.find((leaf) => leaf.startsWith(root))
  })
}

export function hasOtherTargets(targets: Targets, others: Targets): boolean {
  // Goes through the sources of the first map; one that the second lacks counts as ''.
  return [...targets].some(([source, target]) => target !== (others.get(source) ?? ''))
}

export function getRuleState(chart: CarryForwardChart, target: string): RuleState {
  // Comes before the look into the chart, or an empty target would be called invalid.
  if (!target) return 'missing'
  return chart.targets.has(target) ? 'set' : 'invalid'
}

export function listSourcesInState(chart: CarryForwardChart, targets: Targets, state: RuleState): string[] {
  return [...targets].flatMap(([source, target]) => (getRuleState(chart, target) === state ? [source] : []))
}

/** Why these targets can't be saved, if there is a reason. */
export function findSaveFault(chart: CarryForwardChart, targets: Targets): string | undefined {
  if (chart.targets.size === 0) return '当前账套没有可用的末级结转目标科目，请先补齐本年利润或净资产明细科目'
  // Both lists are made up front, but a missing target is told before an invalid one. An empty
  // text means that no source is in that state.
  const [missing, invalid] = (['missing', 'invalid'] as const).map((state) =>
    formatSubjectList(chart, listSourcesInState(chart, targets, state)),
  )
  if (missing) return `以下${getRuleTexts(chart.standardType).source}尚未选择结转目标：${missing}`
  return invalid ? `存在无效结转目标，请重新选择后保存：${invalid}` : undefined
}
