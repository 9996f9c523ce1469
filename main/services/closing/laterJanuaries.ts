import type { DatabaseSync } from 'node:sqlite'
import type { LedgerPeriod } from '../../../shared/contracts/requests/period.ts'
import { sumAmounts } from '../../../shared/money.ts'
import { toPeriod } from '../../../shared/periods.ts'
import { getRootCode } from '../../../shared/subjects/subjectParents.ts'
import { nestedTransaction } from '../../database/nestedTransaction.ts'
import { listOpeningPeriods } from '../accounts/openingRows.ts'
import { prepareOpeningWrites, toSides } from '../accounts/openingWrites.ts'
import { loadLedger } from '../ledgers/ledgerCatalog.ts'
import { listOpeningAmounts, type NetAmounts } from './netAmounts.ts'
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
): Result {
  return nestedTransaction(db, () => {
    const carried = [...findEarliestMonths(changedMonths)].flatMap(([ledgerId, period]) =>
      listLaterOpenings(db, ledgerId, period),
    )
    const result = change()
    const known: KnownMovements = new Map()
    for (const { ledgerId, year, typedCodes, movedBalances } of carried) {
      carryForwardYear(db, ledgerId, year, { known, typedCodes })
      if (movedBalances.size > 0) followMovedBalances(db, { ledgerId, year, movedBalances }, known)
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
    const typed = [...listOpeningAmounts(db, ledgerId, period)].filter(
      ([code, balance]) => balance !== closings.get(code),
    )
    const typedCodes = new Set(typed.map(([code]) => code))
    return [{ ledgerId, year, typedCodes, movedBalances: findMovedBalances(typed, closings) }]
  })
}

/**
 * Of the typed subjects those whose differences even out below one top-level subject, with the balances that they have
 * in the old year.
 */
function findMovedBalances(typed: readonly [string, bigint][], closings: NetAmounts): NetAmounts {
  const byTopLevel = Map.groupBy(typed, ([code]) => getRootCode(code))
  const moved = [...byTopLevel.values()].filter((rows) => {
    const differences = rows.map(([code, balance]) => balance - (closings.get(code) ?? 0n))
    return sumAmounts(differences) === 0n
  })
  return new Map(moved.flat().map(([code]) => [code, closings.get(code) ?? 0n]))
}

/** Each takes what the old year has changed on it. Else a late voucher would reach only its other subjects. */
function followMovedBalances(
  db: DatabaseSync,
  { ledgerId, year, movedBalances }: { ledgerId: number; year: number; movedBalances: NetAmounts },
  known: KnownMovements,
): void {
  const period = toPeriod(year + 1, 1)
  const openings = listOpeningAmounts(db, ledgerId, period)
  const closings = sumClosingBalances(db, ledgerId, year, known)
  const { write } = prepareOpeningWrites(db, { ledgerId, period })
  for (const [subjectCode, before] of movedBalances) {
    const change = (closings.get(subjectCode) ?? 0n) - before
    if (change !== 0n) write({ subjectCode, ...toSides(openings.get(subjectCode)! + change) })
  }
}
