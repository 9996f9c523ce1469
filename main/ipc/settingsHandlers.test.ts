import { beforeEach, expect, test } from 'vitest'
import type { FakeWindow } from '../../platform/windows.fake.ts'
import { createTestContext } from '../../test/support/commandContext.ts'
import { createTestIpc, type TestIpc } from '../../test/support/ipc.ts'
import { openTestDatabase } from '../../test/support/testDatabase.ts'
import { writeSystemSetting } from '../services/settings/systemSettings.ts'
import { registerSettingsHandlers } from './settingsHandlers.ts'

let ipc: TestIpc
let clerk: FakeWindow

beforeEach(() => {
  const db = openTestDatabase()
  ipc = createTestIpc(db)
  registerSettingsHandlers(ipc)
  clerk = ipc.openWindow(createTestContext({ db }).actor)
})

const ask = (request: string, ...args: unknown[]) => ipc.messages.call(clerk, `settings:${request}`, ...args)

test.each([
  [null, '记'],
  [' 转 ', '转'],
  ['结', '记'],
  ['', '记'],
])('a stored voucher word of %j starts vouchers with %s', async (stored, default_voucher_word) => {
  if (stored !== null) writeSystemSetting(ipc.getDatabase(), 'default_voucher_word', stored)
  expect(await ask('runtimeDefaults')).toEqual({
    default_voucher_word,
    new_voucher_date_strategy: 'last_voucher_date',
    voucher_list_default_status: 'all',
  })
})

test('each user keeps preferences of their own, and only real changes are logged', async () => {
  const first = { default_home_tab: null, default_ledger_id: '3' }
  for (const preferences of [{}, first, first, { default_ledger_id: '4' }])
    expect(await ask('setPreferences', preferences)).toEqual({ success: true })
  expect(await ask('preferences')).toEqual({ default_home_tab: '', default_ledger_id: '4' })

  const colleague = ipc.openWindow(createTestContext({ db: ipc.getDatabase() }).actor)
  expect(await ipc.messages.call(colleague, 'settings:preferences')).toEqual({})
  const logs = ipc.getDatabase().prepare('SELECT action, details_json AS details FROM operation_logs').all()
  expect(logs.map(({ details }) => JSON.parse(String(details)).updatedKeys)).toEqual([
    ['default_home_tab', 'default_ledger_id'],
    ['default_ledger_id'],
  ])
})

test.each([
  [{ default_home_tab: 'home', custom_wallpaper_relative_path: '../data/zelk-accounting.db' }],
  [{ default_home_tab: 'home', default_ledger_id: 3 }],
  ['default_home_tab'],
])('refuses %j whole', async (preferences) => {
  await expect(ask('setPreferences', preferences)).rejects.toThrow(/必须为|只能通过壁纸功能修改/)
  expect(await ask('preferences')).toEqual({})
})

test('the sign-in screen has its picture before anybody has signed in', async () => {
  const stranger = ipc.openWindow()
  const picture = await ipc.messages.call(stranger, 'settings:loginWallpaper')
  expect(picture).toMatchObject({ mode: 'default', wallpaperUrl: null, maxFileSizeMb: 50 })
  await expect(ipc.messages.call(stranger, 'settings:wallpaper')).rejects.toThrow('登录态已失效')
  expect(await ask('wallpaper')).toEqual(picture)
})
