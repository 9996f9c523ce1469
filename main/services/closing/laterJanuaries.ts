import type { DatabaseSync } from 'node:sqlite'
import type { LedgerPeriod } from '../../../shared/contracts/requests/period.ts'
import { getRootCode } from '../../../shared/subjects/subjectParents.ts'
import { nestedTransaction } from '../../database/nestedTransaction.ts'
import { listOpeningPeriods } from '../accounts/openingRows.ts'
import { loadLedger } from '../ledgers/ledgerCatalog.ts'
import { followMovedBalances } from './movedBalances.ts'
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
 * still do. A balance that somebody has typed otherwise is theirs, and stays; where balances were only moved to or from
 * a sub-account, each takes what is booked on its own subject.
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
    for (const { ledgerId, year, openings, formerEnds } of carried) {
      const balances = sumClosingBalances(db, ledgerId, year, known)
      carryForwardYear(db, ledgerId, year, { balances, typed: followTyped(openings, formerEnds, balances) })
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
 * The years, earliest first, whose closing balances open a January after this month, with the rows that it has. A
 * subject without a row goes on from the year before, and so agrees with it.
 */
function listLaterOpenings(db: DatabaseSync, ledgerId: number, after: string) {
  const known: KnownMovements = new Map()
  return listOpeningPeriods(db, ledgerId, after).flatMap((period) => {
    if (!isCarriedJanuary(loadLedger(db, ledgerId).start_period, period)) return []
    const year = Number(period.slice(0, 4)) - 1
    const formerEnds = sumClosingBalances(db, ledgerId, year, known)
    return [{ ledgerId, year, openings: listOpeningAmounts(db, ledgerId, period), formerEnds }]
  })
}

/** What January's typed rows open with, now that the old year has other ends. */
function followTyped(openings: NetAmounts, formerEnds: NetAmounts, ends: NetAmounts): NetAmounts {
  const rows = [...openings].map(([subjectCode, opening]) => ({
    subjectCode,
    opening,
    formerEnd: formerEnds.get(subjectCode) ?? 0n,
    end: ends.get(subjectCode) ?? 0n,
  }))
  const byTopLevel = Map.groupBy(rows, ({ subjectCode }) => getRootCode(subjectCode))
  return new Map([...byTopLevel.values()].flatMap((group) => [...followMovedBalances(group)]))
}
