/*
 * Accepts a set of carry-forward rules as a whole or not at all. The codes are trimmed and checked
 * among themselves first, then compared with the chart's sources and targets; the first check that
 * fails throws. What comes back keeps the order of the input.
 */
import type { CarryForwardRuleInput } from '../../../shared/contracts/requests/carryForward.ts'
import { type CarryForwardChart, formatSubjectList } from '../../../shared/subjects/carryForwardChart.ts'

/** Refuses all but one rule for each source, each into a target. Answers the rules with their codes trimmed. */
export function checkCarryForwardRules(
  chart: CarryForwardChart,
  inputs: readonly CarryForwardRuleInput[],
): CarryForwardRuleInput[] {
  const rules = normalizeSaveRules(inputs)
  const ruledCodes = new Set(rules.map((rule) => rule.fromSubjectCode))
  // Sources without a rule are reported before unknown ones: with the sources 5001 and 5002 and
  // rules for 5001 and 9999, the message names 5002.
  const missing = [...chart.sources.keys()].filter((code) => !ruledCodes.has(code))
  if (missing.length > 0)
    throw new Error(`以下损益科目尚未配置结转目标：${formatSubjectList(chart, missing)}`)
  const strangers = [...ruledCodes].filter((code) => !chart.sources.has(code))
  if (strangers.length > 0) {
    throw new Error(`以下结转来源科目无效或不是末级损益科目：${formatSubjectList(chart, strangers)}`)
  }
  const misdirected = rules.filter((rule) => !chart.targets.has(rule.toSubjectCode))
  if (misdirected.length > 0) {
    const pairs = misdirected.map((rule) => `${rule.fromSubjectCode} -> ${rule.toSubjectCode}`)
    throw new Error(`以下结转目标科目无效或不是允许的末级科目：${pairs.join('、')}`)
  }
  return rules
}

function normalizeSaveRules(inputs: readonly CarryForwardRuleInput[]): CarryForwardRuleInput[] {
  const rules = inputs.map((rule) => ({
    fromSubjectCode: rule.fromSubjectCode.trim(),
    toSubjectCode: rule.toSubjectCode.trim(),
  }))
  if (rules.some((rule) => !rule.fromSubjectCode)) throw new Error('存在未选择的损益科目，无法保存')
  const aimless = rules.find((rule) => !rule.toSubjectCode)
  if (aimless) throw new Error(`请先为科目 ${aimless.fromSubjectCode} 选择结转目标`)
  // Compared after trimming, so "5001" and " 5001 " are duplicates. The set of codes in
  // `checkCarryForwardRules` would merge them without a word, so they have to be caught here.
  const seen = new Set<string>()
  for (const { fromSubjectCode } of rules) {
    if (seen.has(fromSubjectCode)) throw new Error(`损益科目 ${fromSubjectCode} 重复配置了结转目标`)
    seen.add(fromSubjectCode)
  }
  return rules
}
