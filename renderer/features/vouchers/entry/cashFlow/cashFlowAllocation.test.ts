/*
 * Checks the cash-flow rules on plain rows, without a screen: first when a row should hint that
 * its item is still to be given, then one allocation from opening the draft to writing it back.
 * The second test hands each draft on to the next step, so its steps depend on their order.
 */
import { expect, test } from 'vitest'
import { createEmptyRow, type VoucherEntryGridRow } from '../grid/gridRow.ts'
import {
  allocateCashFlow,
  chooseCashFlowItem,
  draftCashFlow,
  isAllocationChanged,
  listCashFlowCandidates,
  shouldShowPendingCashFlowHint,
  tickCashFlowRow,
} from './cashFlowAllocation.ts'

/**
 * A subject is filled in because rows without one are neither candidates nor counterparts.
 */
function entry(changes: Partial<VoucherEntryGridRow>): VoucherEntryGridRow {
  return { ...createEmptyRow(), subjectCode: '1', ...changes }
}

const BANK = entry({ isCashFlow: true, debit: '100' })
const CASH = entry({ isCashFlow: true, credit: '100' })
const SALES = entry({ credit: '100' })

// One opposite row that isn't cash is enough for the hint, even beside cash. Cash on the same side
// is no counterpart, so that row waits too.
test.each([
  ['alone', BANK, [], true],
  ['beside sales', BANK, [SALES], true],
  ['beside cash', BANK, [CASH], false],
  ['beside cash and sales', BANK, [CASH, SALES], true],
  ['beside sales without a subject', BANK, [{ ...SALES, subjectCode: '' }, CASH], false],
  ['beside cash on the same side', BANK, [{ ...CASH, debit: '1', credit: '' }], true],
  ['with its item', { ...BANK, cashFlowItemId: 7 }, [SALES], false],
  ['without a subject', { ...BANK, subjectCode: '' }, [SALES], false],
  ['of another kind', SALES, [BANK], false],
])('whether a cash entry %s waits for its item', (_, row, others, expected) => {
  expect(shouldShowPendingCashFlowHint([row, ...others], 0, row)).toBe(expected)
})

test('an allocation is edited aside and changes the rows at once, or not at all', () => {
  const rows = [{ ...BANK, cashFlowItemId: 7 }, SALES, CASH]
  const candidates = listCashFlowCandidates(rows)
  const opened = draftCashFlow(candidates)
  expect(candidates.map(({ index }) => index)).toEqual([0, 2])
  expect(isAllocationChanged(candidates, opened)).toBe(false)

  // BANK loses its 7 by being unticked, and CASH is ticked without an item, which blocks the whole
  // allocation.
  const ticked = tickCashFlowRow(tickCashFlowRow(opened, BANK.id, false), CASH.id, true)
  expect(isAllocationChanged(candidates, ticked)).toBe(true)
  expect(allocateCashFlow(rows, ticked)).toBeNull()
  expect(allocateCashFlow(rows, chooseCashFlowItem(ticked, CASH.id, ''))).toBeNull()

  const chosen = chooseCashFlowItem(ticked, CASH.id, '9')
  // SALES has no entry in the draft, so its row is passed through as it was.
  expect(allocateCashFlow(rows, chosen)?.map((row) => row.cashFlowItemId)).toEqual([null, null, 9])
})
