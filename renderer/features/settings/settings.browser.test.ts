/*
 * Drives the settings screens in a real page against a test database, and checks both what the
 * user is told and which rows are stored. Each test opens its own application, changes the
 * database behind the page where it needs a refusal or a rival edit, and then acts through the
 * page user. The waits for visible text are part of the order: a database change made before the
 * first read has arrived would test something else.
 */
import { expect, onTestFinished, test } from 'vitest'
import { openApplicationPage } from '../../../test/support/applicationPage.ts'
import { createTestContext } from '../../../test/support/commandContext.ts'
import { createPageUser } from '../../../test/support/pageUser.ts'
import { openTestDatabase } from '../../../test/support/testDatabase.ts'

/**
 * Signs in an administrator and returns the handles that the tests share. The browser is closed by
 * a finish hook, so it goes also when a test fails halfway.
 */
async function openApplication() {
  const db = openTestDatabase()
  const { actor } = createTestContext({ db, isAdmin: true })
  const { page } = await openApplicationPage(db, actor!)
  onTestFinished(() => page.browser().close())
  // Turns the key and value rows into one object. The table name is put into the SQL as it stands,
  // so pass only a literal.
  const readTable = (table: string) =>
    Object.fromEntries(
      db
        .prepare(`SELECT key, value FROM ${table}`)
        .all()
        .map(({ key, value }) => [key, value]),
    )
  return { db, page, userId: actor!.id, user: createPageUser(page), readTable }
}

test('a parameter that fails is told and stays unsaved, and the others are saved', async () => {
  const { db, page, user, readTable } = await openApplication()
  // Refuses a single key, so the other two changes of the same save can show that they do not
  // depend on it.
  db.exec(`CREATE TRIGGER refuse BEFORE INSERT ON system_settings WHEN new.key = 'default_voucher_word'
    BEGIN SELECT RAISE(ABORT, '凭证字写不进去'); END`)
  await user.openFeature('系统设置', '系统参数设置')
  await user.see('当前使用默认日志目录')
  await user.press('checkbox', '允许制单人与审核人为同一人')
  await user.see('已开启')
  await user.press('combobox', '默认凭证字')
  await user.press('option', '收')
  await user.press('combobox', '凭证管理默认状态页')
  await user.press('option', '已记账')
  await user.press('button', '保存')
  await user.see('凭证字写不进去')
  expect(readTable('system_settings')).toMatchObject({
    allow_same_maker_auditor: '1',
    voucher_list_default_status: 'posted',
  })
  // The refused key still differs from its saved value, so signing out has to ask first. Escape
  // keeps the page open for a second save, which then succeeds without the trigger.
  await page.locator('::-p-text(退出登录)').click()
  await user.see('还有 1 项内容未保存')
  await user.pressKeys('Escape')
  db.exec('DROP TRIGGER refuse')
  await user.press('button', '保存')
  await user.see('系统参数已更新')
})

test('a save stores what was changed here, and leaves the parameters that others have set since', async () => {
  const { db, page, user, readTable } = await openApplication()
  // Skips hidden tab panels, whose lists would otherwise be counted too.
  const readChoices = () =>
    page.$$eval('[role="tabpanel"]:not([hidden]) [role="combobox"]', (lists) =>
      lists.map((list) => list.textContent),
    )
  await user.openFeature('系统设置', '系统参数设置')
  await user.see('当前使用默认日志目录')
  // Written after the page has read its values, so the page still holds the older word when it
  // saves.
  db.exec(`INSERT INTO system_settings (key, value) VALUES ('default_voucher_word', '转')`)
  await user.press('combobox', '凭证管理默认状态页')
  await user.press('option', '已记账')
  await user.press('button', '保存')
  await user.see('系统参数已更新')
  // An exact match: an untouched parameter must not get a row.
  expect(readTable('system_settings')).toEqual({
    default_voucher_word: '转',
    voucher_list_default_status: 'posted',
  })
  expect(await readChoices()).toEqual(['转', '继承当前期间上一张凭证日期', '已记账'])

  await user.press('combobox', '凭证管理默认状态页')
  await user.press('option', '未审核')
  await user.press('button', '首页')
  db.exec(`UPDATE system_settings SET value = '收' WHERE key = 'default_voucher_word'`)
  await user.openFeature('系统设置', '系统参数设置')
  // Coming back reads again: the word set by others arrives, while the unsaved status stays. The
  // read is asynchronous, hence the poll.
  await expect.poll(readChoices).toEqual(['收', '继承当前期间上一张凭证日期', '未审核'])
})

test('a save without a session says so, also when nothing was changed', async () => {
  const { db, user } = await openApplication()
  await user.openFeature('系统设置', '系统参数设置')
  await user.see('当前使用默认日志目录')
  // With nothing changed no parameter is sent, so it is the read after saving that meets the
  // missing session.
  db.exec('DELETE FROM auth_sessions')
  await user.press('button', '保存')
  await user.see('登录态已失效')
})

test('a ledger that is out of sight stays the default, and an unknown start page gives way', async () => {
  const { db, userId, user, readTable } = await openApplication()
  // No ledger 77 is offered to this user, so the list shows its placeholder, yet saving keeps
  // '77'. The unknown start page is replaced by 'home'.
  db.prepare(
    `INSERT INTO user_preferences (user_id, key, value)
     VALUES (:userId, 'default_ledger_id', '77'), (:userId, 'default_home_tab', 'ledger-settings')`,
  ).run({ userId })
  await user.press('button', '我的偏好')
  await user.see('请选择')
  await user.press('button', '保存')
  await user.see('个人偏好已更新')
  expect(readTable('user_preferences')).toEqual({ default_ledger_id: '77', default_home_tab: 'home' })
})
