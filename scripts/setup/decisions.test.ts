import { expect, test } from 'vitest'
import { needsBuild, needsInstall, planBrowser } from './decisions.mjs'

test.each([
  ['a fresh clone', { lockHash: 'a', installedHash: null, hasRuntime: false }, true],
  ['a new lock file', { lockHash: 'b', installedHash: 'a', hasRuntime: true }, true],
  ['packages copied from another system', { lockHash: 'a', installedHash: 'a', hasRuntime: false }, true],
  ['nothing changed', { lockHash: 'a', installedHash: 'a', hasRuntime: true }, false],
])('packages are installed for %s: %j → %s', (_name, state, expected) => {
  expect(needsInstall(state)).toBe(expected)
})

test('a build is stale when no build or another one left its mark', () => {
  expect(needsBuild({ sourceMark: 'a', builtMark: null })).toBe(true)
  expect(needsBuild({ sourceMark: 'b', builtMark: 'a' })).toBe(true)
  expect(needsBuild({ sourceMark: 'a', builtMark: 'a' })).toBe(false)
})

const machine = { browser: null, platform: 'linux', isRoot: true, hasApt: true }
test.each([
  [{ ...machine, browser: '/usr/bin/chromium' }, 'none', ''],
  [machine, 'apt', ''],
  [{ ...machine, isRoot: false }, 'stop', 'sudo apt-get install chromium fonts-noto-cjk'],
  [{ ...machine, hasApt: false }, 'stop', '软件包管理器'],
  [{ ...machine, platform: 'win32', hasApt: false, isRoot: false }, 'stop', 'Microsoft Edge'],
  [{ ...machine, platform: 'darwin', hasApt: false, isRoot: false }, 'stop', 'Google Chrome'],
])('browser on %j → %s', (state, action, hint) => {
  const plan = planBrowser(state)
  expect(plan.action).toBe(action)
  expect('message' in plan ? plan.message : '').toContain(hint)
})
