/*
 * Takes one subject through creation, search, renaming and deletion from a ledger's window, with
 * two failures on the way.
 */
import { expect, test } from 'vitest'
import { openLedgerWindow } from '../../test/support/features/ledgerWindow.ts'

test('a window keeps the subjects of a ledger', async () => {
  const { ledgerId, call } = await openLedgerWindow()
  const subject = { ledgerId, parentCode: '1002', code: '100201', name: '工行' }
  expect(await call('subject:create', subject)).toEqual({ success: true })
  // The same code twice in one ledger breaks the unique constraint, and the database's own message
  // reaches the window.
  expect(await call('subject:create', subject)).toEqual({
    success: false,
    error: 'UNIQUE constraint failed: subjects.ledger_id, subjects.code',
    errorCode: 'INTERNAL_ERROR',
    errorDetails: null,
  })
  // Creation returns no id, so it is looked up by name.
  const [{ id: subjectId }] = (await call('subject:search', ledgerId, '工行')) as [{ id: number }]
  expect(await call('subject:update', { subjectId, name: '农行' })).toEqual({ success: true })
  expect(await call('subject:list', ledgerId)).toContainEqual(
    expect.objectContaining({ id: subjectId, name: '农行' }),
  )
  expect(await call('subject:delete', subjectId)).toEqual({ success: true })
  // Without a ledger the read rejects the call, whereas the failed write above was answered.
  await expect(call('subject:list')).rejects.toThrow('缺少账套 ledgerId')
})
