import type { DatabaseSync } from 'node:sqlite'
import type { BookQuery } from '../../../shared/contracts/requests/book.ts'
import type { LedgerRow } from '../../../shared/contracts/requests/ledger.ts'
import {
  findCarriedPeriod,
  getOpeningPeriod,
  isInOpeningRow,
  listOpeningRows,
  type OpeningRow,
} from '../accounts/openingRows.ts'
import { createEmptySubjectStat, type SubjectStat } from './bookBalances.ts'
import { type EntryFilter, sumLedgerEntries } from './bookEntries.ts'
import { getPeriodStartDate, getWindowFilter } from './bookRange.ts'

/** What the subjects' balances are made of: their opening rows, and the entries that those do not hold yet. */
export interface BookWindow {
  filter: EntryFilter
  /** Entries before this day go into the opening. */
  startDate: string
  openingRows: Map<string, OpeningRow>
}

export function readBookWindow(db: DatabaseSync, ledger: LedgerRow, query: BookQuery): BookWindow {
  const { startDate, endDate } = query
  const range = { startPeriod: startDate.slice(0, 7), endPeriod: endDate.slice(0, 7) }
  const openingRows = listOpeningRows(db, ledger.id, getOpeningPeriod(ledger.start_period, range))
  const filter = getWindowFilter(ledger, query)
  const carriedPeriod = findCarriedPeriod(openingRows)
  if (carriedPeriod && query.includeUnpostedVouchers)
    filter.unpostedFromDate = getPeriodStartDate(carriedPeriod)
  return { filter, startDate, openingRows }
}

/** By code, the figures of each subject alone. A subject without opening row and entries has none. */
export function buildExactSubjectStats(db: DatabaseSync, window: BookWindow): Map<string, SubjectStat> {
  const stats = new Map<string, SubjectStat>()
  for (const [code, { netCents }] of window.openingRows) {
    stats.set(code, { ...createEmptySubjectStat(), openingCents: netCents })
  }
  for (const span of cutIntoSpans(window)) {
    for (const { code, debitCents, creditCents } of sumLedgerEntries(db, span)) {
      if (isInOpeningRow(window.openingRows, code, span.fromDate.slice(0, 7))) continue
      const stat = stats.getOrInsertComputed(code, createEmptySubjectStat)
      if (span.fromDate < window.startDate) stat.openingCents += debitCents - creditCents
      else {
        stat.debitCents += debitCents
        stat.creditCents += creditCents
      }
    }
  }
  return stats
}

/**
 * Cut wherever an opening row stands and where the range starts, all entries of a subject in a span count alike.
 * Each span is then summed by code alone, which is much quicker than by code and month.
 */
function cutIntoSpans({ filter, startDate, openingRows }: BookWindow): EntryFilter[] {
  const openingDates = [...openingRows.values()].map(({ period }) => getPeriodStartDate(period))
  const end = filter.beforeDate
  const cuts = [...new Set([filter.fromDate, startDate, ...openingDates])]
    .filter((date) => date >= filter.fromDate && (end === undefined || date < end))
    .sort()
  return cuts.map((fromDate, index) => ({ ...filter, fromDate, beforeDate: cuts[index + 1] ?? end }))
}
