/*
 * Takes one cash-flow mapping through creation, a refused duplicate, an update and deletion in a
 * single ledger. The id from the first creation is carried through the later calls.
 */
import { expect, test } from 'vitest'
import type { CashFlowItemRow } from '../../shared/contracts/requests/cashFlow.ts'
import { openLedgerWindow } from '../../test/support/features/ledgerWindow.ts'

test('a window keeps the cash-flow rules of a ledger', async () => {
  const { ledgerId, call } = await openLedgerWindow()
  // The item id comes from the ledger's own list, so the test does not depend on how the items are
  // numbered.
  const [item] = (await call('cashFlow:items', ledgerId)) as CashFlowItemRow[]
  const rule = {
    subjectCode: '1002',
    counterpartSubjectCode: '6001',
    entryDirection: 'inflow',
    cashFlowItemId: item!.id,
  }
  const created = await call('cashFlow:createMapping', { ledgerId, ...rule })
  expect(created).toEqual({ success: true, id: expect.any(Number) })
  const { id } = created as { id: number }
  // The same rule a second time breaks a unique constraint. The write answers with a failure reply
  // under INTERNAL_ERROR and does not reject.
  expect(await call('cashFlow:createMapping', { ledgerId, ...rule })).toEqual({
    success: false,
    error: expect.stringContaining('UNIQUE constraint failed'),
    errorCode: 'INTERNAL_ERROR',
    errorDetails: null,
  })
  expect(await call('cashFlow:updateMapping', { ...rule, id, entryDirection: 'outflow' })).toEqual({
    success: true,
  })
  expect(await call('cashFlow:mappings', ledgerId)).toContainEqual(
    expect.objectContaining({ id, entry_direction: 'outflow' }),
  )
  expect(await call('cashFlow:deleteMapping', id)).toEqual({ success: true })
  // Reads behave differently from writes: an unknown ledger makes the call reject.
  await expect(call('cashFlow:mappings', 99)).rejects.toThrow('账套不存在')
})
