import type { DatabaseSync } from 'node:sqlite'
import { toExactCents } from '../../../shared/money.ts'
import { getStartPeriodForYear, toPeriod } from '../../../shared/periods.ts'
import { prepareOpeningWrites } from '../accounts/openingWrites.ts'
import { loadLedger } from '../ledgers/ledgerCatalog.ts'
import { ensurePeriodRow } from '../ledgers/periodRow.ts'
import { listOpeningAmounts, type NetAmounts, sumPostedMovements } from './netAmounts.ts'

/**
 * Opens the next January with the year's closing balances, in place of whatever stood there; answers how many
 * subjects have one. The sign alone chooses the side.
 */
export function carryForwardYear(db: DatabaseSync, ledgerId: number, year: number): number {
  const balances = sumClosingBalances(db, ledgerId, year)
  const period = toPeriod(year + 1, 1)
  ensurePeriodRow(db, ledgerId, period)
  const { write, remove } = prepareOpeningWrites(db, { ledgerId, period })
  let carriedCount = 0
  for (const [subjectCode, balance] of balances) {
    const cents = toExactCents(balance)
    if (cents === 0) {
      remove(subjectCode)
    } else {
      write({ subjectCode, debitCents: Math.max(cents, 0), creditCents: Math.max(-cents, 0) })
      carriedCount += 1
    }
  }
  return carriedCount
}

/** Every subject of the ledger at the end of a year. A parent has its own amounts only, like a leaf. */
export function sumClosingBalances(db: DatabaseSync, ledgerId: number, year: number): NetAmounts {
  const from = findCarryStart(db, ledgerId, year)
  const openings = listOpeningAmounts(db, ledgerId, from)
  const movements = sumPostedMovements(db, ledgerId, { from, to: toPeriod(year, 12) })
  const subjects = db.prepare('SELECT code FROM subjects WHERE ledger_id = ? ORDER BY code').all(ledgerId)
  const codes = subjects.map(({ code }) => code as string)
  return new Map(codes.map((code) => [code, (openings.get(code) ?? 0n) + (movements.get(code) ?? 0n)]))
}

/** Whether a month takes its opening balances from the year before: a January after the ledger's first year. */
export function isCarriedJanuary(startPeriod: string, period: string): boolean {
  return period.endsWith('-01') && isYearReadable(startPeriod) && period.slice(0, 4) > startPeriod.slice(0, 4)
}

/**
 * The year's first month, if it holds opening rows. Behind a December that was left open it holds none, and the
 * older balances would be lost: the carry then starts where the last rows stand.
 */
function findCarryStart(db: DatabaseSync, ledgerId: number, year: number): string {
  const { start_period } = loadLedger(db, ledgerId)
  if (!isYearReadable(start_period)) throw new Error('账套启用年月格式不正确')
  const firstPeriod = getStartPeriodForYear(start_period, year)
  if (firstPeriod === null) throw new Error('无法结转早于账套启用年份的期末余额')
  const { latest } = db
    .prepare('SELECT max(period) AS latest FROM initial_balances WHERE ledger_id = ? AND period <= ?')
    .get(ledgerId, firstPeriod) as { latest: string | null }
  return latest ?? start_period
}

function isYearReadable(period: string): boolean {
  return /^\d{4}/.test(period)
}
