/*
 * Tests reading, listing and exporting vouchers. Before each test a fresh database gets one ledger
 * with one voucher of four entries, and the tests then alter its status or period by direct SQL.
 * The central test takes an export through a file and back into the update command, which ties the
 * format of the one to the input of the other. The rest pin down who may read or export, and which
 * refusal comes first.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { DatabaseSync } from 'node:sqlite'
import { beforeEach, expect, test } from 'vitest'
import type { UserPermissions } from '../../../shared/contracts/permissions.ts'
import { createTestLedger, runCommand, saveTestVoucher } from '../../../test/support/books.ts'
import { createTestContext } from '../../../test/support/commandContext.ts'
import { createTemporaryFolder } from '../../../test/support/temporaryFolder.ts'
import { openTestDatabase } from '../../../test/support/testDatabase.ts'
import type { Command, CommandContext } from '../framework/types.ts'
import { updateVoucherCommand } from './voucherCommands.ts'
import {
  exportVoucherEditPayloadCommand,
  getVoucherEntriesCommand,
  listVouchersCommand,
} from './voucherListCommands.ts'

const DENIED = 'UNAUTHORIZED 登录态已失效或无权访问，请重新登录'

let db: DatabaseSync
let admin: CommandContext
let ledgerId: number
let voucherId: number

beforeEach(async () => {
  db = openTestDatabase()
  admin = createTestContext({ db, isAdmin: true })
  ledgerId = await createTestLedger(admin)
  // A positive amount is a debit and a negative one a credit. The sides balance: 1234 + 0.45 +
  // 0.05 = 1234.5.
  const saved = await saveTestVoucher(admin, ledgerId, {
    entries: [
      ['1002', 1234.5],
      ['2203', -1234],
      ['2203', -0.45],
      ['1122', -0.05],
    ],
  })
  voucherId = saved.voucherId
})

test('an exported voucher can be changed by hand and sent back', async () => {
  const folder = createTemporaryFolder()
  const filePath = join(folder, 'new', 'v.json')
  const { payload } = await runCommand(admin, exportVoucherEditPayloadCommand, { voucherId })
  // The id is checked for its type first, because the expected payload below takes it from the
  // result itself.
  expect(payload.entries[0]?.cashFlowItemId).toEqual(expect.any(Number))
  expect(payload).toEqual({
    voucherId,
    ledgerId,
    period: '2026-01',
    voucherDate: '2026-01-01',
    entries: [
      ['1002', '1234.5', '0', payload.entries[0]?.cashFlowItemId],
      ['2203', '0', '1234', null],
      ['2203', '0', '0.45', null],
      ['1122', '0', '0.05', null],
    ].map(([subjectCode, debitAmount, creditAmount, cashFlowItemId]) => {
      return { summary: '测试', subjectCode, debitAmount, creditAmount, cashFlowItemId }
    }),
  })
  // The path has spaces around it that must be trimmed, and its folder "new" does not exist yet,
  // so the export has to create it.
  const request = { voucherId, filePath: ` ${filePath} ` }
  // The second run finds the file already there and must overwrite it without complaint.
  for (const _ of ['first', 'again']) {
    expect(await runCommand(admin, exportVoucherEditPayloadCommand, request)).toEqual({ payload, filePath })
  }
  const text = readFileSync(filePath, 'utf8')
  expect(text).toBe(`${JSON.stringify(payload, null, 2)}\n`)
  const before = await runCommand(admin, getVoucherEntriesCommand, { voucherId })
  await runCommand(admin, updateVoucherCommand, JSON.parse(text))
  const after = await runCommand(admin, getVoucherEntriesCommand, { voucherId })
  // The update writes the entries anew, so their ids may differ. Everything else must survive the
  // way through the file unchanged.
  expect(after).toEqual(before.map((entry) => ({ ...entry, id: expect.any(Number) })))
})

test('a file that cannot be written fails the export', async () => {
  const folder = createTemporaryFolder()
  // An ordinary file stands where the path needs a folder.
  writeFileSync(join(folder, 'file'), '')
  const request = { voucherId, filePath: join(folder, 'file', 'v.json') }
  const { data, error } = await exportVoucherEditPayloadCommand(admin, request)
  expect(data).toBeNull()
  expect(error).toMatchObject({ code: 'INTERNAL_ERROR', message: expect.stringContaining('不是文件夹') })
})

test('only an unaudited voucher of the open current period is exported', async () => {
  // The obstacles below pile up without being undone, so each new message shows which check comes
  // earlier: the status before the match with the current period, and that before the closing of
  // the period.
  const refuse = async () => (await exportVoucherEditPayloadCommand(admin, { voucherId })).error?.message
  db.exec('UPDATE periods SET is_closed = 1')
  expect(await refuse()).toContain('当前会计期间（2026-01）已结账')
  db.exec(`UPDATE ledgers SET current_period = '2026-02'`)
  expect(await refuse()).toBe('凭证日期所属期间（2026-01）与当前会计期间（2026-02）不一致')
  db.exec('UPDATE vouchers SET status = 1')
  expect(await refuse()).toBe('仅未审核凭证可导出编辑载荷')
})

test.each<[name: string, command: Command, payload: object, refusal: string, permissions?: UserPermissions]>([
  ['a list of another ledger', listVouchersCommand, { ledgerId: 2 }, DENIED],
  ['a list without a ledger', listVouchersCommand, {}, 'VALIDATION_ERROR 缺少账套 ledgerId'],
  ['a voucher that is gone', getVoucherEntriesCommand, { voucherId: 99 }, 'NOT_FOUND 凭证不存在'],
  ['a voucher of another ledger', getVoucherEntriesCommand, { voucherId: 2 }, DENIED],
  ['an export by a reader', exportVoucherEditPayloadCommand, {}, 'FORBIDDEN 无权限执行该操作', {}],
  ['an export of nothing', exportVoucherEditPayloadCommand, {}, 'VALIDATION_ERROR 缺少凭证 voucherId'],
  [
    'an export of a voucher that is gone',
    exportVoucherEditPayloadCommand,
    { voucherId: 99 },
    'NOT_FOUND 凭证不存在',
  ],
  ['an export from another ledger', exportVoucherEditPayloadCommand, { voucherId: 2 }, DENIED],
])('%s is refused', async (_name, command, payload, refusal, permissions = { voucher_entry: true }) => {
  // The setup has already stored voucher 1, so this second ledger gets voucher 2, the id that the
  // cases use for a voucher the user may not open.
  await saveTestVoucher(admin, await createTestLedger(admin))
  // Unless a case brings its own permissions, the user may enter vouchers. The reader has none and
  // sends an empty payload, yet is told of the missing right and not of the missing id.
  const user = createTestContext({ db, permissions, ledgerIds: [ledgerId] })
  const { error } = await command(user, payload)
  expect(`${error?.code} ${error?.message}`).toBe(refusal)
})

test('whoever may open the ledger reads its vouchers, deleted ones included', async () => {
  db.exec('UPDATE vouchers SET status = 3')
  const reader = createTestContext({ db, ledgerIds: [ledgerId] })
  expect(await runCommand(reader, listVouchersCommand, { ledgerId })).toEqual([])
  // Status 3 is left out of the plain list and appears when "ALL" is asked for.
  const [voucher] = await runCommand(reader, listVouchersCommand, { ledgerId, status: 'ALL' })
  // The total is in hundredths: 1234.5 becomes 123450.
  expect(voucher).toMatchObject({ id: voucherId, total_debit: 123450 })
  expect(await runCommand(reader, getVoucherEntriesCommand, { voucherId })).toHaveLength(4)
  const nobody = { ...admin, actor: null }
  // Voucher 99 does not exist, but without an actor the answer is UNAUTHORIZED, so nobody can find
  // out which ids exist without being signed in.
  expect((await getVoucherEntriesCommand(nobody, { voucherId: 99 })).error?.code).toBe('UNAUTHORIZED')
})
