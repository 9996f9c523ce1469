import type { DatabaseSync } from 'node:sqlite'
import type { LedgerPeriod } from '../../../shared/contracts/requests/period.ts'
import { toExactCents } from '../../../shared/money.ts'

export interface InitialBalance {
  subjectCode: string
  debitCents: number
  creditCents: number
}

/** A balance of debit less credit as an opening row holds it. The sign alone chooses the side. */
export function toSides(netCents: bigint): Omit<InitialBalance, 'subjectCode'> {
  const cents = toExactCents(netCents)
  return { debitCents: Math.max(cents, 0), creditCents: Math.max(-cents, 0) }
}

/** Writes or removes the opening rows of one month, subject by subject. */
export function prepareOpeningWrites(db: DatabaseSync, { ledgerId, period }: LedgerPeriod) {
  const upsert = db.prepare(
    `INSERT INTO initial_balances (ledger_id, period, subject_code, debit_amount, credit_amount)
     VALUES (?, ?, ?, ?, ?)
     ON CONFLICT (ledger_id, period, subject_code)
     DO UPDATE SET debit_amount = excluded.debit_amount, credit_amount = excluded.credit_amount`,
  )
  const deletion = db.prepare(
    'DELETE FROM initial_balances WHERE ledger_id = ? AND period = ? AND subject_code = ?',
  )
  return {
    write({ subjectCode, debitCents, creditCents }: InitialBalance): void {
      upsert.run(ledgerId, period, subjectCode, debitCents, creditCents)
    },
    remove(subjectCode: string): void {
      deletion.run(ledgerId, period, subjectCode)
    },
  }
}
