/*
 * Takes three vouchers through saving, audit, posting, reversal, deletion, restoring and
 * renumbering, by requests sent from the windows of four users with different rights. After the
 * main steps it reads balances and rows straight from the database, and the operation log closes
 * the account. The steps build on each other: voucher and user numbers follow from the order in
 * which they were made.
 */
import { expect, test } from 'vitest'
import { registerIpcHandlers } from '../../main/ipc/registerIpcHandlers.ts'
import type { UserPermissions } from '../../shared/contracts/permissions.ts'
import { createTestContext } from '../support/commandContext.ts'
import { createTestIpc } from '../support/ipc.ts'
import { openTestDatabase } from '../support/testDatabase.ts'

// Expenses have another subject code in each standard; the payable side, 2202, is the same in
// both.
test.each([
  ['enterprise', '6602'],
  ['npo', '5301'],
])('vouchers of %s books live from entry to renumbering', async (standardType, expense) => {
  const db = openTestDatabase()
  const ipc = createTestIpc(db)
  registerIpcHandlers(ipc)
  /** The requests of a window at which this user has signed in. */
  const signIn = (username: string, user: { isAdmin?: boolean; permissions?: UserPermissions }) => {
    // The other users are given ledger 1 by number, which holds because the administrator creates
    // that ledger first in an empty database.
    const ledgerIds = user.isAdmin ? [] : [1]
    const window = ipc.openWindow(createTestContext({ db, username, ledgerIds, ...user }).actor)
    return (request: string, ...args: unknown[]) => ipc.messages.call(window, request, ...args)
  }
  // Sign-in order settles the user numbers checked later: the administrator is 1 and the auditor,
  // third to sign in, is 3.
  const admin = signIn('主管', { isAdmin: true })
  const ledger = { name: '甲公司', standardType, startPeriod: '2026-01' }
  expect(await admin('ledger:create', ledger)).toEqual({ success: true, id: 1 })
  const clerk = signIn('制单', { permissions: { voucher_entry: true } })
  const auditor = signIn('审核', { permissions: { audit: true } })
  const bookkeeper = signIn('记账', { permissions: { bookkeeping: true } })

  const save = (amount: string) =>
    clerk('voucher:save', {
      ledgerId: 1,
      voucherDate: '2026-01-31',
      entries: [
        { subjectCode: expense, debitAmount: amount },
        { subjectCode: '2202', creditAmount: amount },
      ],
    })
  const act = (user: typeof admin, action: string, voucherIds: number[], fields: object = {}) =>
    user('voucher:batchAction', { action, voucherIds, ...fields })
  // A voucher in the wrong state is skipped without failing the rest, so processed(2, 3) expects
  // success with one skipped.
  const processed = (processedCount: number, requestedCount = processedCount) => ({
    success: true,
    processedCount,
    skippedCount: requestedCount - processedCount,
    requestedCount,
  })
  /** What the posted vouchers come to, in cents. */
  const findBalance = (subjectCode: string) =>
    db
      .prepare(
        `SELECT total(debit_amount - credit_amount) AS balance
         FROM voucher_entries JOIN vouchers ON vouchers.id = voucher_id WHERE status = 2 AND subject_code = ?`,
      )
      .get(subjectCode)?.balance

  expect(await save('100.10')).toMatchObject({ voucherId: 1, voucherNumber: 1 })
  expect(await save('20.20')).toMatchObject({ voucherId: 2, voucherNumber: 2 })
  expect(await save('3')).toMatchObject({ voucherId: 3, voucherNumber: 3 })
  expect(await act(auditor, 'audit', [1, 2])).toEqual(processed(2))
  // Voucher 3 was not audited and is passed over. The balance below is therefore 10010 + 2020 =
  // 12030 cents, without its 300.
  expect(await act(bookkeeper, 'bookkeep', [1, 2, 3])).toEqual(processed(2, 3))
  expect([findBalance(expense), findBalance('2202')]).toEqual([12030, -12030])

  const reversal = { reason: '金额有误', approvalTag: '审批-1' }
  // The right to post does not include the right to take a posting back, even with a reason and an
  // approval given.
  expect(await act(bookkeeper, 'unbookkeep', [1, 2], reversal)).toMatchObject({ errorCode: 'FORBIDDEN' })
  expect(await act(admin, 'unbookkeep', [1], reversal)).toEqual(processed(1))
  expect([findBalance(expense), findBalance('2202')]).toEqual([2020, -2020])
  // The reversal leads back to audited, not to new: the auditor stays, the bookkeeper is cleared,
  // and the time of the old posting is kept beside who reversed it, when and why.
  expect(db.prepare('SELECT * FROM vouchers WHERE id = 1').get()).toMatchObject({
    status: 1,
    auditor_id: 3,
    bookkeeper_id: null,
    posted_at: expect.any(String),
    emergency_reversal_reason: '金额有误',
    emergency_reversal_by: 1,
    emergency_reversal_at: expect.any(String),
    reversal_approval_tag: '审批-1',
  })

  // Voucher 2 is still posted and cannot be deleted, so one of the two is skipped.
  expect(await act(clerk, 'delete', [1, 2])).toEqual(processed(1, 2))
  expect(await act(clerk, 'restoreDelete', [1])).toEqual(processed(1))
  // Restoring brings the voucher back as it was, with its number and its audit.
  expect(await admin('voucher:list', { ledgerId: 1, voucherId: 1 })).toMatchObject([
    { status: 1, voucher_number: 1, creator_name: '制单', auditor_name: '审核', bookkeeper_name: null },
  ])

  expect(await act(clerk, 'delete', [1])).toEqual(processed(1))
  const january = { ledgerId: 1, period: '2026-01' }
  // A single posted voucher, number 2, blocks renumbering for the whole period. It goes through
  // once that posting is reversed.
  expect(await clerk('voucher:renumber', january)).toMatchObject({
    error: '存在已记账凭证，不允许整理凭证号',
  })
  expect(await act(admin, 'unbookkeep', [2], reversal)).toEqual(processed(1))
  // Voucher 1 is deleted and leaves a gap, so voucher 2 takes number 1 and voucher 3 takes number
  // 2.
  expect(await clerk('voucher:renumber', january)).toMatchObject({ success: true, updatedCount: 2 })
  // Number 1 now belongs to voucher 2, and restoring voucher 1 would give the period the same
  // number twice.
  expect(await act(clerk, 'restoreDelete', [1])).toMatchObject({
    error: '无法恢复已删除凭证：记-1 已被有效凭证占用，请先整理凭证号或另行处理',
  })
  expect(await clerk('period:status', 1, '2026-01')).toMatchObject({
    pending_audit_vouchers: [{ id: 3, voucher_label: '记-0002' }],
    pending_bookkeep_vouchers: [{ id: 2, voucher_label: '记-0001' }],
  })
  // With no posted voucher left the sum runs over no rows. SQLite's total gives 0 there, where sum
  // would give null.
  expect([findBalance(expense), findBalance('2202')]).toEqual([0, 0])

  const logs = db.prepare(`SELECT * FROM operation_logs WHERE module = 'voucher' ORDER BY id`).all()
  // Refused requests leave no entry, and a batch names just the vouchers it processed: posting was
  // asked for 1, 2 and 3 but logs 1,2.
  expect(logs.map((log) => `${log.username} ${log.action} ${log.target_id}`)).toEqual([
    '制单 create 1',
    '制单 create 2',
    '制单 create 3',
    '审核 audit 1,2',
    '记账 bookkeep 1,2',
    '主管 unbookkeep 1',
    '制单 delete 1',
    '制单 restoreDelete 1',
    '制单 delete 1',
    '主管 unbookkeep 2',
    '制单 renumber_voucher_numbers 1:2026-01',
  ])
})
