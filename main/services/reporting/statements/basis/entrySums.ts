import type { DatabaseSync } from 'node:sqlite'
import { isInRange, type MonthRange } from './monthRange.ts'
import {
  isEffective,
  queryRange,
  STANDING_COLUMNS,
  VOUCHER_IS_IN_RANGE,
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

/**
 * Every bound of a statement is a whole month, so these sums serve all its balances and ranges. The vouchers are
 * grouped first: sorting each group's entries by code alone takes half as long as sorting all by five columns.
 */
export function listEntrySums(db: DatabaseSync, ledgerId: number, range: MonthRange): EntrySum[] {
  const groups = queryRange<VoucherStanding & { period: string; ids: string }>(
    db,
    `SELECT ${STANDING_COLUMNS}, voucher.period, json_group_array(voucher.id) AS ids
     FROM vouchers AS voucher WHERE ${VOUCHER_IS_IN_RANGE}
     GROUP BY month, isPosted, isCarryForward, voucher.period`,
    { ledgerId, range },
  )
  const sumByCode = db.prepare(
    `SELECT subject_code AS code, SUM(debit_amount - credit_amount) AS netCents
     FROM json_each(?) AS chosen CROSS JOIN voucher_entries ON voucher_id = chosen.value
     WHERE debit_amount <> credit_amount GROUP BY code`,
  )
  sumByCode.setReadBigInts(true)
  return [...groups].flatMap(({ ids, ...group }) =>
    (sumByCode.all(ids) as { code: string; netCents: bigint }[]).map((sum) => ({ ...group, ...sum })),
  )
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
