/*
 * Runs the renumber and swap commands against a test database and compares whole rows, results and
 * log entries. Before each test a new context and ledger are made; addVouchers then fills the
 * ledger and forces words, numbers and statuses by direct SQL. Successful calls go through
 * runCommand, while refuse calls a command itself, returns its error and proves that vouchers,
 * entries and log stayed as they were. Many expectations name vouchers by id, so the order of the
 * labels given to addVouchers matters.
 */
import type { DatabaseSync } from 'node:sqlite'
import { beforeEach, expect, test } from 'vitest'
import type { UserPermissions } from '../../../shared/contracts/permissions.ts'
import { createTestLedger, runCommand, saveTestVoucher } from '../../../test/support/books.ts'
import { createTestContext } from '../../../test/support/commandContext.ts'
import { openTestDatabase } from '../../../test/support/testDatabase.ts'
import type { Command, CommandContext } from '../framework/types.ts'
import { renumberVoucherNumbersCommand, swapVoucherPositionsCommand } from './voucherNumberCommands.ts'

/**
 * Code and message joined by a space, the form in which the tests below compare errors.
 */
const DENIED = 'UNAUTHORIZED 登录态已失效或无权访问，请重新登录'

let db: DatabaseSync
let admin: CommandContext
let ledgerId: number

beforeEach(async () => {
  db = openTestDatabase()
  admin = createTestContext({ db, isAdmin: true })
  ledgerId = await createTestLedger(admin)
})

/** Vouchers as texts, "记5" or "记5 status deletedFrom"; their ids count from 1. */
async function addVouchers(...vouchers: string[]) {
  // The fixed text 'then' in updated_at marks a row as untouched: a test can later tell by it
  // which rows a command has written.
  const update = db.prepare(
    `UPDATE vouchers SET voucher_word = ?, voucher_number = ?, status = ?, deleted_from_status = ?, updated_at = 'then'
     WHERE id = ?`,
  )
  for (const voucher of vouchers) {
    // "记5 3 1" gives word 记, number 5, status 3 and former status 1. With "记5" alone the status is
    // 0 and the former status null.
    const [label = '', status = '0', deletedFrom = null] = voucher.split(' ')
    // Saved under a word that none of the labels uses, then overwritten, so the number given on
    // saving has no bearing on the tests.
    const { voucherId } = await saveTestVoucher(admin, ledgerId, { voucherWord: 'neu' })
    // The word is the first character only; the rest must be a number.
    update.run(label.slice(0, 1), Number(label.slice(1)), status, deletedFrom, voucherId)
  }
}

/** Why a command failed; it must have changed nothing. */
async function refuse(command: Command, payload: unknown, context = admin) {
  // Takes all three tables in full, so a refused command that still left a log entry or touched a
  // timestamp would fail here.
  const dump = () =>
    ['vouchers', 'voucher_entries', 'operation_logs'].map((table) =>
      db.prepare(`SELECT * FROM ${table}`).all(),
    )
  const before = dump()
  // Called without runCommand because the error is wanted as a value in the result.
  const { error } = await command(context, payload)
  expect(dump()).toEqual(before)
  return error
}

const listLabels = () =>
  db
    .prepare(`SELECT voucher_word || voucher_number AS label FROM vouchers ORDER BY id`)
    .all()
    .map(({ label }) => label)

const findLastLog = () => db.prepare('SELECT * FROM operation_logs ORDER BY id DESC LIMIT 1').get()!

const renumber = () => runCommand(admin, renumberVoucherNumbersCommand, { ledgerId, period: '2026-01' })

test('each word is numbered from 1 on in its present order, deleted vouchers apart', async () => {
  // Ids 1 to 7 in this order. Ids 4 and 6 have status 3, which marks them as deleted, and id 6
  // shares 记5 with the live id 5.
  await addVouchers('转4', '记9', '记2 1', '付3 3', '记5', '记5 3 1', '收1')
  const result = await renumber()
  // The live 记 vouchers 9, 2 and 5 are sorted by number, not by id: 2 becomes 1, 5 becomes 2 and 9
  // becomes 3. The deleted 付3 and 记5 keep their numbers and take no place in the count.
  expect(listLabels()).toEqual(['转1', '记3', '记1', '付3', '记2', '记5', '收1'])
  const change = { status: 0, deletedFromStatus: null }
  // Ordered by word and then by new number. 收1 is missing since its number is already right.
  const changes = [
    { ...change, voucherId: 3, voucherWord: '记', status: 1, oldNumber: 2, newNumber: 1 },
    { ...change, voucherId: 5, voucherWord: '记', oldNumber: 5, newNumber: 2 },
    { ...change, voucherId: 2, voucherWord: '记', oldNumber: 9, newNumber: 3 },
    { ...change, voucherId: 1, voucherWord: '转', oldNumber: 4, newNumber: 1 },
  ]
  const { groups } = result
  // Of the four 记 vouchers one is deleted, and firstNumber and lastNumber cover the three live
  // ones only.
  expect(groups[0]).toEqual({
    voucherWord: '记',
    totalCount: 4,
    activeCount: 3,
    deletedCount: 1,
    updatedCount: 3,
    firstNumber: 1,
    lastNumber: 3,
  })
  // The values follow the field order of the group above. 付 has only a deleted voucher, hence no
  // first or last number.
  expect(groups.slice(1).map((group) => Object.values(group))).toEqual([
    ['付', 1, 0, 1, 0, null, null],
    ['收', 1, 1, 0, 0, 1, 1],
    ['转', 1, 1, 0, 1, 1, 1],
  ])
  // The total of 5 leaves out the two deleted vouchers, though the groups count them in their own
  // totalCount.
  expect(result).toEqual({ ledgerId, period: '2026-01', totalCount: 5, updatedCount: 4, groups, changes })
  // Only the deleted rows still say 'then'. 收1 got a new updated_at although its number stayed the
  // same, so a row's timestamp does not show that its number changed.
  const untouched = db.prepare(`SELECT status FROM vouchers WHERE updated_at = 'then'`).all()
  expect(untouched).toEqual([{ status: 3 }, { status: 3 }])

  const log = findLastLog()
  expect(log).toMatchObject({
    ledger_id: ledgerId,
    module: 'voucher',
    action: 'renumber_voucher_numbers',
    target_type: 'voucher_period',
    target_id: `${ledgerId}:2026-01`,
  })
  expect(JSON.parse(log.details_json as string)).toEqual({
    period: '2026-01',
    totalCount: 5,
    updatedCount: 4,
    groups,
    changeCount: 4,
    changes,
  })

  // A second run finds no gaps. It must write nothing at all: no timestamp moves and the last log
  // entry is still the one from the first run.
  db.exec(`UPDATE vouchers SET updated_at = 'then'`)
  expect(await renumber()).toMatchObject({ totalCount: 5, updatedCount: 0, changes: [] })
  expect(db.prepare('SELECT DISTINCT updated_at AS time FROM vouchers').all()).toEqual([{ time: 'then' }])
  expect(findLastLog()).toEqual(log)
})

test('the operation log keeps the first 50 changes', async () => {
  // Numbers 2 to 52 each move down by one, which makes 51 changes, one more than the log keeps.
  // The result still returns all of them.
  await addVouchers(...Array.from({ length: 51 }, (_, index) => `记${index + 2}`))
  expect((await renumber()).changes).toHaveLength(51)
  const details = JSON.parse(findLastLog().details_json as string)
  expect(details).toMatchObject({ changeCount: 51, changes: { length: 50 } })
})

// The second label is a voucher with status 3 whose former status was 2, so deleting a posted
// voucher does not free the period.
test.each([
  ['转7 2', '存在已记账凭证，不允许整理凭证号', { voucherId: 2, voucherWord: '转', voucherNumber: 7 }],
  [
    '转7 3 2',
    '存在历史已记账的删除态凭证，不允许整理凭证号',
    { voucherId: 2, voucherWord: '转', voucherNumber: 7 },
  ],
])('%s keeps the period from being renumbered', async (blocking, message, details) => {
  // 记2 alone would become 记1. The blocking voucher has another word, which shows that one such
  // voucher holds up every word of the period.
  await addVouchers('记2', blocking)
  const error = await refuse(renumberVoucherNumbersCommand, { ledgerId, period: '2026-01' })
  expect(error).toEqual({ code: 'VALIDATION_ERROR', message, details })
})

test('two vouchers exchange everything but word and number', async () => {
  await addVouchers('记3', '转5 1')
  db.exec(`INSERT INTO auxiliary_items (id, ledger_id, category, code, name) VALUES (1, ${ledgerId}, 'customer', 'C1', '甲');
    UPDATE vouchers SET voucher_date = '2026-01-09', creator_id = NULL, auditor_id = 1, bookkeeper_id = 1,
      is_carry_forward = 1, attachment_count = 4, created_at = 'earlier', posted_at = 'once',
      emergency_reversal_reason = '误记', emergency_reversal_by = 1, emergency_reversal_at = 'later',
      reversal_approval_tag = 'A1' WHERE id = 2;
    UPDATE voucher_entries SET summary = '第二张', subject_code = '1001', debit_amount = debit_amount + 1,
      credit_amount = credit_amount + 1, auxiliary_item_id = 1,
      cash_flow_item_id = (SELECT max(id) FROM cash_flow_items) WHERE voucher_id = 2`)
  // Entries are sorted by voucher and row, so indexes 0 and 1 belong to voucher 1 and indexes 2
  // and 3 to voucher 2.
  const read = () => ({
    vouchers: db.prepare('SELECT * FROM vouchers ORDER BY id').all(),
    entries: db.prepare('SELECT * FROM voucher_entries ORDER BY voucher_id, row_order').all(),
  })
  const before = read()
  // What both hold alike tells nothing: give each new column two values above, and say below whether it stays.
  const listAlike = ([first, second]: typeof before.entries) =>
    Object.keys(first!).filter((column) => first![column] === second![column])
  // These lists fail when a new column holds the same value on both sides, which forces whoever
  // adds one to set it apart in the SQL above.
  expect(listAlike(before.vouchers)).toEqual(['ledger_id', 'period', 'deleted_from_status', 'updated_at'])
  expect(listAlike([before.entries[0]!, before.entries[2]!])).toEqual(['row_order'])
  // Sent as 2 before 1, to show that the result and the log keep the order of the request.
  const swap = () => runCommand(admin, swapVoucherPositionsCommand, { voucherIds: [2, 1] })
  expect(await swap()).toEqual({ voucherIds: [2, 1] })
  const after = read()
  const staying = [
    'id',
    'voucher_word',
    'voucher_number',
    'created_at',
    'posted_at',
    'emergency_reversal_reason',
    'emergency_reversal_by',
    'emergency_reversal_at',
    'reversal_approval_tag',
  ]
  for (const [index, voucher] of after.vouchers.entries()) {
    // The columns in staying come from the voucher's own old row and the rest from the other's:
    // for index 0, 1 - index picks row 1. The timestamp only has to be new.
    const kept = Object.fromEntries(staying.map((column) => [column, before.vouchers[index]![column]]))
    const taken = { ...before.vouchers[1 - index], ...kept, updated_at: expect.not.stringMatching('then') }
    expect(voucher).toEqual(taken)
  }
  expect(after.entries.map((entry) => [entry.voucher_id, entry.summary, entry.auxiliary_item_id])).toEqual([
    [1, '第二张', 1],
    [1, '第二张', 1],
    [2, '测试', null],
    [2, '测试', null],
  ])
  expect(findLastLog()).toMatchObject({
    action: 'swap_positions',
    target_type: 'voucher_pair',
    target_id: '2,1',
    details_json: '{"voucherIds":[2,1]}',
  })

  // Swapping twice restores the entries. Their ids are set to 0 on both sides, since only the
  // contents have to come back.
  await swap()
  const withoutIds = ({ entries }: typeof before) => entries.map((entry) => ({ ...entry, id: 0 }))
  expect(withoutIds(read())).toEqual(withoutIds(before))
})

// Some rows break two rules to fix the order of the checks: [1, 2, 3] holds a posted and a deleted
// voucher but fails on the count, and [3, 2] reports the posted one before the deleted one.
test.each([
  [[1], 'VALIDATION_ERROR 仅选择 2 张凭证时才可交换位置'],
  [[1, 2, 3], 'VALIDATION_ERROR 仅选择 2 张凭证时才可交换位置'],
  [[1, 1], 'VALIDATION_ERROR 请选择两张不同的凭证'],
  [[1, 99], 'VALIDATION_ERROR 存在无效凭证，交换失败'],
  [[3, 2], 'INTERNAL_ERROR 已记账凭证不允许交换位置'],
  [[1, 3], 'INTERNAL_ERROR 已删除凭证不允许交换位置'],
  [[1, 4], 'VALIDATION_ERROR 仅支持同一账套、同一期间的两张凭证交换位置'],
])('vouchers %j cannot be swapped', async (voucherIds, refusal) => {
  await addVouchers('记1', '记2 2', '记3 3', '记4')
  // Voucher 4 keeps its ledger and open status, so only the differing period can stop the swap of
  // 1 and 4.
  db.exec(`UPDATE vouchers SET period = '2026-02' WHERE id = 4`)
  const error = await refuse(swapVoucherPositionsCommand, { voucherIds })
  expect(`${error?.code} ${error?.message}`).toBe(refusal)
})

// The rows climb through the checks. Without voucher_entry even a null payload gives FORBIDDEN,
// with it the payload is judged next, and a readable payload then meets the ledger check. Period
// 2099-01 and the posted voucher 2 would fail later rules, so DENIED shows that access is decided
// before them.
test.each<[permissions: UserPermissions, renumber: unknown, swap: unknown, refusal: string]>([
  [{ audit: true }, null, null, 'FORBIDDEN 无权限执行该操作'],
  [{ voucher_entry: true }, null, null, 'VALIDATION_ERROR 凭证 payload 格式不正确'],
  [{ voucher_entry: true }, { ledgerId: 1, period: '2099-01' }, { voucherIds: [1, 2] }, DENIED],
])('a user with %j who sends %j is refused', async (permissions, renumbering, swap, refusal) => {
  await addVouchers('记1', '记2 2')
  const user = createTestContext({ db, permissions })
  for (const error of [
    await refuse(renumberVoucherNumbersCommand, renumbering, user),
    await refuse(swapVoucherPositionsCommand, swap, user),
  ]) {
    expect(`${error?.code} ${error?.message}`).toBe(refusal)
  }
})

test('only the open current period can be renumbered', async () => {
  const error = await refuse(renumberVoucherNumbersCommand, { ledgerId, period: '2026-02' })
  expect(error?.message).toBe('凭证会计期间（2026-02）与当前会计期间（2026-01）不一致')
})
