/*
 * Saves an opening balance and reads it back, then leaves out the period in both directions. The
 * missing period comes back as a failure reply from the write and as a rejection from the read.
 */
import { expect, test } from 'vitest'
import { openLedgerWindow } from '../../test/support/features/ledgerWindow.ts'

test('a window keeps the opening balances of a ledger', async () => {
  const { ledgerId, call } = await openLedgerWindow()
  // The amount is sent as text in whole units and stored in hundredths: '1' is read back as 100.
  const balances = { ledgerId, period: '2026-01', entries: [{ subjectCode: '1001', debitAmount: '1' }] }
  expect(await call('initialBalance:save', balances)).toEqual({ success: true })
  expect(await call('initialBalance:list', ledgerId, '2026-01')).toContainEqual(
    expect.objectContaining({ subject_code: '1001', debit_amount: 100 }),
  )
  expect(await call('initialBalance:save', { ...balances, period: undefined })).toEqual({
    success: false,
    error: '缺少会计期间 period',
    errorCode: 'VALIDATION_ERROR',
    errorDetails: { field: 'period' },
  })
  await expect(call('initialBalance:list', ledgerId)).rejects.toThrow('缺少会计期间 period')
})
