/*
 * Checks the decisions of a start as plain data, with no package manager, browser or file touched.
 * The tables give a machine's state, the expected action and a piece of the message, so wording
 * around that piece can change freely. Messages for a failed installation are compared whole.
 */
import { expect, test } from 'vitest'
import { explainInstallFailure, needsBuild, needsInstall, planBrowser, planRuntime } from './decisions.mjs'

// In the third row the hashes agree, since the mark travels along with copied packages; the absent
// runtime alone calls for an installation.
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

/**
 * Root on Linux with apt-get, the case that installs; the rows change what leads elsewhere.
 */
const machine = { browser: undefined, chosen: undefined, platform: 'linux', isRoot: true, hasApt: true }
// A chosen browser that wasn't found stops even here, where apt could install one: the user's
// choice is not replaced.
test.each([
  [{ ...machine, browser: '/usr/bin/chromium' }, 'none', ''],
  [machine, 'apt', ''],
  [{ ...machine, chosen: '/opt/none' }, 'stop', '/opt/none'],
  [{ ...machine, isRoot: false }, 'stop', 'sudo apt-get install chromium chromium-l10n fonts-noto-cjk'],
  [{ ...machine, hasApt: false }, 'stop', '软件包管理器'],
  [{ ...machine, platform: 'win32', hasApt: false, isRoot: false }, 'stop', 'Microsoft Edge'],
  [{ ...machine, platform: 'darwin', hasApt: false, isRoot: false }, 'stop', 'Google Chrome'],
])('browser on %j → %s', (state, action, hint) => {
  const plan = planBrowser(state)
  expect(plan.action).toBe(action)
  // Plans carry a message only when they stop.
  expect('message' in plan ? plan.message : '').toContain(hint)
})

const missingLibrary =
  'node: error while loading shared libraries: libatomic.so.1: cannot open shared object file'
// The last row has root and apt-get too, yet stops: installing helps only where the error names
// libatomic.
test.each([
  [{ startError: null, isRoot: false, hasApt: true }, 'none', ''],
  [{ startError: missingLibrary, isRoot: true, hasApt: true }, 'apt', ''],
  [{ startError: missingLibrary, isRoot: false, hasApt: true }, 'stop', 'sudo apt-get install libatomic1'],
  [{ startError: missingLibrary, isRoot: true, hasApt: false }, 'stop', '软件包管理器安装 libatomic'],
  [{ startError: 'spawn node ENOENT', isRoot: true, hasApt: true }, 'stop', 'spawn node ENOENT'],
])('the shipped Node.js on %j → %s', (state, action, hint) => {
  const plan = planRuntime(state)
  expect(plan.action).toBe(action)
  expect('message' in plan ? plan.message : '').toContain(hint)
})

// The code stands twice in npm's output, but the first match is enough for the sentence.
test('a failed installation is one sentence without a network, and else what npm says', () => {
  expect(explainInstallFailure('npm ERR! code EAI_AGAIN\nnpm ERR! errno EAI_AGAIN')).toBe(
    '依赖安装失败：无法连接 npm 软件源（EAI_AGAIN）。请检查网络后重试。',
  )
  // ENOSPC is no network error, so npm's text stays, trimmed of its line end.
  expect(explainInstallFailure('npm ERR! code ENOSPC\n')).toBe(
    'npm ERR! code ENOSPC\n依赖安装失败，原因见上文。',
  )
})
