import type { DatabaseSync } from 'node:sqlite'
import { isInRange, type MonthRange } from './monthRange.ts'
import {
  ENTRIES_IN_RANGE,
  isEffective,
  queryEntries,
  STANDING_COLUMNS,
  type VoucherStanding,
} from './voucherSelection.ts'

/** The entries of one subject in vouchers that count alike. */
export interface EntrySum extends VoucherStanding {
  code: string
  period: string
  /** Debit less credit. */
  netCents: bigint
}

/** Debit less credit by subject code. A code whose entries cancel out is there with 0. */
export type Movements = ReadonlyMap<string, bigint>

/** Every bound of a statement is a whole month, so these sums serve all its balances and ranges. */
export function listEntrySums(db: DatabaseSync, ledgerId: number, range: MonthRange): EntrySum[] {
  return queryEntries<EntrySum>(
    db,
    `SELECT entry.subject_code AS code, ${STANDING_COLUMNS}, voucher.period,
       SUM(entry.debit_amount - entry.credit_amount) AS netCents
     ${ENTRIES_IN_RANGE} AND entry.debit_amount <> entry.credit_amount
     GROUP BY code, month, isPosted, isCarryForward, voucher.period`,
    { ledgerId, range },
  ).toArray()
}

export function sumMovements(
  sums: readonly EntrySum[],
  range: MonthRange,
  includeUnpostedVouchers: boolean,
): Movements {
  const movements = new Map<string, bigint>()
  for (const sum of sums) {
    if (isInRange(sum.month, range) && isEffective(sum, includeUnpostedVouchers)) {
      addAmount(movements, sum.code, sum.netCents)
    }
  }
  return movements
}

export function addAmount<Key>(amounts: Map<Key, bigint>, key: Key, cents: bigint): void {
  amounts.set(key, (amounts.get(key) ?? 0n) + cents)
}

export function sumAmounts(amounts: Iterable<bigint>): bigint {
  let sum = 0n
  for (const cents of amounts) sum += cents
  return sum
}
