import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { createAppData, startDesktop } from '../support/desktop.ts'

test('a first day: password, signing in and out, closing', async () => {
  const appData = createAppData()
  const abandoned = await startDesktop(appData)
  await abandoned.press('取消')
  expect(await abandoned.ended).toBe(0)

  const desktop = await startDesktop(appData)
  await desktop.type('新密码', 'Geheim-123')
  await desktop.type('再次输入新密码', 'Geheim-123')
  await desktop.press('确定')

  await desktop.type('账号', 'admin')
  await desktop.type('密码', 'falsch')
  await desktop.press('登录')
  await desktop.see('请重新登录')
  await desktop.type('密码', 'Geheim-123')
  await desktop.press('登录')
  await desktop.see('超级管理员')
  await desktop.press('超级管理员 | 退出登录')
  await desktop.see('账号')

  await desktop.closeWindow()
  await desktop.press('取消')
  await desktop.closeWindow()
  await desktop.press('确认关闭')
  expect(await desktop.ended).toBe(0)
  expect(readdirSync(join(appData, 'zelk-app-dev', 'logs'))).toEqual([expect.stringMatching(/^runtime-/)])
})
