import type { DatabaseSync } from 'node:sqlite'
import type { InitialBalanceRow } from '../../../shared/contracts/requests/initialBalance.ts'
import type { LedgerPeriod } from '../../../shared/contracts/requests/period.ts'
import { parseAmountToCents, readAmountCents } from '../../../shared/money.ts'
import { getStartPeriodForYear, isPeriod, parsePeriod } from '../../../shared/periods.ts'
import { readTransaction } from '../../database/readTransaction.ts'
import { withLaterJanuariesFollowing } from '../closing/laterJanuaries.ts'
import { listOpeningAmounts, type NetAmounts } from '../closing/netAmounts.ts'
import { isCarriedJanuary, sumClosingBalances } from '../closing/yearEndCarry.ts'
import { loadLedger } from '../ledgers/ledgerCatalog.ts'
import { ensurePeriodRow } from '../ledgers/periodRow.ts'
import { type InitialBalance, prepareOpeningWrites, toSides } from './openingWrites.ts'

/** Amounts in yuan, as they were typed. */
export interface InitialBalanceInput {
  subjectCode: string
  debitAmount: string
  creditAmount: string
}

/**
 * The whole chart by code. Balances of subjects that are gone do not show. In a later January, a subject without a
 * row shows the balance that it goes on from.
 */
export function listInitialBalances(db: DatabaseSync, ledgerId: number, period: string): InitialBalanceRow[] {
  return readTransaction(db, () => {
    const chart = listStoredBalances(db, ledgerId, period)
    if (chart.length === 0 || !isPeriod(period)) return chart
    const stored = listOpeningAmounts(db, ledgerId, period)
    const olderBalances = sumOlderBalances(db, { ledgerId, period })
    return chart.map((row) => {
      if (stored.has(row.subject_code)) return row
      const { debitCents, creditCents } = toSides(olderBalances.get(row.subject_code) ?? 0n)
      return { ...row, debit_amount: debitCents, credit_amount: creditCents }
    })
  })
}

/** Replaces the balances of the given subjects; all others stay. */
export function saveInitialBalances(
  db: DatabaseSync,
  { ledgerId, period, entries }: { ledgerId: number; period: string; entries: InitialBalanceInput[] },
): void {
  if (!isPeriod(period)) throw new Error('期初期间格式应为 YYYY-MM')
  const { start_period } = loadLedger(db, ledgerId)
  checkOpeningPeriod(period, start_period)
  const place = { ledgerId, period }
  const olderBalances = sumOlderBalances(db, place)
  const readOpening = (): NetAmounts =>
    new Map([...olderBalances, ...listOpeningAmounts(db, ledgerId, period)])
  const opening = readOpening()
  const balances = entries.map((entry) => readBalance(entry, opening))
  withLaterJanuariesFollowing(db, [place], () => {
    ensurePeriodRow(db, ledgerId, period)
    writeBalances(db, place, balances, olderBalances)
    // Zeros alone open no January: it goes on from the year before.
    const hasAmount = [...readOpening().values()].some(Boolean)
    if (!hasAmount && isCarriedJanuary(start_period, period)) removeZeroRows(db, place)
  })
}

function listStoredBalances(db: DatabaseSync, ledgerId: number, period: string): InitialBalanceRow[] {
  return db
    .prepare(
      `SELECT subjects.code AS subject_code, subjects.name AS subject_name, balance_direction,
         COALESCE(debit_amount, 0) AS debit_amount, COALESCE(credit_amount, 0) AS credit_amount
       FROM subjects LEFT JOIN initial_balances opening
         ON opening.ledger_id = subjects.ledger_id AND period = :period AND subject_code = subjects.code
       WHERE subjects.ledger_id = :ledgerId ORDER BY subjects.code`,
    )
    .all({ ledgerId, period }) as unknown as InitialBalanceRow[]
}

/** What the subjects without a row in this month go on from: for a later January, the end of the year before. */
function sumOlderBalances(db: DatabaseSync, { ledgerId, period }: LedgerPeriod): NetAmounts {
  if (!isCarriedJanuary(loadLedger(db, ledgerId).start_period, period)) return new Map()
  return sumClosingBalances(db, ledgerId, parsePeriod(period).year - 1)
}

function checkOpeningPeriod(period: string, startPeriod: string): void {
  if (!/^\d{4}/.test(startPeriod)) throw new Error('期初期间或账套启用年月格式不正确')
  const openingPeriod = getStartPeriodForYear(startPeriod, parsePeriod(period).year)
  if (openingPeriod === null) throw new Error('期初期间不得早于账套启用年份')
  if (period !== openingPeriod) {
    throw new Error('期初期间需与账套启用年月一致，后续年度仅允许 1 月')
  }
}

function readBalance(entry: InitialBalanceInput, opening: NetAmounts): InitialBalance {
  const subjectCode = entry.subjectCode.trim()
  const storedCents = Number(opening.get(subjectCode) ?? 0n)
  const debitCents = readAmount(entry.debitAmount, '借方金额', storedCents)
  const creditCents = readAmount(entry.creditAmount, '贷方金额', -storedCents)
  if (debitCents > 0 && creditCents > 0) throw new Error(`科目 ${subjectCode} 借贷不可同时有值`)
  return { subjectCode, debitCents, creditCents }
}

/** A carried balance may be larger than anybody may type. Sent back as it stands, it was not typed. */
function readAmount(text: string, label: string, storedCents: number): number {
  const isUntouched = storedCents > 0 && readAmountCents(text) === storedCents
  return isUntouched ? storedCents : parseAmountToCents(text, label)
}

/** A subject without a row goes on from its older balance. So a zero that is typed over such a balance is a row too. */
function writeBalances(
  db: DatabaseSync,
  place: LedgerPeriod,
  balances: readonly InitialBalance[],
  olderBalances: NetAmounts,
): void {
  const { write, remove } = prepareOpeningWrites(db, place)
  for (const balance of balances) {
    if (isZero(balance) && !olderBalances.get(balance.subjectCode)) remove(balance.subjectCode)
    else write(balance)
  }
}

function removeZeroRows(db: DatabaseSync, { ledgerId, period }: LedgerPeriod): void {
  db.prepare(
    'DELETE FROM initial_balances WHERE ledger_id = ? AND period = ? AND debit_amount = 0 AND credit_amount = 0',
  ).run(ledgerId, period)
}

function isZero({ debitCents, creditCents }: InitialBalance): boolean {
  return debitCents === 0 && creditCents === 0
}
