import type {
  CarryForwardPreviewEntry,
  CarryForwardRuleRow,
} from '../../../shared/contracts/requests/carryForward.ts'
import { sumAmounts, toExactCents } from '../../../shared/money.ts'

export const CARRY_FORWARD_SUMMARY = '期末损益结转'

/**
 * A line that empties each source, in the order of the rules, and then the targets by code. What a target takes
 * in expenses and in income stays apart: two lines, the debit first. `movements` are debit less credit, by code.
 */
export function buildPreviewEntries(
  rules: readonly CarryForwardRuleRow[],
  movements: ReadonlyMap<string, bigint>,
): CarryForwardPreviewEntry[] {
  const moved = rules.map((rule) => ({ ...rule, netCents: movements.get(rule.fromSubjectCode) ?? 0n }))
  const sourceLines = moved.flatMap((rule) =>
    toLines(rule.fromSubjectCode, rule.fromSubjectName, -rule.netCents),
  )
  const byTarget = Map.groupBy(moved, (rule) => rule.toSubjectCode)
  const targetLines = [...byTarget.keys()].sort().flatMap((code) => {
    const received = byTarget.get(code)!
    const nets = received.map((rule) => rule.netCents)
    const sides = [nets.filter((net) => net > 0n), nets.filter((net) => net < 0n)]
    return sides.flatMap((side) => toLines(code, received[0]!.toSubjectName, sumAmounts(side)))
  })
  return [...sourceLines, ...targetLines]
}

export function sumPreviewEntries(
  entries: readonly CarryForwardPreviewEntry[],
  side: 'debitAmount' | 'creditAmount',
): number {
  return toExactCents(sumAmounts(entries.map((entry) => BigInt(entry[side]))))
}

/** A debit above 0, a credit below; no line for 0. */
function toLines(subjectCode: string, subjectName: string, netCents: bigint): CarryForwardPreviewEntry[] {
  if (netCents === 0n) return []
  const debitAmount = netCents > 0n ? toExactCents(netCents) : 0
  const creditAmount = netCents < 0n ? toExactCents(-netCents) : 0
  return [{ summary: CARRY_FORWARD_SUMMARY, subjectCode, subjectName, debitAmount, creditAmount }]
}
