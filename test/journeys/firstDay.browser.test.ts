/*
 * Starts the desktop application on new data folders and walks through an administrator's first
 * day. One test covers the password and signing in and out, the other setting up ledgers, a period
 * and a user. Both end by closing the window, where the questions asked depend on what is still
 * unsaved.
 */
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { ADMIN_PASSWORD, choosePassword, createAppData, signIn, startDesktop } from '../support/desktop.ts'

test('the first start asks for a password until it gets one', async () => {
  const appData = createAppData()
  const abandoned = await startDesktop(appData)
  // Cancelling ends the process normally and stores no password, so the second start on the same
  // folder has to ask again.
  await abandoned.press('取消')
  expect(await abandoned.ended).toBe(0)

  const desktop = await startDesktop(appData)
  await choosePassword(desktop)
  await desktop.type('账号', 'admin')
  await desktop.type('密码', 'falsch')
  await desktop.press('登录')
  await desktop.see('请重新登录')
  await desktop.type('密码', ADMIN_PASSWORD)
  await desktop.press('登录')

  await desktop.press('超级管理员 | 退出登录')
  await desktop.see('账号')
  await desktop.closeWindow()
  await desktop.press('取消')
  await desktop.closeWindow()
  await desktop.press('确认关闭')
  expect(await desktop.ended).toBe(0)
  // The whole listing must be one runtime log, so any further file would fail the test.
  expect(readdirSync(join(appData, 'zelk-app-dev', 'logs'))).toEqual([expect.stringMatching(/^runtime-/)])
})

test('an administrator sets the agency up', async () => {
  const desktop = await startDesktop()
  await choosePassword(desktop)
  await signIn(desktop)
  const page = await desktop.mainPage()

  for (const name of ['晨光幼儿园', '青禾餐饮']) {
    await desktop.press('新建账套')
    await desktop.type('账套名称', name)
    await desktop.press('确认创建')
    await desktop.see(`${name}（企业）`)
  }
  await desktop.press('选择账套')
  await desktop.press('晨光幼儿园（企业）')
  await desktop.type('选择会计期间', '202503')
  await page.keyboard.press('Enter')
  await desktop.press('提前启用期间')
  await desktop.see('2025 年')

  await desktop.press('系统设置')
  await desktop.press('账号管理')
  await desktop.type('登录名', 'lina')
  await desktop.type('真实姓名', '李娜')
  await desktop.press('权限：审核')
  await desktop.press('新增用户')
  await desktop.see('用户创建成功')
  // This name is typed but not saved. It survives the change to the log and becomes the first of
  // the two unsaved items, the dialog for a new ledger being the second.
  await desktop.type('登录名', 'zhangwei')

  await desktop.press('系统设置')
  await desktop.press('操作日志')
  await desktop.see('create_user')

  await desktop.press('新建账套')
  await desktop.type('账套名称', '蓝桥社区')
  await desktop.closeWindow()
  await desktop.see('还有 2 项内容未保存')
  await desktop.press('前往处理')
  // A dialog that is still fading could take the focus away again.
  await page.waitForFunction(() => !document.querySelector('[role="dialog"]'))
  const readFocused = () => page.$eval(':focus', (field) => (field as HTMLInputElement).value)
  await expect.poll(readFocused, { timeout: 15_000 }).toBe('zhangwei')
  // The dialog was set aside and not lost, so it can be resumed. Cancelling it leaves the user's
  // form as the one thing to discard.
  await desktop.press('继续新建账套')
  await desktop.press('取消')
  await desktop.closeWindow()
  await desktop.press('放弃修改并关闭')
  await desktop.press('确认放弃并关闭')
  expect(await desktop.ended).toBe(0)
})
