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
 * still do. A balance that somebody has typed otherwise is theirs, and stays.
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
    for (const { ledgerId, year, typedCodes } of carried) {
      carryForwardYear(db, ledgerId, year, { known, typedCodes })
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
    return [{ ledgerId, year, typedCodes: new Set(typed.map(([code]) => code)) }]
  })
}
