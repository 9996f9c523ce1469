/*
 * Exercises creating, updating and numbering vouchers against a fresh test database, through the
 * commands themselves. Most tests use a clerk with a single permission and a single ledger, and
 * switch to the admin where the clerk's limits would hide the refusal under test. Refusals go
 * through one helper that also compares the stored rows before and after. Several tests change the
 * books by direct SQL between two commands, so the order of their steps matters.
 */
import type { DatabaseSync } from 'node:sqlite'
import { beforeEach, expect, test } from 'vitest'
import { createTestLedger, runCommand, saveTestVoucher } from '../../../test/support/books.ts'
import { createTestContext } from '../../../test/support/commandContext.ts'
import { openTestDatabase } from '../../../test/support/testDatabase.ts'
import { writeSystemSetting } from '../../services/settings/systemSettings.ts'
import type { Command, CommandContext } from '../framework/types.ts'
import { createVoucherCommand, getNextVoucherNumberCommand, updateVoucherCommand } from './voucherCommands.ts'
import { getVoucherEntriesCommand } from './voucherListCommands.ts'
import { swapVoucherPositionsCommand } from './voucherNumberCommands.ts'

const SESSION_DENIED = '登录态已失效或无权访问，请重新登录'
const CLOSED =
  '当前会计期间（2026-01）已结账，本期凭证不能新增或编辑；未审核、未记账凭证仅可删除，如需继续编辑请先反结账。'

let db: DatabaseSync
let admin: CommandContext
let ledgerId: number
/** Enters vouchers of that one ledger and may do nothing else. */
let clerk: CommandContext
let voucher: Record<string, unknown>

beforeEach(async () => {
  db = openTestDatabase()
  admin = createTestContext({ db, isAdmin: true })
  ledgerId = await createTestLedger(admin, { startPeriod: '2026-01' })
  clerk = createTestContext({ db, permissions: { voucher_entry: true }, ledgerIds: [ledgerId] })
  // The middle row has no amounts but still counts as an entry, hence the entryCount of 3 in the
  // logs. One amount is a number and the other is text, as both forms are accepted.
  voucher = {
    ledgerId,
    voucherDate: '2026-01-15',
    entries: [
      { subjectCode: '1122', debit: 100 },
      { subjectCode: '9999' },
      { subjectCode: '2202', credit: '100.00' },
    ],
  }
})

/** Why a command failed; it must have stored nothing. */
async function refuse(command: Command, payload: unknown, context = clerk) {
  // The operation log is compared as well, so a refused command that left a log row behind would
  // fail the test.
  const dump = () =>
    ['vouchers', 'voucher_entries', 'operation_logs'].map((table) =>
      db.prepare(`SELECT * FROM ${table}`).all(),
    )
  const before = dump()
  const { error } = await command(context, payload)
  expect(dump()).toEqual(before)
  return error
}

function listLogs() {
  const rows = db.prepare(`SELECT * FROM operation_logs WHERE module <> 'ledger' ORDER BY id`).all()
  return rows.map((row) => ({ ...row, details: JSON.parse(row.details_json as string) }))
}

test('a voucher is entered and corrected, and both are on record', async () => {
  // The spaces around the period are trimmed. The preview reserves nothing, and the save below
  // gets the same number 1.
  expect(await runCommand(clerk, getNextVoucherNumberCommand, { ledgerId, period: ' 2026-01 ' })).toEqual({
    voucherNumber: 1,
  })
  const saved = await runCommand(clerk, createVoucherCommand, voucher)
  expect(saved).toEqual({ voucherId: expect.any(Number), voucherNumber: 1, status: 0 })
  const { voucherId } = saved
  const changes = { ...voucher, voucherId, voucherWord: '转', voucherDate: '2026-01-20' }
  expect(await runCommand(clerk, updateVoucherCommand, changes)).toEqual(saved)

  // The date has changed, but the word has not: the update was sent 转 and the voucher still holds
  // 记, because the update command does not pass the word on.
  expect(db.prepare('SELECT voucher_word, voucher_date, creator_id FROM vouchers').all()).toEqual([
    { voucher_word: '记', voucher_date: '2026-01-20', creator_id: clerk.actor!.id },
  ])
  const target = {
    ledger_id: ledgerId,
    user_id: clerk.actor!.id,
    module: 'voucher',
    target_type: 'voucher',
    target_id: String(voucherId),
  }
  expect(listLogs()).toMatchObject([
    { ...target, action: 'create', details: { after: saved, period: '2026-01', entryCount: 3 } },
    {
      ...target,
      action: 'update',
      details: {
        before: { id: voucherId, ledger_id: ledgerId, voucher_number: 1, status: 0 },
        after: { period: '2026-01', voucherDate: '2026-01-20', entryCount: 3 },
      },
    },
  ])
})

test('rights are checked before the payload', async () => {
  const reader = createTestContext({ db, ledgerIds: [ledgerId] })
  const stranger = createTestContext({ db, permissions: { voucher_entry: true } })
  // The payload gets one step better with each call. Null shows that the permission comes first,
  // then the format and the ledger id are asked for, and the faulty entries go unnoticed because
  // access to the ledger is refused before they are read.
  for (const command of [createVoucherCommand, updateVoucherCommand]) {
    expect(await refuse(command, null, reader)).toMatchObject({
      code: 'FORBIDDEN',
      details: { permission: 'voucher_entry' },
    })
    expect(await refuse(command, null)).toMatchObject({ message: '凭证 payload 格式不正确' })
    expect(await refuse(command, {})).toMatchObject({ message: '缺少账套 ledgerId' })
    const faulty = { ledgerId, entries: 5 }
    expect(await refuse(command, faulty, stranger)).toMatchObject({ message: SESSION_DENIED })
  }
  // The preview works the other way round. It normalizes its payload first, so even a user without
  // the permission is told about the missing ledger id.
  expect(await refuse(getNextVoucherNumberCommand, {}, reader)).toMatchObject({
    message: '缺少账套 ledgerId',
  })
  const next = { ledgerId, period: '2026-01' }
  expect(await refuse(getNextVoucherNumberCommand, next, reader)).toMatchObject({ code: 'FORBIDDEN' })
  expect(await refuse(getNextVoucherNumberCommand, next, stranger)).toMatchObject({ message: SESSION_DENIED })
})

// "save" is the refusal for creating and updating, "next" the one for the number preview where its
// wording differs. A blank current period is reported as null in the details.
test.each([
  {
    books: `UPDATE ledgers SET current_period = '2026-02'`,
    save: '凭证日期所属期间（2026-01）与当前会计期间（2026-02）不一致',
    next: '凭证会计期间（2026-01）与当前会计期间（2026-02）不一致',
    currentPeriod: '2026-02',
  },
  {
    books: `UPDATE ledgers SET current_period = ' '`,
    save: '账套当前会计期间未设置，无法保存或整理凭证',
    currentPeriod: null,
  },
  { books: 'UPDATE periods SET is_closed = 1', save: CLOSED, currentPeriod: '2026-01' },
])(
  'vouchers are written in the open current period alone: $save',
  async ({ books, save, next, currentPeriod }) => {
    // The voucher has to exist before the books change, since afterwards it could no longer be
    // saved.
    const { voucherId } = await saveTestVoucher(admin, ledgerId)
    db.exec(books)
    // The requested period is derived from the voucher date: 2026-01-15 gives 2026-01. Saving adds
    // the date itself to these details, while the preview was given a period and has no date to
    // report.
    const details = { ledgerId, currentPeriod, requestedPeriod: '2026-01' }
    const refusal = {
      code: 'VALIDATION_ERROR',
      message: save,
      details: { ...details, voucherDate: '2026-01-15' },
    }
    expect(await refuse(createVoucherCommand, voucher)).toEqual(refusal)
    expect(await refuse(updateVoucherCommand, { ...voucher, voucherId })).toEqual(refusal)
    expect(await refuse(getNextVoucherNumberCommand, { ledgerId, period: '2026-01' })).toEqual({
      code: 'VALIDATION_ERROR',
      message: next ?? save,
      details,
    })
  },
)

// The fingerprint case also carries a date far outside the current period. Its refusal still
// concerns the fingerprint, which proves that the source is checked before the period.
test.each<[name: string, payload: object, refusal: object]>([
  ['a ledger that is gone', { ledgerId: 99 }, { code: 'NOT_FOUND', message: '账套不存在' }],
  [
    'a fingerprint alone, whatever the period',
    { sourceFingerprint: 'abc', voucherDate: '2020-01-01' },
    { code: 'VALIDATION_ERROR', message: '来源指纹必须同时指定来源记录' },
  ],
  [
    'one entry',
    { entries: [{ subjectCode: '1122', debit: 1 }] },
    { code: 'INTERNAL_ERROR', message: '至少需要两条有效分录' },
  ],
])('%s is refused', async (_name, fields, refusal) => {
  // The admin sends these, so that a clerk's lack of access to ledger 99 does not mask the answer
  // that it does not exist.
  expect(await refuse(createVoucherCommand, { ...voucher, ...fields }, admin)).toMatchObject(refusal)
})

test('a carry-forward voucher that is posted at once takes the right to post', async () => {
  const carryForward = { ...voucher, isCarryForward: true, voucherWord: '结' }
  // The setting counts as on for the exact text "1" alone. With "true" the voucher stays at status
  // 0, and the clerk needs no further right.
  writeSystemSetting(db, 'allow_same_maker_auditor', 'true')
  expect(await runCommand(clerk, createVoucherCommand, carryForward)).toMatchObject({ status: 0 })
  writeSystemSetting(db, 'allow_same_maker_auditor', '1')
  expect(await refuse(createVoucherCommand, carryForward)).toMatchObject({
    code: 'FORBIDDEN',
    details: { permission: 'bookkeeping' },
  })
  const permissions = { voucher_entry: true, bookkeeping: true }
  const accountant = createTestContext({ db, permissions, ledgerIds: [ledgerId] })
  expect(await runCommand(accountant, createVoucherCommand, carryForward)).toMatchObject({ status: 2 })
  // The setting is still on here, yet an ordinary voucher asks for no right to post and is not
  // posted.
  expect(await runCommand(clerk, createVoucherCommand, voucher)).toMatchObject({ status: 0 })
})

test('only an unaudited voucher of that ledger can be changed', async () => {
  const { voucherId } = await saveTestVoucher(admin, ledgerId)
  const audited = await saveTestVoucher(admin, ledgerId, { status: 1 })
  const otherLedgerId = await createTestLedger(admin)
  // The admin may open both ledgers, so a wrong ledger id gets past the access check and is caught
  // by comparing it with the voucher's own ledger.
  const change = (fields: object) => refuse(updateVoucherCommand, { ...voucher, voucherId, ...fields }, admin)
  expect(await change({ voucherId: 99 })).toEqual({
    code: 'NOT_FOUND',
    message: '凭证不存在',
    details: { voucherId: 99 },
  })
  expect(await change({ ledgerId: otherLedgerId })).toMatchObject({ message: '凭证不属于当前账套' })
  expect(await change({ voucherId: audited.voucherId })).toMatchObject({ message: '仅未审核凭证可修改' })
})

test('no voucher is edited out of a closed month', async () => {
  const { voucherId } = await saveTestVoucher(admin, ledgerId)
  // The new date lies in the current period, so the target month passes. The refusal names 2026-01
  // and thus comes from the separate check on the month that the voucher would leave.
  db.exec(`UPDATE periods SET is_closed = 1; UPDATE ledgers SET current_period = '2026-02'`)
  const moved = { ...voucher, voucherId, voucherDate: '2026-02-01' }
  expect(await refuse(updateVoucherCommand, moved)).toMatchObject({
    code: 'VALIDATION_ERROR',
    message: CLOSED,
  })
  db.exec('UPDATE periods SET is_closed = 0')
  await runCommand(clerk, updateVoucherCommand, moved)
})

test('an update never overwrites what its user has not seen', async () => {
  const { voucherId } = await saveTestVoucher(admin, ledgerId)
  const other = await saveTestVoucher(admin, ledgerId, { summary: '另一笔' })
  // Takes the id of the last entry as the mark of what the user has seen.
  const readEntryId = async () =>
    (await runCommand(clerk, getVoucherEntriesCommand, { voucherId })).at(-1)!.id
  const changes = { ...voucher, voucherId, basedOnEntryId: await readEntryId() }
  // The swap gives the voucher other entries, so the id read before no longer belongs to it and
  // the update is refused.
  await runCommand(clerk, swapVoucherPositionsCommand, { voucherIds: [voucherId, other.voucherId] })
  expect(await refuse(updateVoucherCommand, changes)).toMatchObject({
    code: 'CONFLICT',
    details: { voucherId },
  })

  changes.basedOnEntryId = await readEntryId()
  await runCommand(clerk, updateVoucherCommand, changes)
  // The update that has just succeeded replaced the entries, and with them their ids. Sending the
  // same payload twice therefore conflicts with the user's own first save.
  expect(await refuse(updateVoucherCommand, changes)).toMatchObject({ code: 'CONFLICT' })
})

test('a voucher that moves to a period where its number is taken stays as it was', async () => {
  const { voucherId } = await saveTestVoucher(admin, ledgerId)
  db.exec(`UPDATE ledgers SET current_period = '2026-02'`)
  // This one takes number 1 in February, the number that the January voucher would bring along, as
  // numbers are counted for each ledger and period.
  await saveTestVoucher(admin, ledgerId)
  const moved = { ...voucher, voucherId, voucherDate: '2026-02-01' }
  expect(await refuse(updateVoucherCommand, moved)).toEqual({
    code: 'CONFLICT',
    message: '凭证编号冲突，请调整日期后重试',
    details: null,
  })
})

test('a full disk stores nothing of a voucher, and the next one is saved once there is room', async () => {
  const { page_count: pageCount } = db.prepare('PRAGMA page_count').get()!
  const limit = (pages: number) => db.exec(`PRAGMA max_page_count = ${pages}`)
  // Capping the database at its present page count keeps the file from growing. The description of
  // 10,000 characters takes about 30,000 bytes in UTF-8, which needs new pages, so the write fails
  // as it would on a full disk.
  limit(pageCount as number)
  const long = { ...voucher, description: '货款'.repeat(5000) }
  expect(await refuse(createVoucherCommand, long)).toEqual({
    code: 'INTERNAL_ERROR',
    message: '磁盘空间不足，未保存任何更改，请腾出空间后重试',
    details: null,
  })
  limit(1_000_000)
  // Number 1 is still free, so the failed attempt has used up no number.
  expect(await runCommand(clerk, createVoucherCommand, long)).toMatchObject({ voucherNumber: 1 })
})
