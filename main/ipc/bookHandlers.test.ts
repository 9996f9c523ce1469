/*
 * Sends exports of a book through a test window whose file dialog gives prepared answers. It
 * covers refusals before the dialog, a saved file, a cancelled dialog and a permission lost while
 * the dialog is open. The requests share one database and folder, and the answers are used up in
 * order.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { createTestLedger } from '../../test/support/books.ts'
import { createTestContext, createTestRuntime } from '../../test/support/commandContext.ts'
import { createTestIpc } from '../../test/support/ipc.ts'
import { createTemporaryFolder } from '../../test/support/temporaryFolder.ts'
import { openTestDatabase } from '../../test/support/testDatabase.ts'
import { registerBookQueryHandlers } from './bookHandlers.ts'

test('an export is checked before the dialog, and the user after it', async () => {
  const [db, folder] = [openTestDatabase(), createTemporaryFolder()]
  const ledgerId = await createTestLedger(createTestContext({ db, isAdmin: true }))
  const ipc = createTestIpc(db, createTestRuntime(folder))
  registerBookQueryHandlers(ipc)
  const window = ipc.openWindow(createTestContext({ db, ledgerIds: [ledgerId] }).actor)
  const table = { ledgerId, title: '序时账', format: 'xlsx', columns: [{ label: '日期' }], rows: [] }
  const send = (fields: object = {}) => ipc.messages.call(window, 'book:export', { ...table, ...fields })

  const refusal = { success: false, errorCode: 'VALIDATION_ERROR', errorDetails: null }
  expect(await send({ ledgerId: 0 })).toEqual({ ...refusal, error: '请选择账套' })
  expect(await send({ columns: [] })).toEqual({ ...refusal, error: '导出列不能为空' })
  // Neither refusal may have opened a dialog; a user should not choose a file for a table that
  // cannot be exported.
  expect(ipc.dialogs.asked).toEqual([])

  const [chosen, late] = [join(folder, 'out', 'a.xlsx'), join(folder, 'b.xlsx')]
  // One answer for each of the three sends below: a path, a cancellation, and a path that arrives
  // as a promise.
  ipc.dialogs.answers.saveFile.push(chosen, null, Promise.resolve(late))
  expect(await send()).toEqual({ success: true, filePath: chosen })
  expect(await send({ format: 'pdf' })).toEqual({ success: false, cancelled: true })
  // The proposal starts in 'out', the folder of the file saved just before, and takes its name
  // from the title and its extension from the format.
  expect(ipc.dialogs.asked[1]?.args[1]).toEqual({
    defaultPath: join(folder, 'out', '序时账.pdf'),
    filters: [{ name: 'PDF 文档', extensions: ['pdf'] }],
  })

  // Deliberately not awaited: the request is waiting at its dialog when the next line removes the
  // permission. Awaiting here would let the export finish first.
  const answer = send()
  db.exec('DELETE FROM user_ledger_permissions')
  expect(await answer).toMatchObject({ success: false, error: '登录态已失效或无权访问，请重新登录' })
  // The reply alone would not prove that the late export wrote nothing, so the disk is checked
  // too.
  expect([existsSync(chosen), existsSync(late)]).toEqual([true, false])
})
