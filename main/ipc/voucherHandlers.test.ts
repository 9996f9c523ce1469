/*
 * Takes one ledger through numbering, saving, updating, swapping, deleting and renumbering
 * vouchers, and then reads the runtime log back. It is a single story in which later steps rely on
 * the vouchers that earlier ones left, so a step cannot be moved or dropped alone. The log must
 * list the requests in call order, without those that ask for no line: saving, updating and the
 * period status.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { createTestLedger } from '../../test/support/books.ts'
import { createTestContext, createTestRuntime } from '../../test/support/commandContext.ts'
import { createTestIpc } from '../../test/support/ipc.ts'
import { createTemporaryFolder } from '../../test/support/temporaryFolder.ts'
import { openTestDatabase } from '../../test/support/testDatabase.ts'
import { registerPeriodHandlers } from './periodHandlers.ts'
import { registerVoucherHandlers } from './voucherHandlers.ts'

test('a window works on the vouchers of a ledger, and the log tells how, not what', async () => {
  const folder = createTemporaryFolder()
  const db = openTestDatabase()
  const admin = createTestContext({ db, isAdmin: true })
  const ledgerId = await createTestLedger(admin)
  const ipc = createTestIpc(db, createTestRuntime(folder))
  registerVoucherHandlers(ipc)
  registerPeriodHandlers(ipc)
  const window = ipc.openWindow(admin.actor)
  const call = (request: string, ...args: unknown[]) => ipc.messages.call(window, request, ...args)
  const period = '2026-01'
  // Debit and credit are both 1, so the voucher balances. Its two entries are what the entries
  // request counts later.
  const voucher = {
    ledgerId,
    voucherDate: '2026-01-05',
    entries: [
      { subjectCode: '1122', debitAmount: '1' },
      { subjectCode: '2202', creditAmount: '1' },
    ],
  }

  // Asking for the number does not use it up: the save that follows still gets 1.
  expect(await call('voucher:nextNumber', ledgerId, period)).toBe(1)
  const saved = { success: true, voucherId: 1, voucherNumber: 1, status: 0 }
  expect(await call('voucher:save', voucher)).toEqual(saved)
  expect(await call('voucher:save', voucher)).toMatchObject({ voucherNumber: 2 })
  expect(await call('voucher:update', { ...voucher, voucherId: 1 })).toEqual(saved)
  // The id is sent as text and still narrows the list to one of the two vouchers. The log counts
  // only a number as an id, which is why it says hasVoucherId false below; the empty keyword is
  // false as well.
  expect(await call('voucher:list', { ledgerId, voucherId: '1', keyword: '' })).toMatchObject([{ id: 1 }])
  expect(await call('voucher:entries', 1)).toHaveLength(2)
  expect(await call('voucher:swapPositions', { voucherIds: [2, 1] })).toEqual({
    success: true,
    voucherIds: [2, 1],
  })
  // Removes voucher 1, so voucher 2 is the only one left to renumber. It ends up as 记-0001 and is
  // the one still waiting for audit.
  const batch = { action: 'delete', voucherIds: [1] }
  expect(await call('voucher:batchAction', batch)).toEqual({
    success: true,
    processedCount: 1,
    skippedCount: 0,
    requestedCount: 1,
  })
  const renumbered = { success: true, ledgerId, period, totalCount: 1, updatedCount: 1 }
  expect(await call('voucher:renumber', { ledgerId, period })).toMatchObject(renumbered)
  expect(await call('period:status', ledgerId, period)).toMatchObject({
    is_closed: 0,
    pending_audit_vouchers: [{ id: 2, voucher_label: '记-0001' }],
  })

  // An empty selection is a refused write, so it comes back as a reply with a code.
  expect(await call('voucher:batchAction', { action: 'audit', voucherIds: [] })).toEqual({
    success: false,
    error: '请选择凭证',
    errorCode: 'VALIDATION_ERROR',
    errorDetails: null,
  })
  // Refused reads reject the call and have no reply to inspect.
  await expect(call('voucher:nextNumber', ledgerId, '2026-02')).rejects.toThrow('不一致')
  await expect(call('period:status', ledgerId)).rejects.toThrow('缺少会计期间 period')

  const logs = join(ipc.runtime.userDataPath, 'logs')
  const lines = readFileSync(join(logs, readdirSync(logs)[0]!), 'utf8')
    .trim()
    .split('\n')
  // The status tells the two kinds of failure apart: the refused batch answered and is logged as
  // failed, while the refused read threw and is logged as thrown. No amount, subject code or
  // voucher date appears in a context.
  expect(
    lines.map((line) => JSON.parse(line)).map((line) => [line.channel, line.status, line.context]),
  ).toEqual([
    ['voucher:nextNumber', 'success', { ledgerId, period }],
    [
      'voucher:list',
      'success',
      {
        ledgerId,
        hasVoucherId: false,
        hasPeriod: false,
        hasDateFrom: false,
        hasDateTo: false,
        hasKeyword: false,
        status: null,
      },
    ],
    ['voucher:entries', 'success', { voucherId: 1 }],
    ['voucher:swapPositions', 'success', { requestedCount: 2 }],
    ['voucher:batchAction', 'success', { action: 'delete', requestedCount: 1 }],
    ['voucher:renumber', 'success', { ledgerId, period }],
    ['voucher:batchAction', 'failed', { action: 'audit', requestedCount: 0 }],
    ['voucher:nextNumber', 'thrown', { ledgerId, period: '2026-02' }],
  ])
})
