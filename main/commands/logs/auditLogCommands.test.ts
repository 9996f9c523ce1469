/*
 * Runs the commands that list and export the audit log against books made afresh for each test and
 * removed afterwards. Each set starts with three voucher entries, and exports book their own
 * entries in the same table under the module audit_log. The tests therefore check two things: the
 * answer of the command, and the details that listExports reads back from the log. Exports to a
 * file are also checked on disk, including what is left there after a failure.
 */
import { randomUUID } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createTestContext } from '../../../test/support/commandContext.ts'
import { createOperationBooks } from '../../../test/support/features/operationBooks.ts'
import { appendOperationLog } from '../../services/logs/appendOperationLog.ts'
import type { CommandContext } from '../framework/types.ts'
import { exportAuditLogsCommand, listAuditLogsCommand } from './auditLogCommands.ts'

let books: ReturnType<typeof createOperationBooks>
let admin: CommandContext

beforeEach(() => {
  books = createOperationBooks()
  admin = createTestContext({ db: books.db, isAdmin: true })
  // Three entries against a page limit of two give one full page and one page with a single row.
  for (const targetId of [1, 2, 3]) {
    appendOperationLog(books.db, { module: 'voucher', action: 'save', targetType: 'voucher', targetId })
  }
})

afterEach(() => books.remove())

/**
 * Gives the details of the export entries in the order they were booked. The module condition
 * leaves out the seeded voucher entries.
 */
const listExports = () =>
  books.db
    .prepare(`SELECT details_json AS details FROM operation_logs WHERE module = 'audit_log' ORDER BY id`)
    .all()
    .map((row) => JSON.parse(String(row.details)))

test('exports page after page as text and logs each', async () => {
  // The newest entries come first, so ids 3 and 2 fill the first page, the cursor stops at id 2
  // and id 1 is left for the second page.
  const filters = { module: 'voucher', limit: 2 }
  const first = (await exportAuditLogsCommand(admin, { filters })).data!
  expect(first).toMatchObject({ rowCount: 2, hasMore: true, nextCursor: { id: 2 } })
  const second = (await exportAuditLogsCommand(admin, { filters: { ...filters, cursor: first.nextCursor } }))
    .data!
  // toEqual would fail on a nextCursor that has a value, so this also shows that the last page
  // carries none.
  expect(second).toEqual({
    rowCount: 1,
    hasMore: false,
    csv: expect.stringMatching(/^id,.*\n1,.*voucher,save/),
  })
  const none = (await exportAuditLogsCommand(admin, { filters: { module: 'none' } })).data!
  // Without a line break the text can hold no more than the header line.
  expect(none).toEqual({ rowCount: 0, hasMore: false, csv: expect.not.stringContaining('\n') })
  expect(listExports()).toEqual([2, 1, 0].map((rowCount) => ({ rowCount, filePath: null })))
})

test('writes a file once, however often the same export is asked for', async () => {
  const filePath = join(books.folder, '导出', '操作日志.csv')
  // The id is sent in capitals and expected back in small letters, both in the answer and in the
  // log.
  const request = { filters: { module: 'voucher' }, filePath, operationId: randomUUID().toUpperCase() }
  const operationId = request.operationId.toLowerCase()
  const first = await exportAuditLogsCommand(admin, request)
  expect(first.data).toEqual({ rowCount: 3, hasMore: false, operationId, filePath })
  // The header and three rows make four lines, so the text does not end with a line break.
  expect(readFileSync(filePath, 'utf8').split('\n')).toHaveLength(4)

  // The repeat gets the first answer again, and the log still holds a single entry, so the work
  // was not done twice.
  expect(await exportAuditLogsCommand(admin, request)).toEqual(first)
  expect(listExports()).toEqual([{ operationId, rowCount: 3 }])
  // The filters help define an operation. The same id with other filters is therefore refused,
  // with the state of the first request in the details.
  const other = await exportAuditLogsCommand(admin, { ...request, filters: {} })
  expect(other.error).toMatchObject({
    code: 'FILE_OPERATION_FAILED',
    details: { operationId, state: 'succeeded' },
  })
})

test('never replaces a file that exists', async () => {
  const filePath = join(books.folder, 'log.csv')
  writeFileSync(filePath, 'mine')
  const result = await exportAuditLogsCommand(admin, { filePath })
  expect(result.error).toEqual({
    code: 'FILE_OPERATION_FAILED',
    message: '文件操作未完成，请按操作 ID 查询处理状态',
    details: {
      operationId: expect.any(String),
      state: 'failed',
      errorCode: 'EEXIST',
      compensation: 'completed',
      reason: `同名文件或文件夹已存在：${filePath}`,
    },
  })
  expect(readFileSync(filePath, 'utf8')).toBe('mine')
  // The log entry is booked after the file is in place, so a failed write leaves none.
  expect(listExports()).toEqual([])
})

test('writes into a folder behind a link', async () => {
  const [folder, link] = [join(books.folder, 'elsewhere'), join(books.folder, 'link')]
  mkdirSync(folder)
  symlinkSync(folder, link, 'junction')
  const { data } = await exportAuditLogsCommand(admin, { filePath: join(link, 'log.csv') })
  // The answer repeats the path as the user gave it, though the file itself lies in the folder
  // behind the link.
  expect(data?.filePath).toBe(join(link, 'log.csv'))
  expect(existsSync(join(folder, 'log.csv'))).toBe(true)
})

test('withdraws the file when the user may no longer export before it is booked', async () => {
  const filePath = join(books.folder, 'log.csv')
  // The bound original lets the replacement below run its own statement and pass on the others
  // without calling itself.
  const execute = books.db.exec.bind(books.db)
  books.db.exec = (sql) => {
    // Another process signs the administrator out while the file is being written.
    if (sql === 'BEGIN IMMEDIATE') execute('DELETE FROM auth_sessions')
    execute(sql)
  }
  const result = await exportAuditLogsCommand(admin, { filePath })
  // The session is gone when the rights are checked for the second time. That refusal keeps its
  // own code, and the written file is taken back.
  expect(result.error).toMatchObject({
    code: 'UNAUTHORIZED',
    details: { state: 'failed', compensation: 'completed' },
  })
  expect(existsSync(filePath)).toBe(false)
  expect(readdirSync(books.folder).filter((name) => name.startsWith('operation-'))).toEqual([])
})

// Each payload has one fault, and all are refused before a file is written or an export is logged.
// That is why the paths under /tmp are never created.
test.each([
  [{ filePath: '' }, '导出文件路径不能为空'],
  [{ filePath: 'log.csv' }, '导出文件必须使用显式绝对路径'],
  [{ filters: { limit: 0 }, filePath: '/tmp/log.csv' }, '操作日志筛选条件无效'],
  [{ filePath: '/tmp/log.csv', operationId: '7' }, 'operationId 必须是 UUID v4'],
])('refuses %j', async (payload, message) => {
  expect((await exportAuditLogsCommand(admin, payload)).error?.message).toBe(message)
  expect(listExports()).toEqual([])
})

test.each([listAuditLogsCommand, exportAuditLogsCommand])(
  'only administrators see the audit trail',
  async (command) => {
    expect((await command(createTestContext({ db: books.db }))).error?.code).toBe('FORBIDDEN')
  },
)
