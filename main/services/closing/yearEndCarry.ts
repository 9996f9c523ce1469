import type { DatabaseSync } from 'node:sqlite'
import { getStartPeriodForYear, toPeriod } from '../../../shared/periods.ts'
import { isInOpeningRow, listOpeningPeriods, listOpeningRows } from '../accounts/openingRows.ts'
import { prepareOpeningWrites, toSides } from '../accounts/openingWrites.ts'
import { loadLedger } from '../ledgers/ledgerCatalog.ts'
import { ensurePeriodRow } from '../ledgers/periodRow.ts'
import { type NetAmounts, sumPostedMovements } from './netAmounts.ts'

/**
 * The movements that have been summed already; they hold while nothing is posted. Every year needs all earlier ones,
 * for the subjects without an opening row: so whoever goes through several years hands these on.
 */
export type KnownMovements = Map<string, NetAmounts>

/**
 * Opens the next January with the year's closing balances, in place of whatever stood there, and the typed rows with
 * their own; answers how many subjects have one.
 */
export function carryForwardYear(
  db: DatabaseSync,
  ledgerId: number,
  year: number,
  {
    balances = sumClosingBalances(db, ledgerId, year),
    typed = new Map(),
  }: { balances?: NetAmounts; typed?: NetAmounts } = {},
): number {
  const period = toPeriod(year + 1, 1)
  ensurePeriodRow(db, ledgerId, period)
  const { write, remove } = prepareOpeningWrites(db, { ledgerId, period })
  let carriedCount = 0
  for (const [subjectCode, balance] of balances) {
    if (balance === 0n && !typed.has(subjectCode)) {
      remove(subjectCode)
    } else {
      write({ subjectCode, ...toSides(typed.get(subjectCode) ?? balance) })
      carriedCount += 1
    }
  }
  return carriedCount
}

/**
 * Every subject of the ledger at the end of a year. A parent has its own amounts only, like a leaf. As in the books,
 * each goes on from its own latest opening row: behind an open December, a January holds only what was typed there.
 */
export function sumClosingBalances(
  db: DatabaseSync,
  ledgerId: number,
  year: number,
  known: KnownMovements = new Map(),
): NetAmounts {
  const { start_period } = loadLedger(db, ledgerId)
  const rows = listOpeningRows(db, ledgerId, getFirstPeriod(start_period, year))
  const subjects = db.prepare('SELECT code FROM subjects WHERE ledger_id = ? ORDER BY code').all(ledgerId)
  const codes = subjects.map(({ code }) => code as string)
  const balances = new Map(codes.map((code) => [code, rows.get(code)?.netCents ?? 0n]))
  // Between two months with opening rows, all entries of a subject count alike and can be summed at once.
  const end = toPeriod(year + 1, 1)
  const cuts = [
    start_period,
    ...listOpeningPeriods(db, ledgerId, start_period).filter((period) => period < end),
  ]
  for (const [index, from] of cuts.entries()) {
    const before = cuts[index + 1] ?? end
    const movements = known.getOrInsertComputed(`${ledgerId} ${from} ${before}`, () =>
      sumPostedMovements(db, ledgerId, { from, before }),
    )
    for (const [code, balance] of balances) {
      if (!isInOpeningRow(rows, code, from)) balances.set(code, balance + (movements.get(code) ?? 0n))
    }
  }
  return balances
}

/** Whether a month takes its opening balances from the year before: a January after the ledger's first year. */
export function isCarriedJanuary(startPeriod: string, period: string): boolean {
  return period.endsWith('-01') && isYearReadable(startPeriod) && period.slice(0, 4) > startPeriod.slice(0, 4)
}

function getFirstPeriod(startPeriod: string, year: number): string {
  if (!isYearReadable(startPeriod)) throw new Error('账套启用年月格式不正确')
  const firstPeriod = getStartPeriodForYear(startPeriod, year)
  if (firstPeriod === null) throw new Error('无法结转早于账套启用年份的期末余额')
  return firstPeriod
}

function isYearReadable(period: string): boolean {
  return /^\d{4}/.test(period)
}
