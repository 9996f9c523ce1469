/*
 * Takes one auxiliary item through creation, renaming, listing and deletion over the window's
 * channels. The calls share one ledger and depend on their order: the item created first is the
 * one addressed as id 1 afterwards.
 */
import { expect, test } from 'vitest'
import { openLedgerWindow } from '../../test/support/features/ledgerWindow.ts'

test('a window keeps the auxiliary items of a ledger', async () => {
  const { ledgerId, call } = await openLedgerWindow()
  const item = { ledgerId, category: 'customer', code: '1', name: '甲' }
  expect(await call('auxiliary:create', item)).toEqual({ success: true })
  expect(await call('auxiliary:update', { id: 1, name: '乙' })).toEqual({ success: true })
  expect(await call('auxiliary:list', ledgerId)).toMatchObject([{ name: '乙' }])
  expect(await call('auxiliary:listByCategory', ledgerId, 'custom')).toEqual([])
  // Categories match by exact spelling: 'custom' is accepted and finds nothing, whereas the
  // capital in 'Customer' makes the read reject.
  await expect(call('auxiliary:listByCategory', ledgerId, 'Customer')).rejects.toThrow('辅助项类别不合法')
  expect(await call('auxiliary:delete', 1)).toEqual({ success: true })
})
