/*
 * Sends report requests from a test window with scripted dialogs and checks the replies, the
 * questions the dialogs were asked, and what ended up on disk or in the database. Each test starts
 * on a newly opened database with one ledger and one snapshot, and `ask` speaks for an admin's
 * window. Answers go into `ipc.dialogs.answers` before the request that needs them;
 * `ipc.dialogs.asked` keeps the dialogs in the order they were opened.
 */
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { DatabaseSync } from 'node:sqlite'
import { beforeEach, describe, expect, test } from 'vitest'
import { createTestLedger } from '../../test/support/books.ts'
import { createTestContext, createTestRuntime } from '../../test/support/commandContext.ts'
import { insertTestSnapshot } from '../../test/support/features/reportSnapshots.ts'
import { createTestIpc, type TestIpc } from '../../test/support/ipc.ts'
import { createTemporaryFolder } from '../../test/support/temporaryFolder.ts'
import { openTestDatabase } from '../../test/support/testDatabase.ts'
import { registerReportingHandlers } from './reportHandlers.ts'

/**
 * Both ids are 1 because `beforeEach` puts a single ledger and a single snapshot into the
 * database.
 */
const ONE = { snapshotId: 1, ledgerId: 1, format: 'xlsx' }
const BATCH = { snapshotIds: [1], ledgerId: 1, format: 'xlsx' }
/**
 * The name an export derives from that snapshot: proposed in the save dialog, and used as it is in
 * a batch folder.
 */
const NAME = '资产负债表 2024.03.xlsx'

let db: DatabaseSync
let ipc: TestIpc
let ask: (operation: string, request: object) => Promise<unknown>

beforeEach(async () => {
  db = openTestDatabase()
  const admin = createTestContext({ db, isAdmin: true })
  insertTestSnapshot(db, await createTestLedger(admin))
  ipc = createTestIpc(db, createTestRuntime(createTemporaryFolder()))
  registerReportingHandlers(ipc)
  const window = ipc.openWindow(admin.actor)
  ask = (operation, request) => ipc.messages.call(window, `report:${operation}`, request)
})

test('the dialogs start in the last batch folder, else in that of the last file, else in the documents', async () => {
  const [single, batch] = [createTemporaryFolder(), createTemporaryFolder()]
  const filePath = join(single, 'a.xlsx')
  // The path answers the first single export, the null is the user closing the save dialog of the
  // last one. The export between them names its file and takes no answer.
  ipc.dialogs.answers.saveFile.push(filePath, null)
  ipc.dialogs.answers.chooseFolder.push(batch)

  expect(await ask('export', ONE)).toEqual({ success: true, filePath })
  expect(await ask('batchExport', BATCH)).toEqual({
    success: true,
    directoryPath: batch,
    filePaths: [join(batch, NAME)],
  })
  // This later export into `single` doesn't move the start folder: the last dialog still opens in
  // `batch`, as a batch folder goes before that of a single file.
  expect(await ask('export', { ...ONE, filePath })).toEqual({ success: true, filePath })
  expect(await ask('export', ONE)).toEqual({ success: false, cancelled: true })

  const filters = [{ name: 'Excel 工作簿', extensions: ['xlsx'] }]
  // `args[1]` holds the options, after the window. Four requests open three dialogs: the first has
  // no earlier export to go by, the second follows the single file, the third the batch.
  expect(ipc.dialogs.asked.map(({ args }) => args[1])).toEqual([
    { defaultPath: join(ipc.runtime.documentsPath, 'Zelk Accounting', '报表导出', NAME), filters },
    { defaultPath: single, canCreateFolder: true },
    { defaultPath: join(batch, NAME), filters },
  ])
  expect([existsSync(filePath), readdirSync(batch)]).toEqual([true, [NAME]])
})

// In the second row snapshot 1 can be read and 9 can't, which refuses the whole batch. The empty
// list is turned down by the handler itself, hence the other error code.
test.each([
  ['export', { ...ONE, ledgerId: 2 }, '报表快照不属于当前账套', 'INTERNAL_ERROR'],
  ['batchExport', { ...BATCH, snapshotIds: [1, 9] }, '报表快照不存在', 'INTERNAL_ERROR'],
  ['batchExport', { ...BATCH, snapshotIds: [] }, '请先选择至少一张报表', 'VALIDATION_ERROR'],
])('%s of %j is refused before any dialog', async (operation, request, error, errorCode) => {
  expect(await ask(operation, request)).toEqual({ success: false, error, errorCode, errorDetails: null })
  expect(ipc.dialogs.asked).toEqual([])
})

describe('a batch into a folder that holds files of its names', () => {
  // One snapshot taken three times gives three equal names, told apart by a number. `TAKEN`
  // occupies the first and the third, so the second is still free.
  const THREE = { ...BATCH, snapshotIds: [1, 1, 1] }
  const TAKEN = [NAME, '资产负债表 2024.03 (3).xlsx']
  let folder: string

  beforeEach(() => {
    folder = createTemporaryFolder()
    for (const name of TAKEN) writeFileSync(join(folder, name), 'earlier')
    ipc.dialogs.answers.chooseFolder.push(folder)
  })

  // Two characters tell the files apart: `ea` begins the text 'earlier', `PK` begins a zip
  // archive, which an xlsx file is. Reading as latin1 turns each byte into one character, so
  // binary content does no harm.
  const readStarts = () =>
    readdirSync(folder).map((name) => readFileSync(join(folder, name), 'latin1').slice(0, 2))

  test('asks once, naming them; the default answer leaves no trace', async () => {
    // 0 is the index of 取消, the button that is also the default.
    ipc.dialogs.answers.showMessage.push(0)
    expect(await ask('batchExport', THREE)).toEqual({ success: false, cancelled: true })

    const questions = ipc.dialogs.asked.flatMap(({ kind, args }) => (kind === 'showMessage' ? args[1] : []))
    expect(questions).toMatchObject([{ buttons: ['取消', '替换'], defaultId: 0, cancelId: 0 }])
    expect(questions[0]!.message.split('\n').filter((line) => line.endsWith('.xlsx'))).toEqual(TAKEN)
    expect(readStarts()).toEqual(['ea', 'ea'])
    // The command that would remember the folder and write the log entry isn't reached after a
    // cancel.
    expect(db.prepare(`SELECT * FROM system_settings WHERE key LIKE 'report_export%'`).all()).toEqual([])
    expect(db.prepare(`SELECT * FROM operation_logs WHERE module = 'reporting'`).all()).toEqual([])
  })

  test.each([
    ['when the user agrees', [1]],
    ['unasked when the request names the folder', []],
  ])('replaces them %s', async (_, answers) => {
    // The second row queues no answer, since a folder in the request skips both the folder dialog
    // and the question.
    ipc.dialogs.answers.showMessage.push(...answers)
    const directoryPath = answers.length === 0 ? folder : undefined
    expect(await ask('batchExport', { ...THREE, directoryPath })).toMatchObject({ success: true })
    // Three files: the two earlier ones replaced and the one whose name was free.
    expect(readStarts()).toEqual(['PK', 'PK', 'PK'])
  })
})

test('a session that ends while the dialog is open exports nothing', async () => {
  const folder = createTemporaryFolder()
  ipc.dialogs.chooseFolder = async () => {
    // Disables all users while the dialog is open, so the context made afterwards for the export
    // is refused.
    db.exec('UPDATE users SET is_enabled = 0')
    return folder
  }
  expect(await ask('batchExport', BATCH)).toMatchObject({ success: false, errorCode: 'INTERNAL_ERROR' })
  expect(readdirSync(folder)).toEqual([])
})
