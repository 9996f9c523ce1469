import { sumAmounts } from '../../../shared/money.ts'
import type { NetAmounts } from './netAmounts.ts'

/** A row of January, and what its subject ended the old year with: before that year was changed, and after it. */
export interface JanuaryRow {
  subjectCode: string
  opening: bigint
  formerEnd: bigint
  end: bigint
}

/**
 * The old year was changed. Of all rows below one top-level subject, answers what the typed ones open with now; the
 * others are carried anew. Where January had only moved balances among the rows, a typed one takes what the old year
 * changed on its own subject. Else it stays: a difference that is seen is better than a balance that counts twice.
 */
export function followMovedBalances(rows: readonly JanuaryRow[]): NetAmounts {
  const whole = sumAmounts(rows.map(({ opening }) => opening))
  const hasOnlyMoved = whole === sumAmounts(rows.map(({ formerEnd }) => formerEnd))
  // A voucher that was taken back is posted again. Without it a typed row may have looked like a carried one.
  const isRestored = !hasOnlyMoved && whole === sumAmounts(rows.map(({ end }) => end))
  const typed = rows.filter(({ opening, formerEnd }) => isRestored || opening === 0n || opening !== formerEnd)
  // Each subject's own side would mislead: a late payment may have turned it around.
  const side = whole < 0n ? -1n : 1n
  const follows = hasOnlyMoved && !typed.some((row) => isPutRightToo(row, side))
  return new Map(
    typed.map(({ subjectCode, opening, formerEnd, end }) => [
      subjectCode,
      follows ? opening + end - formerEnd : opening,
    ]),
  )
}

/** Whether the old year loses just what January had moved away, or more than January has left. */
function isPutRightToo({ opening, formerEnd, end }: JanuaryRow, side: bigint): boolean {
  const movedAway = (formerEnd - opening) * side
  const lost = (formerEnd - end) * side
  return movedAway > 0n && lost > 0n && (lost === movedAway || lost > opening * side)
}
