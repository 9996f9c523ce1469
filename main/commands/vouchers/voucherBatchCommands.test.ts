/*
 * Checks the batch command for vouchers: which statuses each action takes, what it writes, and
 * when it refuses a whole batch. Vouchers are saved through the normal command and then forced
 * into a status by SQL, so that each case starts from a known row. A voucher in an unfitting
 * status is merely skipped and counted, whereas a refusal must leave vouchers and log untouched.
 * The helpers flatten rows and errors into short strings to keep the expectations readable.
 */
import type { DatabaseSync } from 'node:sqlite'
import { beforeEach, expect, test } from 'vitest'
import type { UserPermissions } from '../../../shared/contracts/permissions.ts'
import type { VoucherStatus } from '../../../shared/contracts/requests/voucher.ts'
import { createTestLedger, runCommand, saveTestVoucher } from '../../../test/support/books.ts'
import { createTestContext } from '../../../test/support/commandContext.ts'
import { openTestDatabase } from '../../../test/support/testDatabase.ts'
import type { CommandContext } from '../framework/types.ts'
import { voucherBatchActionCommand } from './voucherBatchCommands.ts'

/**
 * Code and message in one string, the form in which refuse returns an error.
 */
const DENIED = 'UNAUTHORIZED 登录态已失效或无权访问，请重新登录'
const FORBIDDEN = 'FORBIDDEN 无权限执行该操作'
const UNKNOWN_ACTION =
  'VALIDATION_ERROR action 仅支持 audit、unaudit、bookkeep、unbookkeep、delete、restoreDelete、purgeDelete'

let db: DatabaseSync
let admin: CommandContext
let ledgerId: number

beforeEach(async () => {
  db = openTestDatabase()
  admin = createTestContext({ db, username: 'boss', isAdmin: true })
  ledgerId = await createTestLedger(admin)
})

/** A voucher that has come to this status, remembering where it was deleted from. */
async function addVoucher(
  status: VoucherStatus,
  deletedFrom: VoucherStatus | null = null,
  ledger = ledgerId,
) {
  // The SQL after this bypasses the rules of the commands. It sets auditor and bookkeeper whatever
  // the status, so a test can see which of them an action clears, and it sets updated_at to the
  // word 'then', which no real update would write.
  const { voucherId } = await saveTestVoucher(admin, ledger)
  db.prepare(
    `UPDATE vouchers SET status = ?, deleted_from_status = ?, auditor_id = 1, bookkeeper_id = 1,
       updated_at = 'then' WHERE id = ?`,
  ).run(status, deletedFrom, voucherId)
  return voucherId
}

const run = (action: string, voucherIds: number[], fields: object = {}) =>
  runCommand(admin, voucherBatchActionCommand, { action, voucherIds, ...fields })

/** Why a batch failed; it must have changed nothing. */
async function refuse(payload: unknown, context = admin): Promise<string> {
  // Whole tables are compared, so a single changed column or one extra log row fails the test.
  const dump = () => ['vouchers', 'operation_logs'].map((table) => db.prepare(`SELECT * FROM ${table}`).all())
  const before = dump()
  const { error } = await voucherBatchActionCommand(context, payload)
  expect(dump()).toEqual(before)
  return `${error?.code} ${error?.message}`
}

/**
 * Joins the columns of a row with blanks, as in '1 1 - -'. Null would come out as an empty string,
 * hence the ifnull in some callers.
 */
const listVouchers = (columns: string) =>
  db
    .prepare(`SELECT ${columns} FROM vouchers ORDER BY id`)
    .all()
    .map((row) => Object.values(row).join(' '))

/**
 * The filter leaves out the entries made by saving the vouchers.
 */
const listLogs = () =>
  db
    .prepare(`SELECT * FROM operation_logs WHERE target_type = 'voucher_batch' ORDER BY id`)
    .all()
    .map((row) => ({ ...row, details: JSON.parse(row.details_json as string) }))

// The statuses are those expected afterwards for four vouchers that start as 0, 1, 2 and 3.
// Auditing takes 0 to 1 and bookkeeping 1 to 2, with their reversals going back; deleting takes
// both 0 and 1 to 3. Restoring gives 0 here because no earlier status is remembered, and purging
// leaves three rows.
test.each([
  ['audit', ['1', '1', '2', '3'], 1],
  ['unaudit', ['0', '0', '2', '3'], 1],
  ['bookkeep', ['0', '2', '2', '3'], 1],
  ['unbookkeep', ['0', '1', '1', '3'], 1],
  ['delete', ['3', '3', '2', '3'], 2],
  ['restoreDelete', ['0', '1', '2', '0'], 1],
  ['purgeDelete', ['0', '1', '2'], 1],
])('%s takes the vouchers that it fits and skips the others', async (action, statuses, processedCount) => {
  const ids = []
  // Saved one after another, so that the ids rise with the statuses and the list ordered by id can
  // be compared directly.
  for (const status of [0, 1, 2, 3] as const) ids.push(await addVoucher(status))
  // Reason and approval tag go along with every action, although only unbookkeep demands them.
  const result = await run(action, ids.toReversed(), { reason: '错账', approvalTag: 'A1' })
  expect(result).toEqual({ processedCount, skippedCount: 4 - processedCount, requestedCount: 4 })
  expect(listVouchers('status')).toEqual(statuses)
  // Skipped vouchers must keep their old time. After a purge no row counts as touched, since the
  // processed one is gone.
  const touched = listVouchers('updated_at').filter((time) => time !== 'then')
  expect(touched).toHaveLength(action === 'purgeDelete' ? 0 : processedCount)
  expect(listLogs()).toHaveLength(1)
})

test('a deleted voucher comes back as it was, once its number is free', async () => {
  // Deleted from an unknown status, then from 0, 1 and 2.
  const ids = [await addVoucher(3), await addVoucher(3, 0), await addVoucher(3, 1), await addVoucher(3, 2)]
  // Gives each voucher a word of its own, so that no two numbers can collide on the way back.
  db.exec(`UPDATE vouchers SET voucher_word = '记' || id`)
  await run('restoreDelete', ids)
  const columns = `status, ifnull(auditor_id, '-'), ifnull(bookkeeper_id, '-'), ifnull(deleted_from_status, '-')`
  // A voucher back at 0, or with no remembered status, loses auditor and bookkeeper; at 1 it keeps
  // the auditor, at 2 both. The remembered status is cleared each time.
  expect(listVouchers(columns)).toEqual(['0 - - -', '0 - - -', '1 1 - -', '2 1 1 -'])

  // Deletes the first two again and gives both the same number.
  db.exec(`UPDATE vouchers SET status = 3, voucher_word = '记', voucher_number = 7 WHERE id < ${ids[2]}`)
  const taken = 'INTERNAL_ERROR 无法恢复已删除凭证：记-7 已被有效凭证占用，请先整理凭证号或另行处理'
  // Neither voucher is active yet, but restored together they would clash with each other, so the
  // batch is refused. One alone succeeds, and from then on it blocks the other.
  expect(await refuse({ action: 'restoreDelete', voucherIds: [ids[0], ids[1]] })).toBe(taken)
  await run('restoreDelete', [ids[1]!])
  expect(await refuse({ action: 'restoreDelete', voucherIds: [ids[0]] })).toBe(taken)
})

test('a purged voucher leaves nothing behind, unless it was once posted', async () => {
  const [id, posted] = [await addVoucher(3, 1), await addVoucher(3, 2)]
  db.prepare(
    `INSERT INTO voucher_source_links (voucher_id, source_type, source_record_id) VALUES (?, 'electronic_voucher', 1)`,
  ).run(id)
  // The once posted voucher is not skipped: it stops the whole batch, including the one that could
  // be purged.
  expect(await refuse({ action: 'purgeDelete', voucherIds: [id, posted] })).toBe(
    'INTERNAL_ERROR 历史已记账凭证不得彻底删除，请先恢复其已记账状态',
  )
  await run('purgeDelete', [id])
  expect(db.prepare('SELECT DISTINCT voucher_id AS id FROM voucher_entries').all()).toEqual([{ id: posted }])
  expect(db.prepare('SELECT * FROM voucher_source_links').all()).toEqual([])
  // With the row gone, the log's before snapshot is what still describes the voucher.
  expect(listLogs()).toMatchObject([{ target_id: `${id}`, details: { before: [{ id }], after: [] } }])
})

test('each ledger gets its own entry in the operation log', async () => {
  const otherLedgerId = await createTestLedger(admin)
  // Saved before the other three, so it has the lowest id. Its ledger's entry is expected first
  // although the request names it last.
  const other = await addVoucher(2, null, otherLedgerId)
  const [first, second] = [await addVoucher(2), await addVoucher(2)]
  const skipped = await addVoucher(0)
  const reversal = { reason: ' 错账 ', approvalTag: ' A1 ' }
  // The request is out of order on purpose; the log lists the ids in ascending order.
  const result = await run('unbookkeep', [second, skipped, first, other], reversal)
  expect(result).toEqual({ processedCount: 3, skippedCount: 1, requestedCount: 4 })
  const common = {
    username: 'boss',
    module: 'voucher',
    action: 'unbookkeep',
    reason: '错账',
    approval_tag: 'A1',
  }
  // The counts are split by ledger and add up to the result: 1 + 2 processed, 0 + 1 skipped, 1 + 3
  // requested.
  expect(listLogs()).toMatchObject([
    {
      ...common,
      ledger_id: otherLedgerId,
      target_id: `${other}`,
      details: { processedCount: 1, skippedCount: 0, requestedCount: 1 },
    },
    {
      ...common,
      ledger_id: ledgerId,
      target_id: `${first},${second}`,
      details: { processedCount: 2, skippedCount: 1, requestedCount: 3 },
    },
  ])
  const voucher = {
    id: other,
    status: 2,
    deleted_from_status: null,
    ledger_id: otherLedgerId,
    period: '2026-01',
    voucher_number: 1,
    voucher_word: '记',
    auditor_id: 1,
    bookkeeper_id: 1,
  }
  // Reversing the bookkeeping takes status 2 to 1 and clears the bookkeeper, but the auditor
  // stays.
  expect(listLogs()[0]?.details).toMatchObject({
    before: [voucher],
    after: [{ ...voucher, status: 1, bookkeeper_id: null }],
  })

  // This voucher is at 1 after the reversal and can be posted again. Reason and tag are sent here
  // too, yet only a reversal stores them.
  await run('bookkeep', [first], reversal)
  expect(listLogs()[2]).toMatchObject({ reason: null, approval_tag: null })
})

// Rows without permissions run as the administrator. Those with {} show that the voucher list is
// checked before the rights, and 'Audit' shows that the rights come before the name of the action
// is judged: a plain user gets FORBIDDEN, the administrator the list of actions. 'constructor' is
// there because every plain object inherits that name, which must not pass for an action. A
// repeated id is refused like an unknown one.
test.each<[payload: unknown, refusal: string, permissions?: UserPermissions]>([
  [{ action: 'audit', voucherIds: [] }, 'VALIDATION_ERROR 请选择凭证', {}],
  [{ action: 'audit' }, 'VALIDATION_ERROR voucherIds 必须为正整数数组', {}],
  [{ action: 'audit', voucherIds: [1, 99] }, 'VALIDATION_ERROR 存在无效凭证，操作中止'],
  [{ action: 'audit', voucherIds: [1, 1] }, 'VALIDATION_ERROR 存在无效凭证，操作中止'],
  [{ action: 'Audit', voucherIds: [1] }, UNKNOWN_ACTION],
  [{ action: 'constructor', voucherIds: [1] }, UNKNOWN_ACTION],
  [{ action: 'Audit', voucherIds: [1] }, FORBIDDEN, { audit: true }],
  [{ action: 'audit', voucherIds: [1] }, FORBIDDEN, { voucher_entry: true, bookkeeping: true }],
  [{ action: 'unaudit', voucherIds: [1] }, FORBIDDEN, { voucher_entry: true, bookkeeping: true }],
  [{ action: 'bookkeep', voucherIds: [1] }, FORBIDDEN, { voucher_entry: true, audit: true }],
  [{ action: 'delete', voucherIds: [1] }, FORBIDDEN, { bookkeeping: true, audit: true }],
  [
    { action: 'unbookkeep', voucherIds: [1] },
    'FORBIDDEN 无权限：仅管理员可执行该操作',
    { bookkeeping: true, unbookkeep: true },
  ],
  [{ action: 'unbookkeep', voucherIds: [1], reason: ' ' }, 'INTERNAL_ERROR 反记账必须填写原因'],
  [{ action: 'unbookkeep', voucherIds: [1], reason: 'x' }, 'INTERNAL_ERROR 反记账必须填写审批标记'],
  [{ action: 'audit', voucherIds: [1, 2] }, DENIED, { audit: true }],
])('%j is refused', async (payload, refusal, permissions) => {
  await addVoucher(0)
  // The second voucher lies in a ledger that the limited user cannot enter, so the last row, which
  // asks for 1 and 2, is denied as a whole.
  await addVoucher(3, null, await createTestLedger(admin))
  // Undefined permissions leave user undefined, and refuse then falls back to the administrator's
  // context.
  const user = permissions && createTestContext({ db, permissions, ledgerIds: [ledgerId] })
  expect(await refuse(payload, user)).toBe(refusal)
})
