/*
 * Runs the runtime and error logs against real files: the form of a record, the outcome of logged
 * requests, expiry, the choice of folder, export, page reports and the handlers for a whole
 * process. Each test gets a fresh base folder, and most pass a fixed time so that file names and
 * timestamps can be compared literally. Only the last test needs a second process, because it ends
 * in an uncaught exception.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { startSecondProcess } from '../../../test/support/secondProcess.ts'
import { createTemporaryFolder } from '../../../test/support/temporaryFolder.ts'
import { exportDiagnosticLogs, getErrorLogStatus, listDiagnosticLogFiles } from './diagnosticsLogFiles.ts'
import { resetDiagnosticsLogDirectory, setDiagnosticsLogDirectory } from './diagnosticsLogPath.ts'
import { writeRendererErrorLog } from './errorLog.ts'
import { pruneExpiredDiagnosticsLogs } from './logFiles.ts'
import { withIpcTelemetry, writeRuntimeLog } from './runtimeLogger.ts'

/**
 * Months count from zero, so this is 7 March 2025, 09:05:02 in local time. The single digits show
 * that dates and times are padded.
 */
const NOW = new Date(2025, 2, 7, 9, 5, 2)
let baseDir: string

beforeEach(() => {
  baseDir = createTemporaryFolder()
})

const readLog = (path: string) => readFileSync(path, 'utf8')
/**
 * The final line break is trimmed first, or the split would leave an empty string that JSON.parse
 * rejects.
 */
const readRecords = (path: string) =>
  readLog(path)
    .trimEnd()
    .split('\n')
    .map((line) => JSON.parse(line))
/**
 * A function rather than a constant, because baseDir changes before each test.
 */
const runtimeLog = () => join(baseDir, 'logs', 'runtime-2025-03-07.jsonl')

test('a record is one line, without what is absent', () => {
  // The entry puts event before level, yet the expected line has level first: the writer sets the
  // order of the keys. The undefined file disappears, while the null db stays.
  const entry = {
    event: 'ledger.created',
    level: 'info',
    context: { ledgerId: 3, file: undefined, db: null },
  }
  const path = writeRuntimeLog(baseDir, entry as never, NOW)
  writeRuntimeLog(baseDir, entry as never, NOW)
  const line =
    '{"timestamp":"2025-03-07 09:05:02","level":"info","event":"ledger.created","context":{"ledgerId":3,"db":null}}\n'
  expect([path, readLog(path)]).toEqual([runtimeLog(), line + line])
})

// A warning needs an answer that reports failure; null, which is no record at all, still counts as
// success. Only a throw is logged as an error.
test.each<[string, () => unknown, Record<string, unknown>]>([
  ['succeeds', () => ({ success: true }), { level: 'info', status: 'success' }],
  ['answers no record', () => null, { level: 'info', status: 'success' }],
  [
    'is refused',
    () => ({ success: false, error: '账套不存在' }),
    { level: 'warn', status: 'failed', errorMessage: '账套不存在' },
  ],
  [
    'throws a text',
    () => {
      // A thrown value that is no Error has no stack, so the record carries null for it.
      throw 'broken'
    },
    { level: 'error', status: 'thrown', errorMessage: 'broken', errorStack: null },
  ],
])('a request that %s keeps its outcome and leaves a record', async (_case, answer, expected) => {
  const outcome = withIpcTelemetry({ channel: 'ledger:list', baseDir, now: NOW }, async () => answer())
  // Turns a rejection into a value, so that one comparison covers both outcomes and shows that
  // logging passes the result or the error through.
  const settled = await outcome.then(
    (result) => ({ result }),
    (error) => ({ error }),
  )
  expect(settled).toEqual(expected.status === 'thrown' ? { error: 'broken' } : { result: answer() })
  // The duration differs from run to run, so it is taken out of the exact comparison and only
  // checked for its lower bound.
  const { timestamp: _time, durationMs, ...record } = readRecords(runtimeLog())[0]
  expect(record).toEqual({ event: 'ipc.invoke', channel: 'ledger:list', ...expected })
  expect(durationMs).toBeGreaterThanOrEqual(0)
})

test('a log that cannot be written fails no request', async () => {
  // A plain file under this name makes it impossible to create the log folder, so the attempt to
  // write a record fails.
  writeFileSync(join(baseDir, 'logs'), 'a file in the place of the folder')
  const options = { channel: 'voucher:save', baseDir }
  await expect(withIpcTelemetry(options, async () => 'saved')).resolves.toBe('saved')
})

// Files dated before the same day of the previous month go. February lacks a 31st, so its last day
// is the limit: 29 February in 2024, 28 February in 2025. In January the limit falls into December
// of the year before. Upper case names count as logs, but a date without leading zeros does not.
test.each([
  ['2024-03-31', ['runtime-2024-02-28.jsonl'], ['runtime-2024-02-29.jsonl', 'error-2024-03-31.jsonl']],
  ['2025-03-31', ['ERROR-2025-02-27.JSONL'], ['error-2025-02-28.jsonl']],
  ['2025-01-15', ['error-2024-12-14.jsonl'], ['error-2024-12-15.jsonl']],
  ['2025-01-15', [], ['notes.txt', 'runtime-2024-1-1.jsonl']],
])('on %s %j are thrown out and %j stay', (day, expired, kept) => {
  for (const name of [...expired, ...kept]) writeFileSync(join(baseDir, name), '')
  const paths = expired.map((name) => join(baseDir, name))
  // A time without a zone is read as local, and noon keeps the calendar day as written in the
  // table.
  expect(pruneExpiredDiagnosticsLogs(baseDir, new Date(`${day}T12:00`))).toEqual(paths)
  expect(readdirSync(baseDir).sort()).toEqual(kept.sort())
})

test('expired logs are looked for once a day', () => {
  const expired = join(baseDir, 'logs', 'runtime-2025-01-01.jsonl')
  mkdirSync(join(baseDir, 'logs'))
  // Puts the expired file back each time. The first record creates the file of the day and prunes;
  // the second finds that file there and leaves the expired one alone.
  const isLeftAfterRecord = () => {
    writeFileSync(expired, '')
    writeRuntimeLog(baseDir, { level: 'info', event: 'x' }, NOW)
    return existsSync(expired)
  }
  expect([isLeftAfterRecord(), isLeftAfterRecord()]).toEqual([false, true])
})

test('records go to the chosen folder until it is reset', () => {
  const chosen = join(baseDir, '日志')
  // A blank path is refused before any setting is saved, so the next call still starts from the
  // default.
  expect(() => setDiagnosticsLogDirectory(baseDir, '  ')).toThrow('日志保存路径不能为空')
  expect(setDiagnosticsLogDirectory(baseDir, ` ${chosen} `)).toMatchObject({
    mode: 'custom',
    activeDirectory: chosen,
  })
  writeRuntimeLog(baseDir, { level: 'info', event: 'x' }, NOW)
  // Only a runtime record was written, so the error path is reported although its file does not
  // exist.
  expect(getErrorLogStatus(baseDir, NOW)).toEqual({
    mode: 'custom',
    defaultLogDirectory: join(baseDir, 'logs'),
    customLogDirectory: chosen,
    logDirectory: chosen,
    runtimeLogPath: join(chosen, 'runtime-2025-03-07.jsonl'),
    errorLogPath: join(chosen, 'error-2025-03-07.jsonl'),
    runtimeLogExists: true,
    errorLogExists: false,
  })
  expect(resetDiagnosticsLogDirectory(baseDir)).toMatchObject({ mode: 'default', customDirectory: null })
})

// A blank path, a path of the wrong type, JSON without an object and broken JSON each fall back to
// the default folder instead of throwing.
test.each(['{"directoryPath":"  "}', '{"directoryPath":7}', 'null', '{'])(
  'the setting %s counts as none',
  (text) => {
    mkdirSync(join(baseDir, 'config'))
    writeFileSync(join(baseDir, 'config', 'diagnostics-log-path.json'), text)
    expect(getErrorLogStatus(baseDir).mode).toBe('default')
  },
)

test('log files are exported into a dated folder', async () => {
  // The target does not exist yet; the export has to create it along with the dated folder.
  const target = join(createTemporaryFolder(), 'out')
  await expect(exportDiagnosticLogs(baseDir, target, NOW)).rejects.toThrow('暂无可导出的日志文件')
  writeRuntimeLog(baseDir, { level: 'info', event: 'x' }, NOW)
  // Lies among the logs but does not match their names, so it must appear neither in the listing
  // nor in the copy.
  writeFileSync(join(baseDir, 'logs', 'notes.txt'), 'private')
  expect(listDiagnosticLogFiles(baseDir)).toEqual([runtimeLog()])
  const exportDirectory = join(target, 'ZelkAccounting-logs-20250307-090502')
  const copy = join(exportDirectory, 'runtime-2025-03-07.jsonl')
  expect(await exportDiagnosticLogs(baseDir, target, NOW)).toEqual({
    exportDirectory,
    filePaths: [copy],
  })
  expect([readLog(copy), readdirSync(exportDirectory).length]).toEqual([readLog(runtimeLog()), 1])
})

test('a link that waits under the name of the dated folder does not lead the export into the data folder', async () => {
  writeRuntimeLog(baseDir, { level: 'info', event: 'x' }, NOW)
  const target = createTemporaryFolder()
  // The link bears the exact name that the export derives from NOW, so the copies would land in
  // baseDir. The junction type matters on Windows only.
  symlinkSync(baseDir, join(target, 'ZelkAccounting-logs-20250307-090502'), 'junction')
  await expect(exportDiagnosticLogs(baseDir, target, NOW)).rejects.toMatchObject({ code: 'VALIDATION_ERROR' })
  // Shows that the refusal came before any file was written through the link.
  expect(readdirSync(baseDir)).toEqual(['logs'])
})

// Message and reason are trimmed, a blank message yields to the reason, and a fixed text stands in
// when both are absent.
test.each([
  [{ type: 'error', message: ' x ', stack: 's', lineno: 3 }, 'window.error', 'x', 's', 3],
  [
    { type: 'unhandledrejection', message: ' ', reason: ' why ' },
    'window.unhandledrejection',
    'why',
    null,
    null,
  ],
  [{ type: 'error' }, 'window.error', '未知渲染进程错误', null, null],
] as const)('the page reports %j', (report, event, errorMessage, errorStack, lineno) => {
  const path = writeRendererErrorLog(baseDir, report, NOW)
  expect(readRecords(path)).toEqual([
    {
      timestamp: '2025-03-07 09:05:02',
      source: 'renderer',
      event,
      context: { href: null, filename: null, lineno, colno: null },
      errorMessage,
      errorStack,
    },
  ])
})

test('a process records what nothing catches, once, and its lost browser processes', async () => {
  // Installing twice must not double the records. The rejection is left unhandled and the process
  // lives on to throw 50 ms later; the last timer would print only if that exception did not end
  // it.
  const { ended } = startSecondProcess(`
    import { installGlobalErrorLogging } from './main/services/logs/globalErrorLogging.ts'
    import { createFakeApplication } from './platform/application.fake.ts'
    import { createFakeWindows } from './platform/windows.fake.ts'
    const application = createFakeApplication({ root: ${JSON.stringify(baseDir)} })
    const windows = createFakeWindows()
    for (const _twice of [1, 2]) installGlobalErrorLogging({ application, windows }, () => ${JSON.stringify(baseDir)})
    windows.create({ width: 1, height: 1, show: false, bridge: 'none' }).crashPage()
    application.loseChildProcess({ type: 'GPU', reason: 'killed' })
    Promise.reject('a reason')
    setTimeout(() => { throw new Error('the end') }, 50)
    setTimeout(() => console.log('still alive'), 5000)`)
  expect(await ended).not.toContain('still alive')
  // Nothing writes a runtime log here, so the first listed file is the error log.
  const records = readRecords(listDiagnosticLogFiles(baseDir)[0]!)
  expect(records.map(({ event, errorMessage }) => [event, errorMessage])).toEqual([
    ['render-process-gone', '渲染进程异常退出：crashed'],
    ['child-process-gone', '子进程异常退出：GPU/killed'],
    ['unhandledRejection', 'a reason'],
    ['uncaughtException', 'the end'],
  ])
  // Looking up the log folder reads the setting without creating its folder.
  expect(existsSync(join(baseDir, 'config'))).toBe(false)
})
