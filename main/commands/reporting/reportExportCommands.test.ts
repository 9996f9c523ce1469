/*
 * Drives the single and the batch export command against a test database and real temporary
 * folders, then looks at the files on disk, the remembered folders and the operation log. The
 * setup stores one snapshot in each of two ledgers, and the tests rely on those being snapshots 1
 * and 2. Successful exports go through `runCommand`, while the failing ones call the command
 * directly to read the error it returns.
 */
import { mkdirSync, readdirSync, readFileSync } from 'node:fs'
import { basename, join, relative } from 'node:path'
import type { DatabaseSync } from 'node:sqlite'
import { beforeEach, expect, test } from 'vitest'
import { createTestLedger, runCommand } from '../../../test/support/books.ts'
import { createTestContext, createTestRuntime } from '../../../test/support/commandContext.ts'
import { provideFakeWindows } from '../../../test/support/fakeWindows.ts'
import { insertTestSnapshot } from '../../../test/support/features/reportSnapshots.ts'
import { createTemporaryFolder } from '../../../test/support/temporaryFolder.ts'
import { openTestDatabase } from '../../../test/support/testDatabase.ts'
import type { CommandContext } from '../framework/types.ts'
import { exportReportCommand, exportReportsBatchCommand } from './reportExportCommands.ts'

let db: DatabaseSync
let admin: CommandContext
let folder: string

beforeEach(async () => {
  db = openTestDatabase()
  // The runtime gets a temporary folder of its own, so a listing of `folder` shows just what a
  // test wrote or placed there.
  admin = createTestContext({ db, isAdmin: true, runtime: createTestRuntime(createTemporaryFolder()) })
  folder = createTemporaryFolder()
  // Awaiting inside the loop keeps the order fixed: snapshot 1 belongs to ledger 1 and snapshot 2
  // to ledger 2, which the batch test needs when it expects `ledger_id: 2`.
  for (let count = 0; count < 2; count++) insertTestSnapshot(db, await createTestLedger(admin))
  provideFakeWindows()
})

const exportOne = async (payload: object) =>
  (await runCommand(admin, exportReportCommand, { snapshotId: 1, ...payload })).filePath

/**
 * The prefix matches the keys of both kinds of export, so a test also notices when a batch writes
 * more than its own key.
 */
const listRemembered = () =>
  db.prepare(`SELECT key, value FROM system_settings WHERE key LIKE 'report_export%'`).all()

/**
 * Flattens the JSON details into the row, so that `format` can be compared beside `action`.
 * Ordering by id makes element 0 the oldest entry.
 */
const listLog = () =>
  db
    .prepare(
      `SELECT action, ledger_id, target_id, details_json FROM operation_logs WHERE module = 'reporting' ORDER BY id`,
    )
    .all()
    .map(({ details_json, ...row }) => ({ ...row, ...JSON.parse(details_json as string) }))

// Slash and colon become underscores and trailing dots and blanks go, so `../a:b. ` ends as
// `.._a_b`. A name with nothing left falls back to 报表导出, one of 130 letters is cut to 120 before
// the extension is added, and an unknown or missing format gives a PDF.
test.each([
  ['资产负债表 2024.03', 'xlsx', '资产负债表 2024.03.xlsx', 'PK'],
  ['../a:b. ', '/../../x', '.._a_b.pdf', '%PDF'],
  [' . ', undefined, '报表导出.pdf', '%PDF'],
  ['a'.repeat(130), 'pdf', `${'a'.repeat(120)}.pdf`, '%PDF'],
])('%j as %j goes to the documents as %s', async (name, format, fileName, start) => {
  db.prepare('UPDATE report_snapshots SET report_name = ?').run(name)
  const filePath = await exportOne({ format, filePath: '' })
  expect(filePath).toBe(join(admin.runtime.documentsPath, 'Zelk Accounting', '报表导出', fileName))
  // Latin-1 maps each byte to one character, so the signature of a binary file can be compared as
  // text: `PK` for the zip container of an xlsx, `%PDF` for a PDF.
  expect(readFileSync(filePath, 'latin1').startsWith(start)).toBe(true)
})

test('the folder of a named file serves the next export, also when the name has no extension', async () => {
  const filePath = relative(process.cwd(), join(folder, '报表'))
  // The path comes back as it was given, relative and without an extension added.
  expect(await exportOne({ format: 'xlsx', filePath })).toBe(filePath)
  // No path is named this time, so the folder of the first export is used, and it comes back
  // absolute although a relative path was given.
  expect(await exportOne({ format: 'pdf' })).toBe(join(folder, '资产负债表 2024.03.pdf'))
  expect(listLog()[0]).toMatchObject({
    action: 'export_snapshot',
    target_id: '1',
    exportPath: filePath,
    format: 'xlsx',
  })
})

test('a batch keeps the files of two clients apart, and replaces those of an earlier run', async () => {
  const directoryPath = relative(process.cwd(), folder)
  // A text id and a repeated id are both accepted: three ids make three files, although they name
  // just two snapshots.
  const payload = { snapshotIds: ['2', 1, 1], format: 'pdf', directoryPath }
  await runCommand(admin, exportReportsBatchCommand, payload)
  // The second run must return the same three names. If it avoided existing files, it would go on
  // with ` (4)`.
  const { filePaths } = await runCommand(admin, exportReportsBatchCommand, payload)

  const names = ['', ' (2)', ' (3)'].map((suffix) => `资产负债表 2024.03${suffix}.pdf`)
  expect(filePaths.map((path) => basename(path))).toEqual(names)
  // Both sides are sorted because a blank sorts before a dot, which puts ` (2).pdf` ahead of the
  // plain `.pdf`.
  expect(readdirSync(folder).sort()).toEqual(names.toSorted())
  // The setting holds the absolute folder, while the log entry below keeps the relative path from
  // the payload.
  expect(listRemembered()).toEqual([{ key: 'report_export_batch_last_dir', value: folder }])
  expect(listLog()[0]).toEqual({
    action: 'export_snapshot_batch',
    ledger_id: 2,
    target_id: '2,1,1',
    reportCount: 3,
    format: 'pdf',
    directoryPath,
  })
})

test.each(['xlsx', 'pdf'])('a failed %s export is neither remembered nor logged', async (format) => {
  // A folder occupies the name that the second file of the batch would get, so writing there fails
  // for the single export and in the middle of the batch.
  const blocked = join(folder, `资产负债表 2024.03 (2).${format}`)
  mkdirSync(blocked)
  const results = [
    await exportReportCommand(admin, { snapshotId: 1, format, filePath: blocked }),
    await exportReportsBatchCommand(admin, { snapshotIds: [1, 2, 1], format, directoryPath: folder }),
  ]
  expect(results.map(({ error }) => error?.code)).toEqual(['INTERNAL_ERROR', 'INTERNAL_ERROR'])
  // The first file of the batch stays on disk after the failure, and no third one follows. Nothing
  // is rolled back, but the folder is not remembered and no entry is logged.
  expect(readdirSync(folder).sort()).toEqual([basename(blocked), `资产负债表 2024.03.${format}`])
  expect([listRemembered(), listLog()]).toEqual([[], []])
})
