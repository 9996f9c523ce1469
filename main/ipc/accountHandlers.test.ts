/*
 * Drives the subject and auxiliary handlers through the message channel as one administrator's
 * window, against a fresh ledger. The steps build on each other: an entry is created, changed,
 * listed and deleted in turn. They also show the two ways a request can fail, by a reply with
 * `success: false` or by a rejected call.
 */
import { expect, test } from 'vitest'
import { createTestLedger } from '../../test/support/books.ts'
import { createTestContext } from '../../test/support/commandContext.ts'
import { createTestIpc } from '../../test/support/ipc.ts'
import { openTestDatabase } from '../../test/support/testDatabase.ts'
import { registerAuxiliaryHandlers } from './auxiliaryHandlers.ts'
import { registerSubjectHandlers } from './subjectHandlers.ts'

test('a window keeps the subjects and auxiliary items of a ledger', async () => {
  const db = openTestDatabase()
  const admin = createTestContext({ db, isAdmin: true })
  const ledgerId = await createTestLedger(admin)
  const ipc = createTestIpc(db)
  registerSubjectHandlers(ipc)
  registerAuxiliaryHandlers(ipc)
  const window = ipc.openWindow(admin.actor)
  const call = (request: string, ...args: unknown[]) => ipc.messages.call(window, request, ...args)

  const item = { ledgerId, category: 'customer', code: '1', name: '甲' }
  expect(await call('auxiliary:create', item)).toEqual({ success: true })
  // The item made just before is the first in a new database, hence id 1.
  expect(await call('auxiliary:update', { id: 1, name: '乙' })).toEqual({ success: true })
  expect(await call('auxiliary:list', ledgerId)).toMatchObject([{ name: '乙' }])
  // `custom` is a valid category without items and gives an empty list, while the capital in
  // `Customer` makes the next one invalid.
  expect(await call('auxiliary:listByCategory', ledgerId, 'custom')).toEqual([])
  await expect(call('auxiliary:listByCategory', ledgerId, 'Customer')).rejects.toThrow('辅助项类别不合法')
  expect(await call('auxiliary:delete', 1)).toEqual({ success: true })

  const subject = { ledgerId, parentCode: '1002', code: '100201', name: '工行' }
  expect(await call('subject:create', subject)).toEqual({ success: true })
  // The same code in the same ledger breaks the unique constraint, and this write answers with the
  // failure instead of rejecting.
  expect(await call('subject:create', subject)).toEqual({
    success: false,
    error: 'UNIQUE constraint failed: subjects.ledger_id, subjects.code',
    errorCode: 'INTERNAL_ERROR',
    errorDetails: null,
  })
  // Creating replies without an id, so the search supplies it for the steps that follow.
  const [{ id: subjectId }] = (await call('subject:search', ledgerId, '工行')) as [{ id: number }]
  expect(await call('subject:update', { subjectId, name: '农行' })).toEqual({ success: true })
  expect(await call('subject:list', ledgerId)).toContainEqual(
    expect.objectContaining({ id: subjectId, name: '农行' }),
  )
  expect(await call('subject:delete', subjectId)).toEqual({ success: true })
  await expect(call('subject:list')).rejects.toThrow('缺少账套 ledgerId')
})
