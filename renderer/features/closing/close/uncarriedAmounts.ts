import type { SubjectBalanceRow } from '../../../../shared/contracts/requests/book.ts'
import type { SubjectRow } from '../../../../shared/contracts/requests/subject.ts'
import { isCarryForwardSourceCategory } from '../../../../shared/subjects/subjectCategoryRules.ts'
import { resolveParentSubjectCodes } from '../../../../shared/subjects/subjectParents.ts'

export interface UncarriedAmount {
  code: string
  name: string
  /** Debit less credit. */
  netCents: number
}

/**
 * What a month has left on the subjects that are carried forward, from the balances of that month. A subject that
 * ends on zero holds nothing: its movement has only cleared what an earlier month had left.
 */
export function listUncarriedAmounts(
  balances: readonly SubjectBalanceRow[],
  subjects: readonly SubjectRow[],
  standardType: string,
): UncarriedAmount[] {
  const parents = resolveParentSubjectCodes(subjects)
  const children = Map.groupBy(balances, (row) => parents.get(row.subject_code))
  // A row includes those below it, and a subject keeps what was booked on it before its first sub-account.
  const ownCents = (row: SubjectBalanceRow, read: (row: SubjectBalanceRow) => number) =>
    (children.get(row.subject_code) ?? []).reduce((rest, child) => rest - read(child), read(row))
  return balances
    .filter((row) => isCarryForwardSourceCategory(standardType, row.category))
    .filter((row) => ownCents(row, getEndingCents) !== 0)
    .map((row) => ({
      code: row.subject_code,
      name: row.subject_name,
      netCents: ownCents(row, getMovedCents),
    }))
    .filter(({ netCents }) => netCents !== 0)
}

function getMovedCents(row: SubjectBalanceRow): number {
  return row.period_debit_amount - row.period_credit_amount
}

function getEndingCents(row: SubjectBalanceRow): number {
  return row.ending_debit_amount - row.ending_credit_amount
}
