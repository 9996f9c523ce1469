import type { DatabaseSync } from 'node:sqlite'
import type { LedgerPeriod } from '../../../shared/contracts/requests/period.ts'
import { sumAmounts } from '../../../shared/money.ts'
import { toPeriod } from '../../../shared/periods.ts'
import { getRootCode } from '../../../shared/subjects/subjectParents.ts'
import { nestedTransaction } from '../../database/nestedTransaction.ts'
import { listOpeningPeriods } from '../accounts/openingRows.ts'
import { prepareOpeningWrites, toSides } from '../accounts/openingWrites.ts'
import { loadLedger } from '../ledgers/ledgerCatalog.ts'
import { followMovedBalances, type TypedOpening } from './movedBalances.ts'
import { listOpeningAmounts } from './netAmounts.ts'
import {
  carryForwardYear,
  isCarriedJanuary,
  type KnownMovements,
  sumClosingBalances,
} from './yearEndCarry.ts'

/**
 * Whatever changes the posted entries or the opening rows of some months runs in here. The opening rows of a later
 * January hold all that came before it: those that agreed with the year before are carried again, so that they
 * still do. A balance that somebody has typed otherwise is theirs, and stays; one that was only moved to or from a
 * sub-account follows in its new place.
 */
export function withLaterJanuariesFollowing<Result>(
  db: DatabaseSync,
  changedMonths: readonly LedgerPeriod[],
  change: () => Result,
  { isTakenBack = false } = {},
): Result {
  return nestedTransaction(db, () => {
    const carried = [...findEarliestMonths(changedMonths)].flatMap(([ledgerId, period]) =>
      listLaterOpenings(db, ledgerId, period),
    )
    const result = change()
    const known: KnownMovements = new Map()
    for (const { ledgerId, year, typedCodes, movedBalances } of carried) {
      carryForwardYear(db, ledgerId, year, { known, typedCodes })
      if (movedBalances.length === 0) continue
      carryIntoMovedBalances(db, { ledgerId, year, movedBalances }, { known, isTakenBack })
    }
    return result
  })
}

/** Answers the earliest of these months for each ledger's id. */
function findEarliestMonths(months: readonly LedgerPeriod[]): Map<number, string> {
  const earliest = new Map<number, string>()
  for (const { ledgerId, period } of months) {
    const known = earliest.get(ledgerId)
    if (known === undefined || period < known) earliest.set(ledgerId, period)
  }
  return earliest
}

/**
 * The years, earliest first, whose closing balances open a January after this month, and the subjects that were typed
 * otherwise there. One without a row goes on from the year before, and so agrees with it.
 */
function listLaterOpenings(db: DatabaseSync, ledgerId: number, after: string) {
  const known: KnownMovements = new Map()
  return listOpeningPeriods(db, ledgerId, after).flatMap((period) => {
    if (!isCarriedJanuary(loadLedger(db, ledgerId).start_period, period)) return []
    const year = Number(period.slice(0, 4)) - 1
    const closings = sumClosingBalances(db, ledgerId, year, known)
    const typed = [...listOpeningAmounts(db, ledgerId, period)]
      .filter(([code, opening]) => opening !== closings.get(code))
      .map(([subjectCode, opening]) => ({ subjectCode, opening, closing: closings.get(subjectCode) ?? 0n }))
    const typedCodes = new Set(typed.map(({ subjectCode }) => subjectCode))
    return [{ ledgerId, year, typedCodes, movedBalances: findMovedBalances(typed) }]
  })
}

/** The typed rows whose differences even out below one top-level subject: there January has only moved balances. */
function findMovedBalances(typed: readonly TypedOpening[]): TypedOpening[][] {
  const byTopLevel = Map.groupBy(typed, ({ subjectCode }) => getRootCode(subjectCode))
  return [...byTopLevel.values()].filter(
    (rows) => sumAmounts(rows.map(({ opening, closing }) => opening - closing)) === 0n,
  )
}

/** Else a late voucher would reach only its other subjects. */
function carryIntoMovedBalances(
  db: DatabaseSync,
  { ledgerId, year, movedBalances }: { ledgerId: number; year: number; movedBalances: TypedOpening[][] },
  { known, isTakenBack }: { known: KnownMovements; isTakenBack: boolean },
): void {
  const closings = sumClosingBalances(db, ledgerId, year, known)
  const { write } = prepareOpeningWrites(db, { ledgerId, period: toPeriod(year + 1, 1) })
  for (const rows of movedBalances) {
    for (const [subjectCode, opening] of followMovedBalances(rows, closings, { isTakenBack })) {
      write({ subjectCode, ...toSides(opening) })
    }
  }
}
