/*
 * Runs the settings commands as a signed-in user and compares three things: the command's answer
 * or exit code, the operation log kept for that user, and the folders on disk. The tests share one
 * command line set-up, whose signIn gives the rights that a later run is judged by. Refused input
 * shows exit code 10 and a missing right shows 4, and the tests that read the log expect a refusal
 * to leave no entry there. The log folder is followed through being moved, lost, refused and
 * opened.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { providePlatform } from '../../main/runtime/platformAccess.ts'
import { writeErrorLog } from '../../main/services/logs/errorLog.ts'
import { createFakeApplication } from '../../platform/application.fake.ts'
import type { Platform } from '../../platform/platform.ts'
import { setUpCommandLine } from '../support/commandLine.ts'

const { folder, runtime, signIn, run, listLogged } = setUpCommandLine()

// The folder-opening test swaps the environment and the platform for the whole process, so both
// are put back here even when a check in it failed.
afterEach(() => {
  vi.unstubAllEnvs()
  providePlatform(undefined)
})

test('parameters take allowed values only, and each change is logged once', async () => {
  const userId = signIn({ system_settings: true })
  // Takes the value as unknown and passes it in an object, so that a number such as 0 reaches the
  // command as a number and can be refused for its type.
  const set = (key: string, value: unknown) => run('settings system-set', { key, value })
  const key = 'default_voucher_word'
  // The spaces are cut off before the value is compared and stored. That is why the next call,
  // with the bare word, counts as no change.
  expect((await set(key, ' 收 ')).data).toEqual({ key, value: '收', changed: true })
  expect((await set(key, '收')).data.changed).toBe(false)
  expect((await run('settings system-set --key allow_same_maker_auditor --value 1')).data.changed).toBe(true)

  // Four ways to be refused: a word outside the allowed ones, a number instead of text, a key that
  // may not be changed here, and "constructor". Plain objects inherit that last name, so a lookup
  // that did not stop at its own keys would take it for a known parameter.
  for (const [refusedKey, value, message] of [
    [key, '结', '系统参数 default_voucher_word 的值无效'],
    ['allow_same_maker_auditor', 0, '系统参数 allow_same_maker_auditor 的值必须为文本'],
    ['wallpaper_path', '', '不支持修改系统参数：wallpaper_path'],
    ['constructor', '1', '不支持修改系统参数：constructor'],
  ] as const) {
    expect(await set(refusedKey, value)).toMatchObject({ exitCode: 10, error: { message } })
  }
  expect((await run('settings system-get')).data).toEqual({
    allow_same_maker_auditor: '1',
    default_voucher_word: '收',
    new_voucher_date_strategy: 'last_voucher_date',
    voucher_list_default_status: 'all',
  })
  // Seven calls leave two entries: the repeated word changed nothing and the four refused ones
  // never got that far.
  expect(listLogged(userId)).toEqual([
    { action: 'set_system_param', key, previousValue: null, nextValue: '收' },
    { action: 'set_system_param', key: 'allow_same_maker_auditor', previousValue: '0', nextValue: '1' },
  ])
})

test('logs move to a stick, are exported from there, and come back when it is gone', async () => {
  const userId = signIn({ system_settings: true })
  const record = (event: string) => writeErrorLog(runtime.userDataPath, { source: 'process', event })
  const stick = join(folder, 'stick')
  const logDirectory = join(stick, '日志')
  const target = { directoryPath: join(folder, 'export') }
  const stayedBehind = record('before')

  // Neither the stick nor the folder on it exists yet, so the command has to make both, from a
  // path whose outer spaces are dropped.
  const moved = await run('settings diagnostics-set-dir', { directoryPath: ` ${logDirectory} ` })
  expect(moved.data.status).toMatchObject({ mode: 'custom', logDirectory, errorLogExists: false })
  // An empty folder shows that the earlier log was not carried over and that no trial file was
  // left behind.
  expect(readdirSync(logDirectory)).toEqual([])
  // The log written before the move still lies in the old folder, but the export looks in the
  // current one and finds nothing.
  expect(await run('settings diagnostics-export', target)).toMatchObject({
    exitCode: 2,
    error: { message: '暂无可导出的日志文件', details: { reason: 'NO_DIAGNOSTIC_LOGS' } },
  })
  const written = record('after')
  expect(await run('settings diagnostics-export', { directoryPath: ' ' })).toMatchObject({ exitCode: 10 })
  const { filePaths } = (await run('settings diagnostics-export', target)).data
  expect(filePaths.map((path: string) => readFileSync(path))).toEqual([readFileSync(written)])

  // A plain file now stands where the stick was, so the custom folder can be neither read nor made
  // again. The reset has to work without touching it.
  rmSync(stick, { recursive: true })
  writeFileSync(stick, '')
  const { status } = (await run('settings diagnostics-reset-dir')).data
  expect(status).toMatchObject({ mode: 'default', customLogDirectory: null, errorLogPath: stayedBehind })
  expect(listLogged(userId)).toMatchObject([
    { action: 'set_diagnostics_log_directory', customLogDirectory: logDirectory },
    { action: 'restore_default_diagnostics_log_directory', mode: 'default' },
  ])
})

test('a log folder that takes no file is refused, and the old one stays', async () => {
  const userId = signIn({ system_settings: true })
  // No rights keep an administrator out, but a path that leaves no room for a file's name does.
  const longestPath = { linux: 4095, darwin: 1023 }[process.platform as string]
  // Platforms without an entry above get a device name instead, which is no folder that could hold
  // a log.
  let directoryPath = longestPath ? folder : '\\\\.\\NUL'
  // A round adds a separator and six letters, so the length ends 14 to 20 characters short of the
  // limit, on Linux between 4075 and 4081. The folder itself can still be made, but a longer file
  // name no longer fits. Without a limit the bound is -20 and the loop does not run.
  while (directoryPath.length < (longestPath ?? 0) - 20) directoryPath = join(directoryPath, 'folder')
  if (longestPath) mkdirSync(directoryPath, { recursive: true })
  for (const payload of [{ directoryPath }, { directoryPath: '  ' }, {}]) {
    expect(await run('settings diagnostics-set-dir', payload)).toMatchObject({ exitCode: 10 })
  }
  expect((await run('settings diagnostics-status')).data.mode).toBe('default')
  expect(listLogged(userId)).toEqual([])
})

test('the log folder is made and opened, unless that is only to be recorded', async () => {
  signIn({ system_settings: true })
  const logDirectory = join(runtime.userDataPath, 'logs')
  rmSync(logDirectory, { recursive: true, force: true })
  // Gives back the answer or the error text, the folders the fake was asked to open, and whether
  // the log folder exists afterwards. A new fake for each call keeps the opened folders of one
  // call out of the next.
  const openWith = async (openFolderError?: string) => {
    const application = createFakeApplication({ root: folder, openFolderError })
    providePlatform(() => ({ application }) as unknown as Platform)
    const { data, error } = await run('settings diagnostics-open-dir')
    return [data ?? error.message, application.openedFolders, existsSync(logDirectory)]
  }
  const answer = { logDirectory, desktopActionTriggered: true }
  vi.stubEnv('ZELKACC_E2E_DRY_RUN_DESKTOP_ACTIONS', '1')
  vi.stubEnv('ZELKACC_E2E_EVENTS_FILE', join(folder, 'events.jsonl'))
  // In the dry run the answer is the same as for a real opening, yet nothing is opened and the
  // folder is not even made. The request shows up in the events file instead.
  expect(await openWith()).toEqual([answer, [], false])
  expect(readFileSync(join(folder, 'events.jsonl'), 'utf8')).toContain(
    'settings.diagnostics-open-dir.requested',
  )
  vi.unstubAllEnvs()
  expect(await openWith()).toEqual([answer, [logDirectory], true])
  // The folder is made and handed to the opener before the failure is known, so both still show
  // beside the error.
  expect(await openWith('没有文件管理器')).toEqual(['没有文件管理器', [logDirectory], true])
})

test.each([
  'system-get',
  'system-set',
  'diagnostics-status',
  'diagnostics-set-dir',
  'diagnostics-reset-dir',
  'diagnostics-export',
  'diagnostics-open-dir',
])('%s is refused without the right', async (action) => {
  signIn({ voucher_entry: true, ledger_settings: true })
  const directoryPath = join(folder, 'forbidden')
  // The key would be refused with exit code 10 by a user who has the right. Getting 4 here shows
  // that the right is checked before the values are.
  expect(await run(`settings ${action}`, { key: 'wallpaper_path', directoryPath })).toMatchObject({
    exitCode: 4,
    error: { details: { permission: 'system_settings' } },
  })
  expect(existsSync(directoryPath)).toBe(false)
})
