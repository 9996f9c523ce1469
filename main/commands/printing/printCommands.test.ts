import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join, relative } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { createTestLedger, runCommand, saveTestVoucher } from '../../../test/support/books.ts'
import { createTestContext } from '../../../test/support/commandContext.ts'
import { provideFakeWindows } from '../../../test/support/fakeWindows.ts'
import { buildJournalPayload } from '../../../test/support/features/journalPrint.ts'
import { openPrintBooks } from '../../../test/support/features/printBooks.ts'
import { insertTestSnapshot } from '../../../test/support/features/reportSnapshots.ts'
import { readStoredAccessTime } from '../../services/printing/jobs/jobFile.ts'
import {
  getPrintJobDirectory,
  getPrintJobFilePath,
  PRINT_JOB_TTL_MS,
} from '../../services/printing/jobs/jobStore.ts'
import { getPathPreference } from '../../services/settings/pathPreference.ts'
import {
  disposePrintJobCommand as dispose,
  exportPreparedJobHtmlCommand as exportHtml,
  exportPreparedJobPdfCommand as exportPdf,
  getPrintPreviewModelCommand as getModel,
  getPrintJobStatusCommand as getStatus,
  openPrintPreviewCommand as openPreview,
  preparePrintCommand,
  printPreparedJobCommand as print,
  updatePrintPreviewSettingsCommand as updateSettings,
} from './printCommands.ts'

// Some tests replace the clock or set environment variables; both are put back here even when the
// test has failed, so that the next one starts with real time.
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
})

/**
 * Shared by several tests, which spread it into a new object when they need a variation and leave
 * this one as it is.
 */
const JOURNAL = buildJournalPayload(1, 3)

/** Voucher 1 and the snapshots 1 and 2 belong to ledger 1, voucher 2 to ledger 2. */
async function openBooks() {
  // The tests name vouchers and snapshots by plain numbers, and the order of the inserts below
  // gives them. Saving the second ledger's voucher first would swap vouchers 1 and 2.
  const books = await openPrintBooks()
  const { db, admin, runtime } = books
  await saveTestVoucher(admin, 1)
  await saveTestVoucher(admin, await createTestLedger(admin))
  insertTestSnapshot(db, 1)
  insertTestSnapshot(db, 1, { report_type: 'income_statement' })
  // Each call makes another user, so two clerks of the same ledger are still strangers to each
  // other's jobs.
  const addClerk = (...ledgerIds: number[]) => createTestContext({ db, runtime, ledgerIds })
  return { ...books, addClerk }
}

// The clerk may enter ledger 1 only. Vouchers 1 and 2 together are refused although the payload
// says ledger 1, because the vouchers' own ledgers count. Ids sent as digits are understood:
// snapshot '1' is found, and then turned down for belonging to a ledger other than '2'.
test.each<[unknown, string, string]>([
  [undefined, 'VALIDATION_ERROR', 'payload'],
  [{ type: 'batch', batchType: 'book' }, 'INTERNAL_ERROR', '不支持的打印任务类型'],
  [{ type: 'report' }, 'VALIDATION_ERROR', 'snapshotId'],
  [{ type: 'report', snapshotId: 9 }, 'INTERNAL_ERROR', '报表快照不存在'],
  [{ type: 'report', snapshotId: '1', ledgerId: '2' }, 'INTERNAL_ERROR', '报表快照不属于当前账套'],
  [{ type: 'voucher', voucherIds: '1' }, 'VALIDATION_ERROR', 'voucherIds'],
  [{ type: 'voucher', voucherIds: [] }, 'INTERNAL_ERROR', '凭证不存在'],
  [{ type: 'voucher', voucherIds: [1, 2], ledgerId: 1 }, 'UNAUTHORIZED', '登录态已失效'],
  [{ ...JOURNAL, ledgerId: 2 }, 'UNAUTHORIZED', '登录态已失效'],
  [{ ...JOURNAL, ledgerId: undefined }, 'VALIDATION_ERROR', 'ledgerId'],
  [{ ...JOURNAL, rows: {} }, 'VALIDATION_ERROR', 'rows'],
])('request %# is refused and makes no job', async (payload, code, text) => {
  const { addClerk, runtime } = await openBooks()
  const { error } = await preparePrintCommand(addClerk(1), payload)
  expect(error).toMatchObject({ code, message: expect.stringContaining(text) })
  // Not even the jobs' folder exists, so the refusal came before anything was written.
  expect(existsSync(getPrintJobDirectory(runtime))).toBe(false)
})

// These requests get a job id, and the reason is kept in the job for whoever asks later. The
// administrator may enter both ledgers, so vouchers 1 and 2 pass the access check that stops the
// clerk above and fail only for being mixed. Naming voucher 1 twice fails as well.
test.each([
  [{ type: 'batch', batchType: 'report', snapshotIds: [] }, '批量打印仅支持同一报表类型'],
  [{ type: 'batch', batchType: 'report', snapshotIds: [1, 2] }, '批量打印仅支持同一报表类型'],
  [{ type: 'voucher', voucherIds: [1, 1] }, '存在无效凭证，无法生成打印任务'],
  [{ type: 'voucher', voucherIds: [1, 2] }, '凭证批量打印仅支持同一账套'],
])('%j is accepted, and then fails', async (payload, error) => {
  const { admin, prepare } = await openBooks()
  const jobId = await prepare(payload)
  expect(await runCommand(admin, getStatus, { jobId })).toEqual({
    status: 'failed',
    title: '打印任务',
    error,
    pageCount: 0,
    layoutVersion: 0,
    layoutError: error,
  })
  // Every command that needs pages gives the job's own reason instead of a general message, and
  // the details tell that the job has failed.
  for (const command of [getModel, updateSettings, openPreview, print, exportPdf, exportHtml])
    expect((await command(admin, { jobId })).error).toEqual({
      code: 'CONFLICT',
      message: error,
      details: { jobId, status: 'failed' },
    })
})

test('what goes into styles and indents is bounded', async () => {
  const { admin, prepare } = await openBooks()
  const pageOf = async (payload: unknown) =>
    (await runCommand(admin, getModel, { jobId: await prepare(payload) })).pages[0]!.pageHtml
  // The gap is meant to end up in a style attribute. A value that is no plain number is dropped
  // whole for the usual 24px, so the extra declaration never reaches the page.
  const vouchers = { type: 'voucher', voucherIds: [1], layout: 'double', doubleGapPx: '1px; color: red' }
  expect(await pageOf(vouchers)).toContain('"row-gap: 24px"')
  // An indent of 1e9 is cut to level 20 on reading, and level 20 prints as 19 wide spaces before
  // the text. Without the cap this one cell would ask for a billion of them.
  const rows = [{ key: 'a', rowType: 'total', cells: [{ value: '1001', indentLevel: 1e9 }] }]
  expect(await pageOf({ ...JOURNAL, columns: [{ key: 'subject_code', label: '' }], rows })).toMatch(
    /print-row-total"><td[^>]*>(&#12288;){19}1001/,
  )
})

test('a job belongs to its creator and the administrators, as long as the ledger is open to them', async () => {
  const { db, admin, addClerk, prepare } = await openBooks()
  const creator = addClerk(1)
  const jobId = await prepare({ type: 'voucher', voucherIds: [1] }, creator)
  const codeFor = async (context: typeof admin, payload: unknown = { jobId }) =>
    (await getStatus(context, payload)).error?.code

  expect([await codeFor(creator), await codeFor(admin)]).toEqual([undefined, undefined])
  // The ledger is checked before the creator. Another clerk of ledger 1 passes the first check and
  // gets FORBIDDEN at the second; a clerk of ledger 2 already stops at the first with
  // UNAUTHORIZED.
  expect([await codeFor(addClerk(1)), await codeFor(addClerk(2))]).toEqual(['FORBIDDEN', 'UNAUTHORIZED'])
  expect((await dispose(addClerk(1), { jobId })).error?.code).toBe('FORBIDDEN')
  expect(await codeFor(admin, {})).toBe('NOT_FOUND')
  // An id of 128 characters is still looked up and not found; one more character and it is refused
  // as an argument.
  expect(await codeFor(admin, { jobId: 'x'.repeat(128) })).toBe('NOT_FOUND')
  expect(await codeFor(admin, { jobId: 'x'.repeat(129) })).toBe('INVALID_ARGUMENT')
  // Having created the job does not help once the ledger is closed to its creator: rights are read
  // from the database at each access.
  db.exec('DELETE FROM user_ledger_permissions')
  expect(await codeFor(creator)).toBe('UNAUTHORIZED')
})

test('every access starts the twelve hours anew, and they never end before an open preview', async () => {
  // Only the date and intervals are faked, and before the preview opens, so that its interval runs
  // on this clock. Other timers stay real, so awaited work that relies on them can still finish.
  vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'] })
  const { admin, prepare, runtime } = await openBooks()
  const windows = provideFakeWindows()
  const jobId = await prepare({ type: 'voucher', voucherIds: [1] })
  for (const command of [getStatus, openPreview]) {
    // Exactly the full lifetime passes before each command. The second succeeds only because the
    // first renewed the job; counted from its creation, twice the lifetime has gone by.
    vi.advanceTimersByTime(PRINT_JOB_TTL_MS)
    await runCommand<unknown>(admin, command, { jobId })
  }
  vi.advanceTimersByTime(2 * PRINT_JOB_TTL_MS)
  // Read from the job's file, where the open preview must have kept the time fresh while the clock
  // ran on for two lifetimes.
  const seenByOthers = readStoredAccessTime(getPrintJobFilePath(runtime, jobId))!
  expect(Date.now() - seenByOthers).toBeLessThan(PRINT_JOB_TTL_MS / 2)
  // The machine sleeps over night, and its timers with it.
  vi.setSystemTime(Date.now() + 2 * PRINT_JOB_TTL_MS)
  // Setting the clock fires no interval, so the stored time is now two lifetimes old. The job
  // still lives because its preview is open.
  expect((await getStatus(admin, { jobId })).error).toBeNull()
  expect(windows.list()).toHaveLength(1)

  for (const preview of windows.list()) preview.destroy()
  // One millisecond more than the lifetime, since a job of exactly that age is still alive, as the
  // loop above shows. The next access then clears it from the folder.
  vi.advanceTimersByTime(PRINT_JOB_TTL_MS + 1)
  expect((await getStatus(admin, { jobId })).error?.code).toBe('NOT_FOUND')
  expect(readdirSync(getPrintJobDirectory(runtime))).toEqual([])
})

test("a book's settings change one by one, and are its creator's for the next book of that kind", async () => {
  const { admin, addClerk, prepare } = await openBooks()
  const clerk = addClerk(1)
  const jobId = await prepare(JOURNAL, clerk)
  // The clerk sets two fields and the administrator a third; each change is laid over the earlier
  // ones. The first layout has version 1, so two changes make it 3.
  await runCommand(clerk, updateSettings, { jobId, settings: { orientation: 'landscape', scalePercent: 80 } })
  const model = await runCommand(admin, updateSettings, { jobId, settings: { marginPreset: 'narrow' } })
  const settings = {
    orientation: 'landscape',
    scalePercent: 80,
    marginPreset: 'narrow',
    densityPreset: 'default',
  }
  expect(model).toMatchObject({ settings, orientation: 'landscape', layoutVersion: 3 })

  const startOf = async (payload: unknown, context: typeof admin) =>
    (await runCommand(context, getModel, { jobId: await prepare(payload, context) })).settings
  const eightColumns = [...JOURNAL.columns, { key: 'balance', label: '余额' }]
  // The clerk's next journal starts with all of it, even the margin that the administrator chose,
  // because the settings are kept for the job's creator.
  expect(await startOf(JOURNAL, clerk)).toEqual(settings)
  // The administrator changed a setting but did not create that job, so nothing was remembered for
  // them.
  expect(await startOf(JOURNAL, admin)).toMatchObject({ orientation: 'portrait', scalePercent: 100 })
  // Another kind of book takes nothing over: the scale is back at 100 and not the journal's 80, so
  // landscape is this book's own start.
  expect(
    await startOf({ ...JOURNAL, bookType: 'detail_ledger', columns: eightColumns }, clerk),
  ).toMatchObject({
    orientation: 'landscape',
    scalePercent: 100,
  })
})

test('a statement on one page keeps its own orientation and scale', async () => {
  const { admin, prepare } = await openBooks()
  const jobId = await prepare({ type: 'report', snapshotId: 1 })
  const settings = { orientation: 'landscape', scalePercent: 50, densityPreset: 'compact' }
  // The locked fields are passed over without an error, and the density sent along with them still
  // takes effect. `controlLocks` tells which ones cannot be changed.
  expect(await runCommand(admin, updateSettings, { jobId, settings })).toMatchObject({
    settings: { orientation: 'portrait', scalePercent: 100, densityPreset: 'compact' },
    controlLocks: { orientation: true, scalePercent: true },
  })
})

test('a change of settings that fails leaves the pages, and its reason until the next one succeeds', async () => {
  const { admin, prepare } = await openBooks()
  // The title stands on every page: there is room for it on two of them, but not on the three of a turned sheet.
  const jobId = await prepare({ ...buildJournalPayload(1, 30), subjectLabel: 'x'.repeat(18_000_000) })
  const message = '打印内容过多，请缩小打印范围后重试'
  const { error } = await updateSettings(admin, { jobId, settings: { orientation: 'landscape' } })
  // The status is still ready although the command failed: the earlier pages remain usable.
  expect(error).toEqual({ code: 'CONFLICT', message, details: { jobId, status: 'ready' } })
  expect(await runCommand(admin, getStatus, { jobId })).toMatchObject({
    pageCount: 2,
    layoutVersion: 1,
    layoutError: message,
  })
  // Half the scale brings the book down to one page, so the long label is needed only once. The
  // version goes from 1 to 2, which shows that the failed change used up none.
  await runCommand(admin, updateSettings, { jobId, settings: { scalePercent: 50 } })
  expect(await runCommand(admin, getStatus, { jobId })).toMatchObject({
    pageCount: 1,
    layoutVersion: 2,
    error: null,
  })
})

test('exports go where they are told or where the last one went, and the folder is remembered whole', async () => {
  const { db, admin, folder, prepare } = await openBooks()
  // The title becomes the file name: the slash turns into an underscore and the final dot goes,
  // which leaves "1_2 月".
  const jobId = await prepare({ ...JOURNAL, title: '1/2 月.' })
  const windows = provideFakeWindows()
  const htmlPath = async () => (await runCommand(admin, exportHtml, jobId)).filePath
  // A PDF has no default place, unlike the HTML export below, which falls back to the documents
  // folder.
  expect((await exportPdf(admin, jobId)).error?.message).toBe('缺少 PDF 输出路径')
  expect((await exportPdf(admin, { jobId, outputPath: true })).error?.details).toEqual({
    field: 'outputPath',
  })
  expect(await htmlPath()).toBe(join(folder, 'documents', 'Zelk Accounting', '打印导出', '1_2 月.html'))

  // The first HTML export has remembered its own folder. With that gone, the next one goes where
  // the last PDF went.
  db.exec(`DELETE FROM system_settings WHERE key = 'print_export_html_last_dir'`)
  // A relative path is answered just as it was sent, with no extension added. What is remembered
  // is the absolute folder, as the next HTML path shows; a relative one would change its meaning
  // with the working directory.
  const outputPath = relative('.', join(folder, 'new', 'without-extension'))
  expect(await runCommand(admin, exportPdf, { jobId, outputPath })).toEqual({ filePath: outputPath })
  expect(readFileSync(outputPath, 'utf8')).toMatch(/^%PDF/)
  expect(await htmlPath()).toBe(join(folder, 'new', '1_2 月.html'))
  expect(windows.list()).toEqual([])
})

test.each(['the browser dies', 'a folder has the name', 'the job is disposed of'])(
  'when %s during an export, nothing is written, remembered or left open',
  async (trouble) => {
    const { db, admin, folder, prepare, runtime } = await openBooks()
    const jobId = await prepare(JOURNAL)
    const outputPath = join(folder, 'book.pdf')
    // Either the target is itself an earlier file, or it is a folder named book.pdf with a file
    // inside. In both cases that file must come through unchanged.
    const earlier = trouble === 'a folder has the name' ? join(outputPath, 'inside') : outputPath
    mkdirSync(join(earlier, '..'), { recursive: true })
    writeFileSync(earlier, 'earlier')
    const windows = provideFakeWindows({
      async pdf() {
        if (trouble === 'the browser dies') throw new Error('The browser has closed')
        // The job vanishes while its PDF is being made, and the bytes still arrive. The export has
        // to check its access again before it writes them.
        if (trouble === 'the job is disposed of') await dispose(admin, { jobId })
        return new Uint8Array(1)
      },
    })
    const { error } = await exportPdf(admin, { jobId, outputPath })
    const isDisposed = trouble === 'the job is disposed of'
    expect(error?.message).toMatch(isDisposed ? '打印任务已失效' : /^无法(生成 PDF|写入)/)
    // The folder is remembered only after a successful export, so the preference is still empty.
    expect([readFileSync(earlier, 'utf8'), getPathPreference(db, 'print_export_pdf_last_dir')]).toEqual([
      'earlier',
      null,
    ])
    // The window is closed and the page files written for it are removed, whichever step failed.
    expect([windows.list(), readdirSync(join(runtime.userDataPath, 'print-pages'))]).toEqual([[], []])
    // A failed export leaves the job ready for another try; only the disposed one is gone.
    expect((await getStatus(admin, { jobId })).data?.status).toBe(isDisposed ? undefined : 'ready')
  },
)

test('the printer gets the job as it lies; its refusal is told, and a dry run only records', async () => {
  const { admin, folder, prepare } = await openBooks()
  const jobId = await prepare({ type: 'voucher', voucherIds: [1] })
  await runCommand(admin, updateSettings, { jobId, settings: { orientation: 'landscape' } })
  // This printer works only when a device is named, so the same job can be printed once and
  // refused once.
  const windows = provideFakeWindows({
    print: ({ deviceName }) =>
      deviceName ? { success: true } : { success: false, reason: '没有可用的打印机' },
  })
  const events = join(folder, 'events.jsonl')
  vi.stubEnv('ZELKACC_E2E_EVENTS_FILE', events)

  expect(await runCommand(admin, print, { jobId, silent: true, deviceName: 'A4' })).toEqual({ success: true })
  expect((await print(admin, jobId)).error).toEqual({
    code: 'CONFLICT',
    message: '没有可用的打印机',
    details: { jobId },
  })
  vi.stubEnv('ZELKACC_E2E_DRY_RUN_DESKTOP_ACTIONS', '1')
  expect(await runCommand(admin, print, jobId)).toEqual({ success: true })

  const usual = { landscape: true, printBackground: true }
  // Two windows for three calls: the dry run opened none. A silent print stays hidden while the
  // other shows its window, and both are closed afterwards, even the one whose print was refused.
  expect(windows.created.map((window) => [window.options.show, window.printed, window.isClosed()])).toEqual([
    [false, [{ ...usual, silent: true, deviceName: 'A4' }], true],
    [true, [{ ...usual, silent: false }], true],
  ])
  const recorded = readFileSync(events, 'utf8')
    .trim()
    .split('\n')
    .map((line) => JSON.parse(line))
  expect(recorded).toHaveLength(5)
  // The last entry is the dry run's request, with no window entry after it. Options that were not
  // sent are recorded as null, because JSON would drop undefined fields.
  expect([recorded[1], recorded[4]]).toMatchObject([
    {
      action: 'print.preview.window-opened',
      payload: { jobId, webContentsId: 1, shown: false, tracked: false },
    },
    { action: 'print.print.requested', payload: { jobId, silent: null, deviceName: null } },
  ])
})
