/*
 * Tests the cash-flow and opening-balance requests from a window down to a test database. Each
 * test opens its own books, sends requests through the message channel as a page would, and reads
 * the result back with a second request. Writing requests answer a refusal with success false,
 * while the lists reject the call.
 */
import { expect, test } from 'vitest'
import type { CashFlowItemRow } from '../../shared/contracts/requests/cashFlow.ts'
import { createTestLedger } from '../../test/support/books.ts'
import { createTestContext } from '../../test/support/commandContext.ts'
import { createTestIpc } from '../../test/support/ipc.ts'
import { openTestDatabase } from '../../test/support/testDatabase.ts'
import { registerCashFlowHandlers } from './cashFlowHandlers.ts'
import { registerInitialBalanceHandlers } from './initialBalanceHandlers.ts'

async function openBooks() {
  const db = openTestDatabase()
  const admin = createTestContext({ db, isAdmin: true })
  const ledgerId = await createTestLedger(admin)
  // The ledger is created with the administrator's context, and the window belongs to the same
  // actor, so access rights do not get in the way.
  const ipc = createTestIpc(db)
  registerCashFlowHandlers(ipc)
  registerInitialBalanceHandlers(ipc)
  const window = ipc.openWindow(admin.actor)
  return {
    ledgerId,
    call: (request: string, ...args: unknown[]) => ipc.messages.call(window, request, ...args),
  }
}

test('a window keeps the cash-flow rules of a ledger', async () => {
  const { ledgerId, call } = await openBooks()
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
  // The same rule a second time hits the database's unique constraint, which reaches the window as
  // an INTERNAL_ERROR.
  expect(await call('cashFlow:createMapping', { ledgerId, ...rule })).toEqual({
    success: false,
    error: expect.stringContaining('UNIQUE constraint failed'),
    errorCode: 'INTERNAL_ERROR',
    errorDetails: null,
  })
  // The update sends no ledgerId: the mapping's own id is enough to find it.
  expect(await call('cashFlow:updateMapping', { ...rule, id, entryDirection: 'outflow' })).toEqual({
    success: true,
  })
  expect(await call('cashFlow:mappings', ledgerId)).toContainEqual(
    expect.objectContaining({ id, entry_direction: 'outflow' }),
  )
  expect(await call('cashFlow:deleteMapping', id)).toEqual({ success: true })
  await expect(call('cashFlow:mappings', 99)).rejects.toThrow('账套不存在')
})

test('a window keeps the opening balances of a ledger', async () => {
  const { ledgerId, call } = await openBooks()
  // The amount goes in as the text '1' and is listed below as the number 100.
  const balances = { ledgerId, period: '2026-01', entries: [{ subjectCode: '1001', debitAmount: '1' }] }
  expect(await call('initialBalance:save', balances)).toEqual({ success: true })
  expect(await call('initialBalance:list', ledgerId, '2026-01')).toContainEqual(
    expect.objectContaining({ subject_code: '1001', debit_amount: 100 }),
  )
  // Spreading undefined over the period drops it from otherwise valid balances, so the refusal can
  // only concern that field.
  expect(await call('initialBalance:save', { ...balances, period: undefined })).toEqual({
    success: false,
    error: '缺少会计期间 period',
    errorCode: 'VALIDATION_ERROR',
    errorDetails: { field: 'period' },
  })
  await expect(call('initialBalance:list', ledgerId)).rejects.toThrow('缺少会计期间 period')
})
