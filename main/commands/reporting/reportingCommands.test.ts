/*
 * Tests generating, reading, listing and deleting report snapshots, along with the access rules
 * that these commands share with the exports. The setup creates two ledgers of different
 * accounting standards, an admin, and a clerk who is limited to the first ledger. Tests of
 * refusals create their snapshots as admin beforehand, so a later count of rows or log entries
 * shows whether the refused command left a trace.
 */
import type { DatabaseSync } from 'node:sqlite'
import { beforeEach, expect, test } from 'vitest'
import { createTestLedger, runCommand, saveTestVoucher } from '../../../test/support/books.ts'
import { createTestContext } from '../../../test/support/commandContext.ts'
import { openTestDatabase } from '../../../test/support/testDatabase.ts'
import type { Command, CommandContext } from '../framework/types.ts'
import { exportReportCommand, exportReportsBatchCommand } from './reportExportCommands.ts'
import {
  deleteReportCommand,
  generateReportCommand,
  getReportDetailCommand,
  listReportsCommand,
} from './reportingCommands.ts'

/**
 * Spread into payloads and overridden field by field. Generating it twice for one ledger is
 * refused, so a test that needs two snapshots changes the ledger.
 */
const SHEET = { ledgerId: 1, reportType: 'balance_sheet', month: '2024-02' }
const RANGE = { startPeriod: '2024-01', endPeriod: '2024-03' }
const DUPLICATE = '已存在同会计期间同类型的报表，请先删除原报表后再生成'

let db: DatabaseSync
let admin: CommandContext
/** No permission, and only the first ledger. */
let clerk: CommandContext

beforeEach(async () => {
  db = openTestDatabase()
  admin = createTestContext({ db, isAdmin: true })
  await createTestLedger(admin, { name: '甲公司', startPeriod: '2024-01' })
  await createTestLedger(admin, { name: '乙基金会', standard: 'npo', startPeriod: '2024-01' })
  clerk = createTestContext({ db, ledgerIds: [1] })
})

/**
 * Runs as admin unless told otherwise, which lets tests create snapshots in ledger 2, where the
 * clerk has no access.
 */
const generate = async (payload: object, context = admin) =>
  (await runCommand(context, generateReportCommand, payload)).snapshot

/**
 * The details stay raw JSON text here, so a comparison with them also depends on the order of the
 * keys.
 */
const listLog = () =>
  db
    .prepare(
      `SELECT action, ledger_id, target_id, details_json FROM operation_logs WHERE module = 'reporting' ORDER BY id`,
    )
    .all()

test('a statement is found again as it was generated, whatever was booked or renamed since', async () => {
  // Status 2 makes the voucher count without `includeUnpostedVouchers`. The next test saves one
  // without a status, and its amount stays 0 unless unposted vouchers are asked for.
  await saveTestVoucher(admin, 1, { status: 2 })
  // The payload claims 99 as the author, but `generated_by` must be the clerk's own id. A fixed
  // `now` makes the time of generation comparable.
  const snapshot = await generate({ ...SHEET, ledgerId: '1', generatedBy: 99, now: '2024-03-05' }, clerk)
  expect(snapshot).toMatchObject({
    ledger_id: 1,
    report_name: '资产负债表 2024.02',
    period: '2024.02',
    start_period: '2024-02',
    end_period: '2024-02',
    as_of_date: '2024-02-29',
    generated_by: clerk.actor!.id,
    generated_at: '2024-03-05',
    content: { generatedAt: '2024-03-05', ledgerName: '甲公司' },
  })

  // Another posted voucher and a new ledger name would both show if the statement were calculated
  // again on reading.
  await saveTestVoucher(admin, 1, { status: 2 })
  db.exec(`UPDATE ledgers SET name = '新名' WHERE id = 1`)
  const found = await runCommand(clerk, getReportDetailCommand, { snapshotId: String(snapshot.id) })
  // Just the `ledger_name` beside the content follows the renaming. The content itself still says
  // 甲公司.
  expect(found).toEqual({ ...snapshot, ledger_name: '新名' })
  // 10000 is the amount of the first voucher alone.
  expect(found.content.totals[0]).toMatchObject({ label: '资产总计', amountCents: 10000 })
})

// The text `true` is not taken for the boolean, so the second row stores 0, has no suffix in its
// name and totals 0.
test.each([
  [true, '资产负债表 2024.02（含未记账凭证）', 1, 10000],
  ['true', '资产负债表 2024.02', 0, 0],
])('unposted vouchers with %j: %s', async (includeUnpostedVouchers, name, stored, assetsCents) => {
  await saveTestVoucher(admin, 1)
  const { report_name, include_unposted_vouchers, content } = await generate({
    ...SHEET,
    includeUnpostedVouchers,
  })
  expect([report_name, include_unposted_vouchers, content.totals[0]!.amountCents]).toEqual([
    name,
    stored,
    assetsCents,
  ])
})

test('a range is stored with headings that name its months', async () => {
  const snapshot = await generate({ ledgerId: 2, reportType: 'activity_statement', ...RANGE })
  // A range has no single balance date, hence the null, where one month gives its last day, as
  // 2024-02-29 above.
  expect(snapshot).toMatchObject({ report_name: '业务活动表 2024.01-2024.03', as_of_date: null })
  expect(snapshot.content.tables![0]!.columns[1]!.label).toBe('2024年3月数\n（非限定性）')
})

// The first row differs from the stored report in its unposted flag and is still a duplicate:
// ledger, type and period decide. The numeric month arrives as the text `202402` and fails on its
// form. The type `other` gets as far as the database, whose CHECK constraint stops it.
test.each([
  [{ ...SHEET, includeUnpostedVouchers: true }, DUPLICATE],
  [{ ...SHEET, ledgerId: 9 }, '账套不存在'],
  [{ ...SHEET, month: 202402 }, '会计期间格式应为 YYYY-MM'],
  [{ ledgerId: 2, reportType: 'income_statement', ...RANGE }, '当前账套不支持生成利润表'],
  [{ ledgerId: 2, reportType: 'other', ...RANGE }, expect.stringContaining('CHECK')],
])('%j is refused and leaves nothing', async (payload, message) => {
  await generate(SHEET)
  await generate({ ...SHEET, ledgerId: 2 })
  expect((await generateReportCommand(admin, payload)).error).toMatchObject({
    code: 'INTERNAL_ERROR',
    message,
  })
  // Both rows and both log entries come from the two calls at the start of the test, so the
  // refused one added none.
  expect(db.prepare('SELECT id FROM report_snapshots').all()).toHaveLength(2)
  expect(listLog()).toHaveLength(2)
})

test('a deleted statement, even a damaged one, makes room for a new one, and the log tells both', async () => {
  const { id } = await generate(SHEET)
  // Leaves JSON that cannot be parsed. Listing and deleting must work without the content, or a
  // damaged report could not be removed to make room.
  db.exec(`UPDATE report_snapshots SET content_json = '{'`)
  expect(await runCommand(clerk, listReportsCommand, { ledgerId: '1' })).toHaveLength(1)
  expect(await runCommand(clerk, deleteReportCommand, { snapshotId: `${id}`, ledgerId: '1' })).toEqual({
    snapshotId: id,
  })
  // The exact text, with its keys in the order in which `logSnapshotAction` sets them.
  const details_json = '{"reportType":"balance_sheet","period":"2024.02","reportName":"资产负债表 2024.02"}'
  expect(listLog()).toEqual(
    ['generate_snapshot', 'delete_snapshot'].map((action) => ({
      action,
      ledger_id: 1,
      target_id: '1',
      details_json,
    })),
  )
  // This would be refused as a duplicate if the deleted row were still there.
  await generate(SHEET)
})

const DENIED = { code: 'UNAUTHORIZED' }
/**
 * Stands for a snapshot that exists but lies in another ledger than the payload names.
 */
const FOREIGN = { code: 'INTERNAL_ERROR', message: '报表快照不属于当前账套' }
const wrong = (field: string) => ({ code: 'VALIDATION_ERROR', details: { field } })

// Snapshot 1 lies in the clerk's ledger and snapshot 2 in the other. With a named ledger, detail
// and export compare it with the snapshot before they check access, so snapshot 1 with ledger `2`
// is foreign and not denied. Delete checks access to the named ledger first, so snapshot 2 with
// ledger 2 is denied. One denied snapshot refuses the whole batch.
test.each<[string, Command, object, object]>([
  ['list', listReportsCommand, { ledgerId: 2 }, DENIED],
  ['list', listReportsCommand, {}, wrong('ledgerId')],
  ['list', listReportsCommand, { ledgerId: 1, periods: '2024.02' }, { code: 'INTERNAL_ERROR' }],
  ['generate', generateReportCommand, { ...SHEET, ledgerId: 2 }, DENIED],
  ['detail', getReportDetailCommand, { snapshotId: 2 }, DENIED],
  ['detail', getReportDetailCommand, { snapshotId: 9 }, { message: '报表快照不存在' }],
  ['detail', getReportDetailCommand, { snapshotId: 1, ledgerId: '2' }, FOREIGN],
  ['detail', getReportDetailCommand, { snapshotId: 1, ledgerId: true }, wrong('ledgerId')],
  ['delete', deleteReportCommand, { snapshotId: 2, ledgerId: 2 }, DENIED],
  ['delete', deleteReportCommand, { snapshotId: 2, ledgerId: 1 }, FOREIGN],
  ['delete', deleteReportCommand, { ledgerId: 1 }, wrong('snapshotId')],
  ['export', exportReportCommand, { snapshotId: 2 }, DENIED],
  ['export', exportReportCommand, { snapshotId: 1, ledgerId: '2' }, FOREIGN],
  ['batch', exportReportsBatchCommand, { snapshotIds: [1, 2], directoryPath: 'out' }, DENIED],
  [
    'batch',
    exportReportsBatchCommand,
    { snapshotIds: [] },
    { message: '请先选择至少一张报表', details: null },
  ],
  ['batch', exportReportsBatchCommand, { snapshotIds: [1, 'x'] }, wrong('snapshotIds')],
  ['batch', exportReportsBatchCommand, { snapshotIds: [1], directoryPath: '' }, { code: 'INTERNAL_ERROR' }],
])('%s refuses a clerk: %#', async (_name, command, payload, error) => {
  await generate(SHEET)
  await generate({ ...SHEET, ledgerId: 2 })
  expect((await command(clerk, payload)).error).toMatchObject(error)
  // Without an actor, rows with a faulty payload are denied too, which shows that the actor is
  // checked before the payload is read.
  expect((await command({ ...clerk, actor: null }, payload)).error).toMatchObject(DENIED)
  expect(listLog()).toHaveLength(2)
})
