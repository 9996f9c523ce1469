import type { DatabaseSync } from 'node:sqlite'
import {
  findCarriedPeriod,
  getEffectiveLedgerStartPeriod,
  getOpeningPeriod,
  isInOpeningRow,
  listOpeningRows,
} from '../../../accounts/openingRows.ts'
import { addAmount, type EntrySum, listEntrySums } from './entrySums.ts'
import type { MonthRange } from './monthRange.ts'
import {
  readStatementChart,
  type StatementChart,
  type StatementLedger,
  type StatementSubject,
} from './statementChart.ts'
import { isEffective } from './voucherSelection.ts'

/** A subject's own balance: nothing is rolled up from its children. */
export interface SubjectBalance extends StatementSubject {
  /** Debit less credit, whichever side the subject usually has. Never 0. */
  netCents: bigint
}

/** All that the balances and movements of one statement are computed from. */
export interface StatementBooks {
  db: DatabaseSync
  ledger: StatementLedger
  chart: StatementChart
  sums: readonly EntrySum[]
}

/** The books from their start, as far as the range needs them. */
export function readStatementBooks(
  db: DatabaseSync,
  ledger: StatementLedger,
  range: MonthRange,
): StatementBooks {
  const startPeriod = getEffectiveLedgerStartPeriod(ledger, range.startPeriod)
  const sums = listEntrySums(db, ledger.id, { startPeriod, endPeriod: range.endPeriod })
  return { db, ledger, chart: readStatementChart(db, ledger), sums }
}

/** At the start of the range: with the opening rows of its first month, without that month's vouchers. */
export function listOpeningBalances(
  books: StatementBooks,
  range: MonthRange,
  includeUnpostedVouchers: boolean,
): SubjectBalance[] {
  const period = getOpeningPeriod(books.ledger.start_period, range)
  const sums = books.sums.filter(({ month }) => month < period)
  return listBalances({ ...books, sums }, period, includeUnpostedVouchers)
}

/** The balances as they stand at the end of the range. */
export function listClosingBalances(
  books: StatementBooks,
  { endPeriod }: MonthRange,
  includeUnpostedVouchers: boolean,
): SubjectBalance[] {
  const sums = books.sums.filter(({ month }) => month <= endPeriod)
  return listBalances({ ...books, sums }, endPeriod, includeUnpostedVouchers)
}

function listBalances(
  { db, ledger, chart, sums }: StatementBooks,
  period: string,
  includeUnpostedVouchers: boolean,
): SubjectBalance[] {
  const rows = listOpeningRows(db, ledger.id, period)
  const ledgerStart = getEffectiveLedgerStartPeriod(ledger, period)
  const carriedPeriod = findCarriedPeriod(rows) ?? ledgerStart
  const nets = new Map([...rows].map(([code, { netCents }]) => [code, netCents]))
  for (const sum of sums) {
    if (sum.month < ledgerStart || isInOpeningRow(rows, sum.code, sum.month)) continue
    // The latest opening rows hold the earlier years' profit. There the carry-forward vouchers must count, or the
    // subjects that they emptied would show that profit a second time.
    const counts = sum.month < carriedPeriod ? sum.isPosted : isEffective(sum, includeUnpostedVouchers)
    if (counts) addAmount(nets, sum.code, sum.netCents)
  }
  return [...chart.values()].flatMap((subject) => {
    const netCents = nets.get(subject.code)
    return netCents ? [{ ...subject, netCents }] : []
  })
}
