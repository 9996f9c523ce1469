/*
 * Checks the menus as different users get them: what remains without permissions, what an
 * administrator gains, how the standard picks the reports, and where an unknown start page leads.
 * Several checks compare order or position, so moving a menu entry can break them.
 */
import { expect, test } from 'vitest'
import {
  getVisibleMainModules,
  getVisibleModuleSubMenus,
  HOME_TAB_PRESETS,
  resolveStartupTabPreset,
} from './modules.ts'

const titles = (entries: { title: string }[]) => entries.map(({ title }) => title)

test('without permissions there are four modules and no electronic vouchers', () => {
  const user = { isAdmin: false, permissions: {} }
  expect(getVisibleMainModules(user).map(({ label }) => label)).toEqual([
    '首页',
    '账务处理',
    '账簿查询',
    '报表输出',
  ])
  expect(titles(getVisibleModuleSubMenus('accounting', 'enterprise', user))).toEqual([
    '凭证录入',
    '凭证管理',
    '凭证查询',
    '期末损益结转',
    '结账',
  ])
  // The module itself is withheld from this user, so the list is empty before its entries are
  // looked at.
  expect(getVisibleModuleSubMenus('ledger-settings', 'enterprise', user)).toEqual([])
})

test('only an administrator is offered the operation log', () => {
  const keeper = { isAdmin: false, permissions: { system_settings: true } }
  expect(titles(getVisibleModuleSubMenus('system-settings', undefined, keeper))).toEqual([
    '系统参数设置',
    '账号管理',
    '会计准则设置',
  ])
  // An empty permission record is enough, because isAdmin alone passes the permission check.
  const admin = { isAdmin: true, permissions: {} }
  expect(titles(getVisibleModuleSubMenus('system-settings', undefined, admin))[0]).toBe('操作日志')
})

test('the statements are those of the ledger’s standard', () => {
  const user = { isAdmin: false, permissions: {} }
  expect(titles(getVisibleModuleSubMenus('reports', 'npo', user))[1]).toBe('税务模板')
  expect(titles(getVisibleModuleSubMenus('reports', undefined, user))[2]).toBe('利润表')
})

test('an unknown start page is home', () => {
  expect(resolveStartupTabPreset('voucher-list').title).toBe('凭证管理')
  // `toBe` compares by identity: the fallback is the preset object itself.
  for (const key of [undefined, '', 'gone']) expect(resolveStartupTabPreset(key)).toBe(HOME_TAB_PRESETS[0])
})
