import type { CashFlowDirection } from '../../../shared/contracts/requests/cashFlow.ts'

export interface CashFlowMappingRule {
  subjectCode: string
  counterpartSubjectCode: string
  entryDirection: CashFlowDirection
  cashFlowItemId: number
}

/** A voucher entry with an amount on one side. */
export interface CashFlowMatchEntry {
  subjectCode: string
  debitCents: number
  creditCents: number
  /** What the user chose; null leaves it to the rules. */
  cashFlowItemId: number | null
  /** Whether the entry stands on a cash subject. */
  isCashFlow: boolean
}

export interface CashFlowMatchResult {
  /** Copies of the entries, in their order, with the items they end up with. */
  entries: CashFlowMatchEntry[]
  /** In the order of the rows, at most one for each. */
  errors: string[]
}

type ItemsByRule = ReadonlyMap<string, number>

/** What stands on one side of a voucher, as seen from a cash entry on the other. */
interface Counterparts {
  isEmpty: boolean
  /** Each code stands here once, in the order of the entries. */
  nonCashCodes: string[]
}

/**
 * Finds the cash-flow item of every cash entry of a voucher. The whole opposite side counts as its counterparts;
 * amounts are not paired off.
 */
export function applyCashFlowMappings(
  entries: readonly CashFlowMatchEntry[],
  rules: readonly CashFlowMappingRule[],
): CashFlowMatchResult {
  const itemsByRule = new Map(
    rules.map((rule) => [
      toRuleKey(rule.subjectCode, rule.counterpartSubjectCode, rule.entryDirection),
      rule.cashFlowItemId,
    ]),
  )
  const debits = describeCounterparts(entries.filter(({ debitCents }) => debitCents > 0))
  const credits = describeCounterparts(entries.filter(({ creditCents }) => creditCents > 0))
  const errors: string[] = []
  const matched = entries.map((entry, index) => {
    if (!entry.isCashFlow) return { ...entry }
    const { cashFlowItemId, problem } = matchEntry(
      entry,
      entry.debitCents > 0 ? credits : debits,
      itemsByRule,
    )
    if (problem) errors.push(`第${index + 1}行${problem}`)
    return { ...entry, cashFlowItemId }
  })
  return { entries: matched, errors }
}

function matchEntry(
  { subjectCode, debitCents, cashFlowItemId: chosen }: CashFlowMatchEntry,
  { isEmpty, nonCashCodes }: Counterparts,
  itemsByRule: ItemsByRule,
): { cashFlowItemId: number | null; problem?: string } {
  if (isEmpty) return { cashFlowItemId: chosen, problem: '缺少对方科目，无法匹配现金流量项目' }
  // Money that only moves between cash subjects is no cash flow.
  if (nonCashCodes.length === 0) {
    return chosen === null
      ? { cashFlowItemId: null }
      : { cashFlowItemId: null, problem: '为内部现金互转，不应指定现金流量项目' }
  }
  if (chosen !== null) return { cashFlowItemId: chosen }

  const direction = debitCents > 0 ? 'inflow' : 'outflow'
  const items = new Set(nonCashCodes.map((code) => itemsByRule.get(toRuleKey(subjectCode, code, direction))))
  const [item] = items
  if (item === undefined || items.has(undefined)) {
    return { cashFlowItemId: null, problem: '未命中现金流量匹配规则，请手工指定' }
  }
  if (items.size > 1) return { cashFlowItemId: null, problem: '命中多个现金流量项目，请手工指定' }
  return { cashFlowItemId: item }
}

function describeCounterparts(entries: readonly CashFlowMatchEntry[]): Counterparts {
  const nonCashCodes = entries.filter(({ isCashFlow }) => !isCashFlow).map(({ subjectCode }) => subjectCode)
  return { isEmpty: entries.length === 0, nonCashCodes: [...new Set(nonCashCodes)] }
}

function toRuleKey(subjectCode: string, counterpartCode: string, direction: CashFlowDirection): string {
  return JSON.stringify([subjectCode, counterpartCode, direction])
}
