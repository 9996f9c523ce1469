/*
 * Reads chosen vouchers one at a time with their entries, for callers that must see which entries
 * stand together. The query gives one row per entry, and consecutive rows with the same voucher id
 * are folded into one voucher.
 */
import type { DatabaseSync, SQLInputValue } from 'node:sqlite'
import type { MonthRange } from './monthRange.ts'
import {
  ENTRIES_IN_RANGE,
  isEffective,
  queryRange,
  STANDING_COLUMNS,
  type VoucherStanding,
} from './voucherSelection.ts'

export interface SingleEntry {
  code: string
  /** Debit less credit. Never 0. */
  netCents: bigint
  cashFlowItemId: bigint | null
}

export interface SingleVoucher {
  id: bigint
  date: string
  month: string
  period: string
  /** In the order of their rows. */
  entries: SingleEntry[]
}

interface VoucherSearch {
  ledgerId: number
  range: MonthRange
  includeUnpostedVouchers: boolean
  /** SQL over `voucher`, with its named values. */
  condition: string
  /**
   * Bound beside `ledgerId`, `firstDay` and `lastDay`; a value under one of these names would
   * replace the bound.
   */
  values?: Record<string, SQLInputValue>
}

type EntryRow = SingleEntry & VoucherStanding & Omit<SingleVoucher, 'entries'>

/** The few effective vouchers that sums cannot describe, whole and in the order of their ids. */
export function* readSingleVouchers(db: DatabaseSync, search: VoucherSearch): Generator<SingleVoucher> {
  const rows = queryRange<EntryRow>(
    db,
    `SELECT voucher.id, voucher.voucher_date AS date, voucher.period, ${STANDING_COLUMNS}, entry.subject_code AS code,
       entry.debit_amount - entry.credit_amount AS netCents, entry.cash_flow_item_id AS cashFlowItemId
     ${ENTRIES_IN_RANGE} AND ${search.condition} AND entry.debit_amount <> entry.credit_amount
     ORDER BY voucher.id, entry.row_order, entry.id`,
    search,
    search.values,
  )
  let voucher: SingleVoucher | undefined
  for (const row of rows) {
    // Standing belongs to the voucher, so its rows are skipped or kept together.
    if (!isEffective(row, search.includeUnpostedVouchers)) continue
    const { id, date, month, period, code, netCents, cashFlowItemId } = row
    // This relies on the sort by voucher id: with rows of two vouchers mixed, one voucher would
    // come out in pieces.
    if (voucher?.id !== id) {
      if (voucher) yield voucher
      voucher = { id, date, month, period, entries: [] }
    }
    voucher.entries.push({ code, netCents, cashFlowItemId })
  }
  // The loop hands over a voucher when the next begins, so the last is still held here.
  if (voucher) yield voucher
}
