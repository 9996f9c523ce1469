/*
 * Runs startUp without a command line on fake platform parts and a real database file in a
 * temporary folder. Each start gets new fakes but shares the folder and the database module's
 * connection, so a later start in the same test finds the books of an earlier one. The tests
 * compare what the application was told to do, which windows were made and which questions were
 * asked.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createFakeApplication } from '../../platform/application.fake.ts'
import { createFakeDialogs } from '../../platform/dialogs.fake.ts'
import { createFakeMessages } from '../../platform/messages.fake.ts'
import { createFakeWindows } from '../../platform/windows.fake.ts'
import { createTemporaryFolder } from '../../test/support/temporaryFolder.ts'
import { closeDatabase, isDatabaseOpen } from '../database/connection.ts'
import { clearRuntimeContext } from '../runtime/runtimeContext.ts'
import { startUp } from './startUp.ts'

let folder: string
beforeEach(() => {
  folder = createTemporaryFolder()
  vi.stubEnv('ZELKACC_E2E_APPDATA_PATH', folder)
  vi.stubEnv('ZELKACC_INITIAL_ADMIN_PASSWORD', '')
})
afterEach(() => {
  vi.unstubAllEnvs()
  closeDatabase()
  clearRuntimeContext()
})

/** Starts the application; `password` answers the question of a first start. */
async function start(password?: string | null | Promise<string>) {
  const application = createFakeApplication({ root: folder })
  const windows = createFakeWindows()
  windows.onAllClosed(application.closeAllWindows)
  // Undefined prepares no answers at all, while null is itself an answer: the user leaves the
  // question open.
  const dialogs = createFakeDialogs(
    password === undefined ? {} : { askNewPassword: [password], showMessage: [0] },
  )
  const messages = createFakeMessages()
  // Must come before startUp, which waits for whenReady and would otherwise never go on.
  application.becomeReady()
  await startUp({ application, windows, messages, dialogs })
  const { ends } = application
  return { ends, windows, messages, questions: dialogs.asked.map(({ kind, args }) => [kind, ...args]) }
}

test('new books wait for a password, which the next start asks for again', async () => {
  // The missing password ends in quit alone: startDesktop returns before it would show an error or
  // call exit.
  const abandoned = await start(null)
  expect([abandoned.ends, abandoned.windows.created, isDatabaseOpen()]).toEqual([[{ quit: true }], [], false])

  const { ends, windows, messages } = await start('geheim')
  const window = windows.created[0]!
  window.becomeReadyToShow()
  expect([window.loaded, window.isVisible(), ends]).toEqual([[{ ui: 'main' }], true, []])
  const login = await messages.call(window, 'auth:login', 'admin', 'geheim')
  expect(login).toMatchObject({ success: true, user: { isAdmin: true } })
  // An ordinary close is refused by the main window, so the test goes on with destroy, which sets
  // off the closing of the database and the quit.
  expect(window.attemptClose()).toBe(false)
  window.destroy()
  expect([ends, isDatabaseOpen()]).toEqual([[{ quit: true }], false])

  expect((await start()).questions).toEqual([])
})

test('whoever types a first password after another window is told that it does not count', async () => {
  const password = Promise.withResolvers<string>()
  // Not awaited: this start stays at its open question while the next one sets the password
  // 'first' in the same folder. Only then does 'second' arrive.
  const late = start(password.promise)
  await start('first')
  closeDatabase()
  password.resolve('second')
  const { questions, windows } = await late
  // Index 0 is the password question itself, so the notice is the second entry.
  expect(questions[1]).toEqual([
    'showMessage',
    null,
    expect.objectContaining({ message: expect.stringContaining('请用先设置的密码登录') }),
  ])
  // The late start still goes on to its main window.
  expect(windows.created).toHaveLength(1)
})

test('damaged books open no window', async () => {
  mkdirSync(join(folder, 'zelk-app', 'data'), { recursive: true })
  writeFileSync(join(folder, 'zelk-app', 'data', 'zelk-accounting.db'), 'no books'.repeat(1000))
  const { ends, windows, questions } = await start()
  expect(questions).toEqual([['showError', '启动失败', '数据库文件已损坏，无法读取，请使用完好的备份']])
  // The catch branch of startDesktop closes the database, shows the error and then exits with
  // FAILURE; no quit is recorded.
  expect([ends, windows.created, isDatabaseOpen()]).toEqual([[{ exitCode: 10 }], [], false])
})
