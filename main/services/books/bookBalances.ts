/*
 * Turns signed balances in bigint cents into what the books show: separate debit and credit
 * columns for balance tables, or an amount with a side for detail ledgers. Sums stay in bigint,
 * and toExactCents converts them to numbers only for output.
 */
import type { BalanceAmounts, BalanceSide, DetailLedgerRow } from '../../../shared/contracts/requests/book.ts'
import { toExactCents } from '../../../shared/money.ts'
import type { BookLedgerEntry } from './bookEntries.ts'

/**
 * A balance is always debit less credit, whatever its subject's direction: a template can turn a parent and leave
 * its children, and their figures must still add up.
 */
export interface SubjectStat {
  openingCents: bigint
  debitCents: bigint
  creditCents: bigint
}

/**
 * A new object for each call, because callers add to its fields in place.
 */
export function createEmptySubjectStat(): SubjectStat {
  return { openingCents: 0n, debitCents: 0n, creditCents: 0n }
}

/**
 * An opening of -300 with 500 debit and 100 credit gives 300 in the opening credit column and 100
 * in the ending debit column.
 */
export function toBalanceAmounts({ openingCents, debitCents, creditCents }: SubjectStat): BalanceAmounts {
  const opening = splitBalanceToColumns(openingCents)
  const ending = splitBalanceToColumns(openingCents + debitCents - creditCents)
  return {
    opening_debit_amount: opening.debit,
    opening_credit_amount: opening.credit,
    period_debit_amount: toExactCents(debitCents),
    period_credit_amount: toExactCents(creditCents),
    ending_debit_amount: ending.debit,
    ending_credit_amount: ending.credit,
  }
}

/** The opening row, then each entry with the balance after it. */
export function buildDetailRows(
  openingCents: bigint,
  entries: readonly BookLedgerEntry[],
): DetailLedgerRow[] {
  let balance = toExactCents(openingCents)
  const rows: DetailLedgerRow[] = [
    {
      row_type: 'opening',
      voucher_id: null,
      voucher_date: '',
      voucher_number: null,
      voucher_word: null,
      summary: '期初余额',
      debit_amount: 0,
      credit_amount: 0,
      balance_amount: Math.abs(balance),
      balance_side: getBalanceSide(balance),
    },
  ]
  // From an opening of 100, a credit of 250 leaves -150, shown as 150 on the credit side. The
  // order of the entries decides every balance in between.
  let runningCents = openingCents
  for (const entry of entries) {
    runningCents += BigInt(entry.debit_amount - entry.credit_amount)
    balance = toExactCents(runningCents)
    rows.push({
      row_type: 'entry',
      voucher_id: entry.voucher_id,
      voucher_date: entry.voucher_date,
      voucher_number: entry.voucher_number,
      voucher_word: entry.voucher_word,
      summary: entry.summary,
      debit_amount: entry.debit_amount,
      credit_amount: entry.credit_amount,
      balance_amount: Math.abs(balance),
      balance_side: getBalanceSide(balance),
    })
  }
  return rows
}

/**
 * At most one column is filled; a zero balance gives zero in both.
 */
function splitBalanceToColumns(cents: bigint): { debit: number; credit: number } {
  return cents < 0n ? { debit: 0, credit: toExactCents(-cents) } : { debit: toExactCents(cents), credit: 0 }
}

/**
 * Carries the sign that Math.abs takes from the shown amount.
 */
function getBalanceSide(cents: number): BalanceSide {
  if (cents === 0) return 'flat'
  return cents > 0 ? 'debit' : 'credit'
}
