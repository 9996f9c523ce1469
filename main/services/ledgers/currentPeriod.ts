import type { DatabaseSync } from 'node:sqlite'
import { toPeriod } from '../../../shared/periods.ts'
import { loadLedger } from './ledgerCatalog.ts'
import { ensurePeriodRow } from './periodRow.ts'

/** Moves a ledger to any period, closed ones included. One before its start moves the start back for good. */
export function moveCurrentPeriod(db: DatabaseSync, ledgerId: number, period: string): void {
  const { start_period } = loadLedger(db, ledgerId)
  if (period < start_period) moveStartBack(db, { ledgerId, from: start_period, to: period })
  db.prepare('UPDATE ledgers SET current_period = ? WHERE id = ?').run(period, ledgerId)
  ensurePeriodRow(db, ledgerId, period)
}

/**
 * The opening balances go along: the books look for them at the start and in January of each later year, where
 * the closing of December would have carried them. Nothing was booked before the old start, so they are the same
 * in every one of these months. Should damaged books hold a balance there already, both stay where they are.
 */
function moveStartBack(
  db: DatabaseSync,
  { ledgerId, from, to }: { ledgerId: number; from: string; to: string },
): void {
  db.prepare('UPDATE ledgers SET start_period = ? WHERE id = ?').run(to, ledgerId)
  db.prepare('UPDATE OR IGNORE initial_balances SET period = ? WHERE ledger_id = ? AND period = ?').run(
    to,
    ledgerId,
    from,
  )
  // As a closing carries them, each on one side. Balances may have been brought in before their subjects: those too.
  db.prepare(
    `INSERT OR IGNORE INTO initial_balances (ledger_id, period, subject_code, debit_amount, credit_amount)
     SELECT ledger_id, january.value, subject_code,
       MAX(debit_amount - credit_amount, 0), MAX(credit_amount - debit_amount, 0)
     FROM json_each(:januaries) january JOIN initial_balances
     WHERE ledger_id = :ledgerId AND period = :start AND debit_amount <> credit_amount`,
  ).run({ januaries: JSON.stringify(listLaterJanuaries(to, from)), ledgerId, start: to })
}

/** January of each year after that of the first period, up to that of the last. */
function listLaterJanuaries(first: string, last: string): string[] {
  const firstYear = Number(first.slice(0, 4))
  const years = Number(last.slice(0, 4)) - firstYear
  return Array.from({ length: years }, (_, index) => toPeriod(firstYear + 1 + index, 1))
}
