import type { DatabaseSync } from 'node:sqlite'
import type { InitialBalanceRow } from '../../../shared/contracts/requests/initialBalance.ts'
import { parseAmountToCents } from '../../../shared/money.ts'
import { getStartPeriodForYear, isPeriod, parsePeriod } from '../../../shared/periods.ts'
import { nestedTransaction } from '../../database/nestedTransaction.ts'
import { loadLedger } from '../ledgers/ledgerCatalog.ts'
import { ensurePeriodRow } from '../ledgers/periodRow.ts'

/** Amounts in yuan, as they were typed. */
export interface InitialBalanceInput {
  subjectCode: string
  debitAmount: string
  creditAmount: string
}

interface InitialBalance {
  subjectCode: string
  debitCents: number
  creditCents: number
}

/** The whole chart by code. Balances of subjects that are gone do not show. */
export function listInitialBalances(db: DatabaseSync, ledgerId: number, period: string): InitialBalanceRow[] {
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

/** Replaces the balances of the given subjects; all others stay. */
export function saveInitialBalances(
  db: DatabaseSync,
  { ledgerId, period, entries }: { ledgerId: number; period: string; entries: InitialBalanceInput[] },
): void {
  if (!isPeriod(period)) throw new Error('期初期间格式应为 YYYY-MM')
  checkOpeningPeriod(period, loadLedger(db, ledgerId).start_period)
  const balances = entries.map(readBalance)
  nestedTransaction(db, () => {
    ensurePeriodRow(db, ledgerId, period)
    writeBalances(db, { ledgerId, period }, balances)
  })
}

function checkOpeningPeriod(period: string, startPeriod: string): void {
  if (!/^\d{4}/.test(startPeriod)) throw new Error('期初期间或账套启用年月格式不正确')
  const openingPeriod = getStartPeriodForYear(startPeriod, parsePeriod(period).year)
  if (openingPeriod === null) throw new Error('期初期间不得早于账套启用年份')
  if (period !== openingPeriod) {
    throw new Error('期初期间需与账套启用年月一致，后续年度仅允许 1 月')
  }
}

function readBalance(entry: InitialBalanceInput): InitialBalance {
  const subjectCode = entry.subjectCode.trim()
  const debitCents = parseAmountToCents(entry.debitAmount, '借方金额')
  const creditCents = parseAmountToCents(entry.creditAmount, '贷方金额')
  if (debitCents > 0 && creditCents > 0) throw new Error(`科目 ${subjectCode} 借贷不可同时有值`)
  return { subjectCode, debitCents, creditCents }
}

function writeBalances(
  db: DatabaseSync,
  place: { ledgerId: number; period: string },
  balances: readonly InitialBalance[],
): void {
  const remove = db.prepare(
    `DELETE FROM initial_balances
     WHERE ledger_id = :ledgerId AND period = :period AND subject_code = :subjectCode`,
  )
  const write = db.prepare(
    `INSERT INTO initial_balances (ledger_id, period, subject_code, debit_amount, credit_amount)
     VALUES (:ledgerId, :period, :subjectCode, :debitCents, :creditCents)
     ON CONFLICT (ledger_id, period, subject_code)
     DO UPDATE SET debit_amount = excluded.debit_amount, credit_amount = excluded.credit_amount`,
  )
  for (const { subjectCode, debitCents, creditCents } of balances) {
    if (debitCents === 0 && creditCents === 0) remove.run({ ...place, subjectCode })
    else write.run({ ...place, subjectCode, debitCents, creditCents })
  }
}
