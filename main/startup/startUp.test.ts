/*
 * Runs startUp with whole argument lists on fake platform parts, most of them command lines after
 * --cli, and compares how the process ends. The commands themselves are real and work on a
 * temporary folder, with their printed output captured. What a command would ask of the desktop,
 * to stay open or to start again, is set beforehand through the shared embedded CLI state, which
 * runCommandLine reads once the command is done.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createFakeApplication } from '../../platform/application.fake.ts'
import { createFakeDialogs } from '../../platform/dialogs.fake.ts'
import { createFakeMessages } from '../../platform/messages.fake.ts'
import { createFakeWindows, type FakeWindows } from '../../platform/windows.fake.ts'
import { capturePrinted } from '../../test/support/printedOutput.ts'
import { createTemporaryFolder } from '../../test/support/temporaryFolder.ts'
import { closeDatabase, isDatabaseOpen } from '../database/connection.ts'
import { requestEmbeddedCliKeepAlive, requestEmbeddedCliRelaunch } from '../runtime/embeddedCliState.ts'
import { clearRuntimeContext, getRuntimeContext } from '../runtime/runtimeContext.ts'
import { startUp } from './startUp.ts'

let folder: string
let windows: FakeWindows
beforeEach(() => {
  folder = createTemporaryFolder()
  windows = createFakeWindows()
  // The spaces around the path check that startUp trims it before use.
  vi.stubEnv('ZELKACC_E2E_APPDATA_PATH', ` ${join(folder, 'elsewhere')} `)
  vi.stubEnv('ZELKACC_INITIAL_ADMIN_PASSWORD', 'geheim')
})
afterEach(() => {
  vi.unstubAllEnvs()
  closeDatabase()
  clearRuntimeContext()
})

/** Starts the desktop executable with these words, as if a command had then asked for `requests`. */
async function run(words: string[], requests: (() => void)[] = []) {
  // The first two words stand for the runtime and its entry script; a new start leaves them out of
  // its arguments.
  const application = createFakeApplication({ root: folder, argv: ['node', 'start.js', ...words] })
  windows.onAllClosed(application.closeAllWindows)
  application.becomeReady()
  // These run before startUp, as the state is read only after the command. A window opened here
  // therefore already exists when runCommandLine counts the windows.
  for (const request of requests) request()
  const platform = { application, windows, messages: createFakeMessages(), dialogs: createFakeDialogs() }
  const { stdout } = await capturePrinted(() => startUp(platform))
  return { application, stdout }
}

const openWindow = () => windows.create({ width: 1, height: 1, show: true, bridge: 'printPreview' })
const LOGIN = ['--cli', 'auth', 'login', '--username', 'admin', '--password', 'geheim']

test('a command line runs on the chosen data, and the process ends with it', async () => {
  const { application, stdout } = await run(LOGIN)
  expect(JSON.parse(stdout)).toMatchObject({ status: 'success' })
  expect(application.ends).toEqual([{ exitCode: 0 }])
  expect(isDatabaseOpen()).toBe(false)
  const userDataPath = join(folder, 'elsewhere', 'zelk-app')
  expect(getRuntimeContext()).toMatchObject({
    userDataPath,
    executablePath: join(folder, 'bin', 'zelk-accounting'),
  })
  expect(existsSync(join(userDataPath, 'cli', 'session.json'))).toBe(true)
})

test('a preview that a command has opened keeps the process until it closes', async () => {
  const { application } = await run(LOGIN, [requestEmbeddedCliKeepAlive, openWindow])
  // runCommandLine has returned early: nothing has ended, and the database stays open for the
  // preview.
  expect([application.ends, isDatabaseOpen()]).toEqual([[], true])
  // Opened after startUp, this window shows that the refusals also reach windows created later.
  // They are sorted because their order does not matter.
  const window = openWindow()
  expect([...window.contents.refused].sort()).toEqual([
    'embeddedViews',
    'navigation',
    'newWindows',
    'permissions',
  ])
  // Both windows must go before the process ends. It then ends by quit from the listener in
  // startUp, not by an exit code from the command.
  for (const { destroy } of windows.list()) destroy()
  expect([application.ends, isDatabaseOpen()]).toEqual([[{ quit: true }], false])
})

// Each case breaks one condition for staying open: a window is left, the exit code is 0, no new
// start is wanted. In the last case the words are node, start.js, --lang, --cli and so on; the
// first --cli has index 3, so the slice from 2 to 3 keeps only --lang. The second --cli at the end
// changes nothing. The relaunch is recorded before the exit, since it has to be arranged while the
// process still lives.
test.each([
  ['no window is left', LOGIN, [requestEmbeddedCliKeepAlive], [{ exitCode: 0 }]],
  [
    'the command has failed',
    ['--cli', 'auth', 'whoami'],
    [requestEmbeddedCliKeepAlive, openWindow],
    [{ exitCode: 3 }],
  ],
  [
    'a new start was asked for, which does not repeat the command',
    ['--lang', ...LOGIN, '--cli'],
    [requestEmbeddedCliKeepAlive, requestEmbeddedCliRelaunch, openWindow],
    [{ relaunchArgs: ['--lang'] }, { exitCode: 0 }],
  ],
])('the process ends when %s', async (_, words, requests, ends) => {
  expect((await run(words, requests)).application.ends).toEqual(ends)
})

test('help touches no data', async () => {
  const { application } = await run(['--cli', '--help'])
  // Choosing the data folders only sets paths, so the folder named in the environment is never
  // created.
  expect([application.ends, existsSync(join(folder, 'elsewhere'))]).toEqual([[{ exitCode: 0 }], false])
})
