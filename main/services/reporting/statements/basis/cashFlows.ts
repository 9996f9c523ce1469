import type { DatabaseSync } from 'node:sqlite'
import type { ReportScope } from '../../../../../shared/contracts/statement.ts'
import { getRootCode } from '../../../../../shared/subjects/subjectParents.ts'
import { addAmount } from './entrySums.ts'
import { getPriorYearRange, isInRange, type MonthRange, spanRanges } from './monthRange.ts'
import { readSingleVouchers, type SingleEntry } from './singleVouchers.ts'
import {
  ENTRIES_IN_RANGE,
  isEffective,
  queryRange,
  STANDING_COLUMNS,
  type VoucherStanding,
} from './voucherSelection.ts'

export interface CashFlowItem {
  code: string
  name: string
}

/** How a statement sorts the entries that carry a cash-flow item. */
export interface CashFlowSorting {
  /** Finding the counterparts doubles the work; without them `findLine` is given none. */
  needsCounterparts: boolean
  /** The counterparts are the top-level subjects of the voucher's entries without an item. */
  findLine(item: CashFlowItem, counterpartRoots: readonly string[]): string | undefined
}

/** Money received less money paid, by line. */
export type CashFlowsByLine = ReadonlyMap<string, bigint>

interface CashFlow {
  month: string
  itemId: bigint
  counterpartRoots: readonly string[]
  netCents: bigint
}

interface FlowSearch {
  ledgerId: number
  range: MonthRange
  includeUnpostedVouchers: boolean
}

/** The flows of the scope, and of the same months one year earlier. */
export function sumCashFlows(
  db: DatabaseSync,
  ledgerId: number,
  scope: ReportScope,
  { needsCounterparts, findLine }: CashFlowSorting,
): { current: CashFlowsByLine; previous: CashFlowsByLine } {
  const priorRange = getPriorYearRange(scope)
  const { includeUnpostedVouchers } = scope
  const search = { ledgerId, range: spanRanges(priorRange, scope), includeUnpostedVouchers }
  const items = readItems(db, ledgerId)
  const [current, previous] = [new Map<string, bigint>(), new Map<string, bigint>()]
  for (const flows of [readTaggedSums(db, search, needsCounterparts), readTransferOffsets(db, search)]) {
    for (const { month, itemId, counterpartRoots, netCents } of flows) {
      const item = items.get(Number(itemId))
      const line = item && findLine(item, needsCounterparts ? counterpartRoots : [])
      if (line === undefined) continue
      if (isInRange(month, scope)) addAmount(current, line, netCents)
      if (isInRange(month, priorRange)) addAmount(previous, line, netCents)
    }
  }
  return { current, previous }
}

function readItems(db: DatabaseSync, ledgerId: number): Map<number, CashFlowItem> {
  const query = db.prepare('SELECT id, code, name FROM cash_flow_items WHERE ledger_id = ?')
  const items = query.all(ledgerId) as unknown as (CashFlowItem & { id: number })[]
  return new Map(items.map((item) => [item.id, item]))
}

const COUNTERPART_ROOTS = `(SELECT json_group_array(DISTINCT substr(subject_code, 1, 4)) FROM voucher_entries
  WHERE voucher_id = voucher.id AND cash_flow_item_id IS NULL)`

function* readTaggedSums(
  db: DatabaseSync,
  search: FlowSearch,
  needsCounterparts: boolean,
): Generator<CashFlow> {
  const sums = queryRange<VoucherStanding & { itemId: bigint; roots: string; netCents: bigint }>(
    db,
    `SELECT ${STANDING_COLUMNS}, entry.cash_flow_item_id AS itemId,
       ${needsCounterparts ? COUNTERPART_ROOTS : `'[]'`} AS roots,
       SUM(entry.debit_amount - entry.credit_amount) AS netCents
     ${ENTRIES_IN_RANGE} AND entry.cash_flow_item_id IS NOT NULL
     GROUP BY month, isPosted, isCarryForward, itemId, roots`,
    search,
  )
  for (const sum of sums) {
    if (!isEffective(sum, search.includeUnpostedVouchers)) continue
    yield {
      month: sum.month,
      itemId: sum.itemId,
      counterpartRoots: JSON.parse(sum.roots),
      netCents: sum.netCents,
    }
  }
}

const HAS_UNTAGGED_CASH_AND_ITEM = `EXISTS (
    SELECT 1 FROM voucher_entries WHERE voucher_id = voucher.id AND cash_flow_item_id IS NULL
      AND subject_code IN (SELECT value FROM json_each(:cashCodes))
  ) AND EXISTS (SELECT 1 FROM voucher_entries WHERE voucher_id = voucher.id AND cash_flow_item_id IS NOT NULL)`

/**
 * 3,000 drawn from the bank with a fee of 15 credit the bank with 3,015 under one item, but only 15 left the
 * books. These amounts take back what such vouchers only moved between cash subjects.
 */
function* readTransferOffsets(db: DatabaseSync, search: FlowSearch): Generator<CashFlow> {
  const cashSubjects = db.prepare('SELECT code FROM subjects WHERE ledger_id = ? AND is_cash_flow = 1')
  const cashCodes = new Set(cashSubjects.all(search.ledgerId).map(({ code }) => code as string))
  const values = { cashCodes: JSON.stringify([...cashCodes]) }
  const vouchers = readSingleVouchers(db, { ...search, condition: HAS_UNTAGGED_CASH_AND_ITEM, values })
  for (const { month, entries } of vouchers) {
    const untagged = entries.filter(({ cashFlowItemId }) => cashFlowItemId === null)
    const counterpartRoots = untagged.map(({ code }) => getRootCode(code))
    const transfers = untagged.filter(({ code }) => cashCodes.has(code))
    for (const offset of planOffsets(entries, transfers)) yield { month, counterpartRoots, ...offset }
  }
}

/** Takes the transfers off the entries with an item on the other side, in row order, each down to 0 at most. */
function* planOffsets(
  entries: readonly SingleEntry[],
  transfers: readonly SingleEntry[],
): Generator<Pick<CashFlow, 'itemId' | 'netCents'>> {
  for (const side of [1n, -1n]) {
    let restCents = 0n
    for (const { netCents } of transfers) if (netCents * side > 0n) restCents += netCents * side
    for (const { cashFlowItemId, netCents } of entries) {
      const sizeCents = -netCents * side
      if (cashFlowItemId === null || sizeCents < 0n) continue
      const takenCents = sizeCents < restCents ? sizeCents : restCents
      restCents -= takenCents
      yield { itemId: cashFlowItemId, netCents: takenCents * side }
    }
  }
}
