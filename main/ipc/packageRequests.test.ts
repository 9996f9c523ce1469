/*
 * Tests the backup and archive requests that involve a package folder: choosing it, importing,
 * validating, deleting and restoring. Each test starts with a fresh installation holding one
 * ledger. Folder dialogs take their answers from a queue in the order they are asked, and record
 * what they were asked with, so a test must queue an answer for each dialog it expects.
 */
import { rmSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { createTestLedger } from '../../test/support/books.ts'
import {
  backUp,
  type Installation,
  listValues,
  openInstallation,
  writeSnapshot,
} from '../../test/support/features/installation.ts'
import { createTestIpc, type TestIpc } from '../../test/support/ipc.ts'
import type { CommandContext } from '../commands/framework/types.ts'
import { getDatabase } from '../database/connection.ts'
import { SESSION_DENIED_MESSAGE } from '../security/sessionAuthority.ts'
import { writeSystemSetting } from '../services/settings/systemSettings.ts'
import { registerArchiveHandlers } from './archiveHandlers.ts'
import { registerBackupHandlers } from './backupHandlers.ts'

let books: Installation
let ipc: TestIpc
let ledgerId: number

beforeEach(async () => {
  books = openInstallation()
  ledgerId = await createTestLedger(books.admin, { name: '华东贸易' })
  // With getDatabase replaced, handlers ask the connection module for the database at each use.
  ipc = { ...createTestIpc(getDatabase(), books.admin.runtime), getDatabase }
  registerBackupHandlers(ipc)
  registerArchiveHandlers(ipc)
})

/**
 * Each call opens a new window, so nothing carries over between calls except what the database or
 * the installation keeps. A null user gives a window that nobody has signed in to.
 */
function ask(user: CommandContext | null, request: string, argument?: unknown) {
  return ipc.messages.call(ipc.openWindow(user?.actor), request, argument)
}

/**
 * The first argument of a dialog is its window; the second holds the options compared here.
 */
const listDialogs = () => ipc.dialogs.asked.map(({ args }) => args[1])

test.each([
  { request: 'backup:create', title: '选择账套备份保存目录', start: '系统备份' },
  { request: 'archive:export', title: '选择电子档案导出目录', start: '电子档案导出' },
])(
  '$request asks for a folder, and offers it again though the command refused, unless it was a package',
  async ({ request, title, start }) => {
    const payload = { ledgerId, fiscalYear: '2026', operationId: '' }
    const clerk = books.signIn({ ledgerIds: [ledgerId] })
    const chosen = join(books.folder, 'chosen')
    // The first answer cancels the administrator's request, the second serves the clerk's and the
    // third the administrator's successful one. The signed-out request and the one for ledger 99
    // are refused before a dialog opens, so they take no answer from the queue.
    ipc.dialogs.answers.chooseFolder.push(null, chosen, chosen)
    expect(await ask(null, request, payload)).toEqual({ success: false, error: SESSION_DENIED_MESSAGE })
    expect(await ask(books.admin, request, { ledgerId: 99 })).toEqual({ success: false, error: '账套不存在' })
    expect(await ask(books.admin, request, payload)).toEqual({ success: false, cancelled: true })
    // The clerk may use the ledger and so gets the dialog, but the command then refuses. The
    // chosen folder is remembered all the same.
    expect(await ask(clerk, request, payload)).toMatchObject({ success: false, errorCode: 'FORBIDDEN' })
    const reply = await ask(books.admin, request, payload)
    expect(reply).toMatchObject({ success: true, directoryPath: chosen })
    // The folder of the package just written is offered as a target, which the command refuses;
    // null then cancels the last request.
    ipc.dialogs.answers.chooseFolder.push(dirname((reply as { manifestPath: string }).manifestPath), null)
    expect(await ask(books.admin, request, payload)).toMatchObject({ errorCode: 'VALIDATION_ERROR' })
    await ask(books.admin, request, payload)

    const usual = join(ipc.runtime.documentsPath, 'Zelk Accounting', start)
    // Five dialogs opened. The first two start at the usual folder, because a cancelled choice is
    // not remembered. The third starts at the clerk's choice, and so do the last two, because the
    // package folder picked in the fourth was not remembered.
    expect(listDialogs()).toEqual(
      [usual, usual, chosen, chosen, chosen].map((defaultPath) => ({
        title,
        defaultPath,
        canCreateFolder: true,
      })),
    )
  },
)

test('an import asks only a signed-in user for a folder, and answers with the ledger or the reason', async () => {
  const { backupId, packagePath } = await backUp(books.admin, ledgerId)
  expect(await ask(null, 'backup:import')).toEqual({ success: false, error: SESSION_DENIED_MESSAGE })
  // The remembered folder is set directly, so that the first dialog has a known start.
  writeSystemSetting(getDatabase(), 'backup_last_dir', books.folder)
  ipc.dialogs.answers.chooseFolder.push(packagePath, null)
  expect(await ask(books.admin, 'backup:import')).toEqual({
    success: true,
    importedLedgerId: 2,
    importedLedgerName: '华东贸易（导入）',
  })
  expect(await ask(books.admin, 'backup:import')).toEqual({ success: false, cancelled: true })
  // After the import the dialog starts at the folder that holds the package, not at the package
  // itself.
  expect(listDialogs()).toMatchObject([{ defaultPath: books.folder }, { defaultPath: dirname(packagePath) }])

  // A single undeclared file, even an empty one, is enough for the package to be refused.
  writeFileSync(join(packagePath, 'note.txt'), '')
  expect(await ask(books.admin, 'backup:import', { backupId })).toEqual({
    success: false,
    error: '文件操作未完成，请按操作 ID 查询处理状态',
    reason: '备份包包含未声明文件：note.txt',
  })
})

test('whoever imports a ledger goes on in that window, and signs in again everywhere else', async () => {
  const { packagePath } = await backUp(books.admin, ledgerId)
  const manager = books.signIn({ permissions: { ledger_settings: true }, ledgerIds: [ledgerId] })
  // Both windows belong to the same actor, so only the import can make the difference between
  // them.
  const [window, otherWindow] = [ipc.openWindow(manager.actor), ipc.openWindow(manager.actor)]
  expect(await ipc.messages.call(window, 'backup:import', { packagePath })).toMatchObject({ success: true })
  expect(await ipc.messages.call(window, 'backup:list', 2)).toEqual([])
  // The import ended this window's session, although it asks for the same ledger.
  await expect(ipc.messages.call(otherWindow, 'backup:list', 2)).rejects.toThrow(SESSION_DENIED_MESSAGE)
})

test('a package that is gone is told apart from a request that was refused', async () => {
  const { backupId, packagePath } = await backUp(books.admin, ledgerId)
  await backUp(books.admin, ledgerId)
  rmSync(packagePath, { recursive: true })
  // A missing package is a verdict with valid false; an unknown record has no verdict, only an
  // error.
  expect(await ask(books.admin, 'backup:validate', backupId)).toMatchObject({ success: false, valid: false })
  expect(await ask(books.admin, 'backup:validate', 99)).toEqual({ success: false, error: '备份记录不存在' })
  // The record still exists without its package, so the reply asks for confirmation and names the
  // path that was expected.
  expect(await ask(books.admin, 'backup:delete', { backupId })).toMatchObject({
    requiresRecordDeletionConfirmation: true,
    missingPhysicalPackage: true,
    packagePath,
  })
  // An unknown record leaves nothing to confirm, so the flag stays false.
  expect(await ask(books.admin, 'archive:delete', { exportId: 99 })).toMatchObject({
    error: '归档记录不存在',
    requiresRecordDeletionConfirmation: false,
  })
  await expect(ask(books.signIn({}), 'backup:list', ledgerId)).rejects.toThrow(SESSION_DENIED_MESSAGE)
})

test('an administrator’s restore starts the application again', async () => {
  const { packagePath } = writeSnapshot(books.admin)
  // This second ledger comes after the snapshot, so a successful restore must remove it.
  await createTestLedger(books.admin)
  const manager = books.signIn({ permissions: { ledger_settings: true } })
  expect(await ask(manager, 'backup:restore')).toEqual({
    success: false,
    error: '无权限：仅管理员可执行该操作',
  })
  expect(await ask(books.admin, 'backup:restore', { backupId: 9 })).toMatchObject({ errorCode: 'NOT_FOUND' })
  // Neither the refused restore nor the one with an unknown backup has ended the application.
  expect(ipc.application.ends).toEqual([])

  ipc.dialogs.answers.chooseFolder.push(packagePath)
  expect(await ask(books.admin, 'backup:restore')).toMatchObject({ success: true, restartRequired: true })
  // The relaunch is requested before the exit, because the exit ends the process.
  expect(ipc.application.ends).toEqual([{ relaunchArgs: [] }, { exitCode: 0 }])
  expect(listValues('SELECT id FROM ledgers')).toEqual([ledgerId])
})
