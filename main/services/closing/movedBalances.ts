import { sumAmounts } from '../../../shared/money.ts'
import type { NetAmounts } from './netAmounts.ts'

/** An opening row of January that was typed otherwise than its subject ended the old year. */
export interface TypedOpening {
  subjectCode: string
  opening: bigint
  /** What the old year ended with when the row was last seen. */
  closing: bigint
}

/**
 * January has only moved balances among these rows; then the old year was changed. Answers what the rows open with now.
 * What is taken off a balance that was moved comes off the subject that received it. All else stays with the subject
 * on which it was booked. Where nobody can tell who gave or received there is no answer, and the rows stay as they are:
 * a difference that the sheet shows is better than a wrong customer.
 * A payment that is taken back returns to the receiver. An invoice comes off its own subject; where that opens with less,
 * the rows stay too: as a rule the voucher is put right and posted again, and nobody can tell yet on which subject.
 */
export function followMovedBalances(
  rows: readonly TypedOpening[],
  closings: NetAmounts,
  { isTakenBack = false } = {},
): NetAmounts {
  const whole = sumAmounts(rows.map(({ opening }) => opening))
  if (whole === 0n) return new Map()
  // Each subject's own side would mislead: a late payment may have turned it around.
  const side = whole > 0n ? 1n : -1n
  const [receiver, ...others] = rows.filter(({ opening, closing }) => (opening - closing) * side > 0n)
  const openings: NetAmounts = new Map()
  let takenFromReceiver = 0n
  for (const { subjectCode, opening, closing } of rows) {
    const change = (closings.get(subjectCode) ?? 0n) - closing
    const moved = (closing - opening) * side
    const takenOff = -change * side
    let taken = getSmaller(moved, takenOff)
    if (isTakenBack) {
      if (taken > 0n && takenOff > opening * side) return new Map()
      taken = takenOff < 0n && moved > 0n && others.length === 0 ? takenOff : 0n
    }
    openings.set(subjectCode, opening + change + taken * side)
    takenFromReceiver += taken
  }
  if (takenFromReceiver === 0n) return openings
  if (!receiver || others.length > 0) return new Map()
  const { subjectCode } = receiver
  return openings.set(subjectCode, openings.get(subjectCode)! - takenFromReceiver * side)
}

/** Zero where either is negative. */
function getSmaller(moved: bigint, takenOff: bigint): bigint {
  const smaller = moved < takenOff ? moved : takenOff
  return smaller > 0n ? smaller : 0n
}
