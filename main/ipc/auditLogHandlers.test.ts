/*
 * Exercises the audit log requests with scripted save dialogs and real files in the folder of the
 * test books. The cases follow an export through its stages: the administrator check, the dialog,
 * the second look at the session and the writing. Each test starts with new books and an
 * administrator's window.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { FakeWindow } from '../../platform/windows.fake.ts'
import { createTestContext } from '../../test/support/commandContext.ts'
import { createOperationBooks } from '../../test/support/features/operationBooks.ts'
import { createTestIpc, type TestIpc } from '../../test/support/ipc.ts'
import { registerAuditLogHandlers } from './auditLogHandlers.ts'

let books: ReturnType<typeof createOperationBooks>
let ipc: TestIpc
let window: FakeWindow
let filePath: string

beforeEach(() => {
  books = createOperationBooks()
  ipc = createTestIpc(books.db)
  registerAuditLogHandlers(ipc)
  window = ipc.openWindow(createTestContext({ db: books.db, isAdmin: true }).actor)
  filePath = join(books.folder, '操作日志.csv')
})

afterEach(() => books.remove())

const exportTo = (from = window) =>
  ipc.messages.call(from, 'auditLog:export', { filters: {}, choosePath: true })

test('an administrator exports what the list shows into a chosen file', async () => {
  expect(await ipc.messages.call(window, 'auditLog:list')).toEqual([])
  // One answer for each export below: the first is cancelled, the second writes the file, and the
  // third meets that same file and fails with `EEXIST`.
  ipc.dialogs.answers.saveFile.push(null, filePath, filePath)
  expect(await exportTo()).toEqual({ success: false, cancelled: true })
  expect(await exportTo()).toMatchObject({ success: true, filePath, rowCount: 0 })
  expect(await exportTo()).toMatchObject({
    success: false,
    errorCode: 'FILE_OPERATION_FAILED',
    details: { errorCode: 'EEXIST' },
  })
})

test('nobody else gets as far as the dialog', async () => {
  const clerk = ipc.openWindow(createTestContext({ db: books.db }).actor)
  expect(await exportTo(clerk)).toEqual({ success: false, error: '无权限：仅管理员可执行该操作' })
  await expect(ipc.messages.call(clerk, 'auditLog:list')).rejects.toThrow('无权限：仅管理员可执行该操作')
  // The refusal must come before the dialog, not after a path has been chosen.
  expect(ipc.dialogs.asked).toEqual([])
})

test('whoever signs in while the dialog is open does not export for the one before', async () => {
  // A promise as the answer keeps the dialog open until the test resolves it.
  const dialog = Promise.withResolvers<string | null>()
  ipc.dialogs.answers.saveFile.push(dialog.promise)
  const reply = exportTo()
  // The session may be swapped only once the dialog is open, because the handler takes the first
  // session before that.
  await expect.poll(() => ipc.dialogs.asked.length).toBe(1)
  // The newcomer is an administrator too, so the refusal can only come from the changed session
  // and not from missing rights.
  ipc.windowSessions.set(
    window.contents.id,
    createTestContext({ db: books.db, isAdmin: true }).actor!.session,
  )
  dialog.resolve(filePath)
  expect(await reply).toMatchObject({ success: false, errorCode: 'UNAUTHORIZED' })
  expect(existsSync(filePath)).toBe(false)
})
