import type { DatabaseSync } from 'node:sqlite'
import type { LedgerPeriod } from '../../../shared/contracts/requests/period.ts'
import { nestedTransaction } from '../../database/nestedTransaction.ts'
import { listOpeningPeriods } from '../accounts/openingRows.ts'
import { loadLedger } from '../ledgers/ledgerCatalog.ts'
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
 * still do. A January that somebody has typed otherwise is theirs, and stays.
 */
export function withLaterJanuariesFollowing<Result>(
  db: DatabaseSync,
  changedMonths: readonly LedgerPeriod[],
  change: () => Result,
): Result {
  return nestedTransaction(db, () => {
    const carried = [...findEarliestMonths(changedMonths)].flatMap(([ledgerId, period]) =>
      listYearsInStep(db, ledgerId, period).map((year) => ({ ledgerId, year })),
    )
    const result = change()
    const known: KnownMovements = new Map()
    for (const { ledgerId, year } of carried) carryForwardYear(db, ledgerId, year, known)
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
 * The years, earliest first, whose closing balances open a January after this month. A subject without a row there
 * goes on from the year before, and so agrees with it.
 */
function listYearsInStep(db: DatabaseSync, ledgerId: number, after: string): number[] {
  const known: KnownMovements = new Map()
  return listOpeningPeriods(db, ledgerId, after).flatMap((period) => {
    if (!isCarriedJanuary(loadLedger(db, ledgerId).start_period, period)) return []
    const year = Number(period.slice(0, 4)) - 1
    const openings = listOpeningAmounts(db, ledgerId, period)
    const closings = [...sumClosingBalances(db, ledgerId, year, known)]
    return closings.every(([code, balance]) => balance === (openings.get(code) ?? balance)) ? [year] : []
  })
}
