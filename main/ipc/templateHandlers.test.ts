/*
 * Drives the template requests through two windows, one of an administrator and one of a clerk
 * without that right, on a newly opened database for each test. The tests follow a workbook from
 * download to import with scripted file dialogs, then check who may open such a dialog, how
 * writing and reading requests shape their replies, and how each kind fails once the session is no
 * longer valid.
 */
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import type { FakeWindow } from '../../platform/windows.fake.ts'
import { createTestContext, createTestRuntime } from '../../test/support/commandContext.ts'
import { createTestIpc, type TestIpc } from '../../test/support/ipc.ts'
import { createTemporaryFolder } from '../../test/support/temporaryFolder.ts'
import { openTestDatabase } from '../../test/support/testDatabase.ts'
import { registerTemplateHandlers } from './templateHandlers.ts'

/**
 * The requests that open a file dialog, sent one by one by the clerk to show that the right is
 * checked first.
 */
const WORKBOOK_REQUESTS = [
  'settings:downloadTemplateWorkbook',
  'settings:importSubjectTemplate',
  'settings:parseTemplateImport',
]
const equipment = { code: '1991', name: '医疗设备', category: 'asset', balanceDirection: 1 }

let folder: string
let ipc: TestIpc
let admin: FakeWindow
let clerk: FakeWindow

beforeEach(() => {
  const db = openTestDatabase()
  folder = createTemporaryFolder()
  ipc = createTestIpc(db, createTestRuntime(folder))
  registerTemplateHandlers(ipc)
  admin = ipc.openWindow(createTestContext({ db, isAdmin: true }).actor)
  clerk = ipc.openWindow(createTestContext({ db }).actor)
})

test('the workbook goes to the folder of the last download and can be parsed and imported', async () => {
  const { answers, asked } = ipc.dialogs
  // The subfolder is not created here, so the download has to make it before the file can be
  // written.
  const chosen = join(folder, '模板', '科目.xlsx')
  // Three downloads use these up: one cancelled, one saved, and one cancelled again that only
  // shows which path is offered.
  answers.saveFile.push(null, chosen, null)
  const download = (standardType: string) =>
    ipc.messages.call(admin, 'settings:downloadTemplateWorkbook', standardType)
  expect(await download('enterprise')).toEqual({ success: false, cancelled: true })
  expect(await download('enterprise')).toEqual({ success: true, filePath: chosen })
  await download('npo')
  const documents = join(ipc.runtime.documentsPath, 'Zelk Accounting', '导入模板')
  // The cancelled download remembers nothing, so the second dialog offers the same path. After the
  // save, the npo download starts in the folder that the enterprise one used: both standards share
  // one memory.
  expect(asked.map(({ args }) => (args[1] as { defaultPath: string }).defaultPath)).toEqual([
    join(documents, '企业一级科目导入模板.xlsx'),
    join(documents, '企业一级科目导入模板.xlsx'),
    join(folder, '模板', '民非一级科目导入模板.xlsx'),
  ])

  // The first two answers serve the parse and the import of the downloaded file. The last names a
  // file that does not exist.
  answers.openFile.push(chosen, chosen, join(folder, 'missing.xlsx'))
  // A workbook nobody has filled in is valid and yields no entries.
  const template = expect.objectContaining({ templateName: '企业一级科目导入模板', entries: [] })
  for (const request of ['settings:parseTemplateImport', 'settings:importSubjectTemplate']) {
    const reply = await ipc.messages.call(admin, request, 'enterprise')
    expect(reply).toEqual({ success: true, sourcePath: chosen, template })
  }
  const failed = await ipc.messages.call(admin, 'settings:parseTemplateImport', 'enterprise')
  expect(failed).toEqual({ success: false, error: expect.stringContaining('missing.xlsx') })
})

test('nobody but an administrator sees a file dialog', async () => {
  for (const request of WORKBOOK_REQUESTS) {
    const reply = await ipc.messages.call(clerk, request, 'npo')
    expect(reply).toEqual({ success: false, error: '无权限：仅管理员可执行该操作' })
  }
  // An empty list proves that the refusal comes before the dialog and not after a file was chosen.
  expect(ipc.dialogs.asked).toEqual([])
})

test('writing requests answer the promised part or the message alone; reading ones the data', async () => {
  const call = (request: string, argument: unknown) =>
    ipc.messages.call(admin, `settings:${request}`, argument)
  const template = {
    templateId: 'school',
    baseStandardType: 'npo',
    templateName: '学校',
    entries: [equipment],
  }
  const saved = expect.objectContaining({ id: 'school' })
  expect(await call('saveCustomTemplate', template)).toEqual({ success: true, template: saved })
  expect(await call('customTemplate', 'school')).toEqual(saved)
  expect(await call('clearCustomTemplateEntries', 'school')).toEqual({ success: true, template: saved })
  // The reply carries the template that was just removed, so the page can still name it. Deleting
  // it again fails with a message and no error code, while reading it gives null.
  expect(await call('deleteCustomTemplate', 'school')).toEqual({ success: true, template: saved })
  expect(await call('deleteCustomTemplate', 'school')).toEqual({ success: false, error: '自定义模板不存在' })
  expect(await call('customTemplate', 'school')).toBeNull()
  expect(await call('clearSubjectTemplate', 'npo')).toEqual({ success: true })
  // A read has no failure reply, so a wrong argument rejects the call.
  await expect(call('subjectTemplate', 'other')).rejects.toThrow('standardType 仅支持 enterprise 或 npo')
})

test('a session that has ended refuses a save and fails a read', async () => {
  // Both windows keep their users, but the account is looked up again at each request. The
  // template x does not exist either, yet the reply is about the session, so that check comes
  // first.
  ipc.getDatabase().exec('UPDATE users SET is_enabled = 0')
  const denied = '登录态已失效或无权访问，请重新登录'
  expect(await ipc.messages.call(admin, 'settings:deleteCustomTemplate', 'x')).toEqual({
    success: false,
    error: denied,
  })
  await expect(ipc.messages.call(clerk, 'settings:customTemplates')).rejects.toThrow(denied)
})
