/*
 * Sends settings requests from windows of different standing: a clerk without special rights, a
 * manager who may change system settings, and a stranger who hasn't signed in. The tests cover
 * defaults, preferences, wallpaper and log export, and above all the two ways to fail, a rejected
 * call or a reply with `success: false`. `ask` speaks for the clerk and `signInManager` returns
 * the same kind of function for a manager. Dialog answers are queued before the request, and
 * `ipc.dialogs.asked` shows which dialogs were opened.
 */
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import type { FakeWindow } from '../../platform/windows.fake.ts'
import { createTestContext, createTestRuntime } from '../../test/support/commandContext.ts'
import { createTestIpc, type TestIpc } from '../../test/support/ipc.ts'
import { createTemporaryFolder } from '../../test/support/temporaryFolder.ts'
import { openTestDatabase } from '../../test/support/testDatabase.ts'
import { writeErrorLog } from '../services/logs/errorLog.ts'
import { writeSystemSetting } from '../services/settings/systemSettings.ts'
import { registerSettingsHandlers } from './settingsHandlers.ts'

let ipc: TestIpc
let clerk: FakeWindow

beforeEach(() => {
  const db = openTestDatabase()
  ipc = createTestIpc(db, createTestRuntime(createTemporaryFolder()))
  registerSettingsHandlers(ipc)
  // The clerk gets neither `isAdmin` nor permissions, which the refusals below depend on.
  clerk = ipc.openWindow(createTestContext({ db }).actor)
})

/**
 * Arguments are spread because some settings requests take several, such as a key and a value.
 */
const ask = (request: string, ...args: unknown[]) => ipc.messages.call(clerk, `settings:${request}`, ...args)

// ' 转 ' is trimmed and then accepted. 结 isn't an accepted word, so it falls back to 记, as do a
// blank and a missing setting.
test.each([
  [null, '记'],
  [' 转 ', '转'],
  ['结', '记'],
  ['', '记'],
])('a stored voucher word of %j starts vouchers with %s', async (stored, default_voucher_word) => {
  // null stands for a setting that was never stored, which differs from one stored blank.
  if (stored !== null) writeSystemSetting(ipc.getDatabase(), 'default_voucher_word', stored)
  expect(await ask('runtimeDefaults')).toEqual({
    default_voucher_word,
    new_voucher_date_strategy: 'last_voucher_date',
    voucher_list_default_status: 'all',
  })
})

test('each user keeps preferences of their own, and only real changes are logged', async () => {
  const first = { default_home_tab: null, default_ledger_id: '3' }
  // Four requests, two log entries: `{}` names no key, the first `first` sets two, its repeat
  // changes nothing, and the last changes the ledger from '3' to '4'.
  for (const preferences of [{}, first, first, { default_ledger_id: '4' }])
    expect(await ask('setPreferences', preferences)).toEqual({ success: true })
  // A preference set to null is read back as an empty string.
  expect(await ask('preferences')).toEqual({ default_home_tab: '', default_ledger_id: '4' })

  // A second user in the same database sees none of the clerk's preferences.
  const colleague = ipc.openWindow(createTestContext({ db: ipc.getDatabase() }).actor)
  expect(await ipc.messages.call(colleague, 'settings:preferences')).toEqual({})
  const logs = ipc.getDatabase().prepare('SELECT action, details_json AS details FROM operation_logs').all()
  expect(logs.map(({ details }) => JSON.parse(String(details)).updatedKeys)).toEqual([
    ['default_home_tab', 'default_ledger_id'],
    ['default_ledger_id'],
  ])
})

// The first row has a key that is reserved for the wallpaper requests, the second a number as a
// value, the third isn't an object. The pattern accepts the message of either kind of refusal.
test.each([
  [{ default_home_tab: 'home', custom_wallpaper_relative_path: '../data/zelk-accounting.db' }],
  [{ default_home_tab: 'home', default_ledger_id: 3 }],
  ['default_home_tab'],
])('refuses %j whole', async (preferences) => {
  await expect(ask('setPreferences', preferences)).rejects.toThrow(/必须为|只能通过壁纸功能修改/)
  // `default_home_tab` was valid in two of the rows and still isn't stored: one bad entry stops
  // the whole request.
  expect(await ask('preferences')).toEqual({})
})

test('the sign-in screen has its picture before anybody has signed in', async () => {
  // A window opened without an actor has no session.
  const stranger = ipc.openWindow()
  const picture = await ipc.messages.call(stranger, 'settings:loginWallpaper')
  expect(picture).toMatchObject({ mode: 'default', wallpaperUrl: null, maxFileSizeMb: 50 })
  // The request for signed-in users is refused here, though it gives the clerk the very same
  // picture.
  await expect(ipc.messages.call(stranger, 'settings:wallpaper')).rejects.toThrow('登录态已失效')
  expect(await ask('wallpaper')).toEqual(picture)
})

/**
 * The manager isn't an admin: the one permission `system_settings` is enough for the requests made
 * through this function.
 */
function signInManager() {
  const { actor } = createTestContext({ db: ipc.getDatabase(), permissions: { system_settings: true } })
  const window = ipc.openWindow(actor)
  return (request: string, ...args: unknown[]) => ipc.messages.call(window, `settings:${request}`, ...args)
}

test('a clerk is refused in the form of each request, before any dialog', async () => {
  const error = '无权限执行该操作'
  // These three reject the call, while the folder requests after them resolve to a reply with the
  // error in it. The export adds a code and details to that reply.
  for (const request of ['systemParams', 'errorLogStatus', 'setSystemParam'])
    await expect(ask(request)).rejects.toThrow(error)
  for (const request of [
    'chooseDiagnosticsLogDirectory',
    'restoreDiagnosticsLogDirectory',
    'openErrorLogDirectory',
  ])
    expect(await ask(request)).toEqual({ success: false, error })
  expect(await ask('exportDiagnosticsLogs')).toEqual({
    success: false,
    error,
    errorCode: 'INTERNAL_ERROR',
    errorDetails: null,
  })
  // Choosing a wallpaper asks for a session and no permission, so it takes a stranger to be
  // refused.
  expect(await ipc.messages.call(ipc.openWindow(), 'settings:chooseWallpaper')).toMatchObject({
    success: false,
  })
  expect(ipc.dialogs.asked).toEqual([])
})

test('a key that is no parameter is named', async () => {
  // The handler rewords the command's message, which has a colon before the key.
  expect(await signInManager()('setSystemParam', 'wallpaper_path', '')).toEqual({
    success: false,
    error: '不支持修改系统参数 wallpaper_path',
  })
})

test('an export asks for its folder only when there are logs, and starts where the last one went', async () => {
  const manage = signInManager()
  // With no logs the request ends at the check, and the code and details of the check reach the
  // window unchanged.
  expect(await manage('exportDiagnosticsLogs')).toEqual({
    success: false,
    error: '暂无可导出的日志文件',
    errorCode: 'VALIDATION_ERROR',
    errorDetails: { reason: 'NO_DIAGNOSTIC_LOGS' },
  })
  // One entry is enough to give the export something to copy.
  writeErrorLog(ipc.runtime.userDataPath, { source: 'process', event: 'test' })
  const directoryPath = join(ipc.runtime.documentsPath, '给技术支持')
  // The null closes the first dialog; the folder answers that of the last request. The export
  // between them names its folder and opens none.
  ipc.dialogs.answers.chooseFolder.push(null, directoryPath)
  // A path of blanks counts as no path, so the dialog opens.
  expect(await manage('exportDiagnosticsLogs', { directoryPath: ' ' })).toEqual({
    success: false,
    cancelled: true,
  })
  const exported = { success: true, exportDirectory: expect.stringContaining(directoryPath) }
  expect(await manage('exportDiagnosticsLogs', { directoryPath })).toMatchObject(exported)
  // Names no folder, so its dialog starts in the one the previous request was given: a folder
  // counts as the last one even if no dialog chose it.
  expect(await manage('exportDiagnosticsLogs')).toMatchObject(exported)
  expect(ipc.dialogs.asked.map(({ args }) => args[1])).toMatchObject([
    { defaultPath: join(ipc.runtime.documentsPath, 'Zelk Accounting', '日志导出') },
    { defaultPath: directoryPath },
  ])
})
