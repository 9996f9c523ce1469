/*
 * Tests the print requests of a main window and of the previews it opens, with fake windows in
 * place of real ones. A layout stays in preparation until the test releases its measurement, which
 * makes it possible to dispose of a job or sign out at an exact moment in between. The tests then
 * check what is left over: job files, page files, open windows, printed pages and written PDFs.
 */
import { existsSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { Caller } from '../../platform/messages.fake.ts'
import type { FakeWindow } from '../../platform/windows.fake.ts'
import { createTestContext } from '../../test/support/commandContext.ts'
import { buildJournalPayload } from '../../test/support/features/journalPrint.ts'
import { openPrintBooks } from '../../test/support/features/printBooks.ts'
import { createTestIpc } from '../../test/support/ipc.ts'
import { providePlatform } from '../runtime/platformAccess.ts'
import { registerPrintHandlers } from './printHandlers.ts'

type Reply = Record<string, unknown>

/**
 * The refusal for a preview that asks for another job, from a subframe, from a foreign address or
 * after its page has crashed.
 */
const MISMATCH = { success: false, errorCode: 'FORBIDDEN', error: '打印窗口授权已失效或任务不匹配' }

/** A clerk's main window. Each measurement waits until the test lets it end. */
async function openDesktop() {
  const { db, runtime, folder } = await openPrintBooks()
  const clerk = createTestContext({ db, ledgerIds: [1] }).actor!
  const ipc = createTestIpc(db, runtime)
  registerPrintHandlers(ipc)
  // The platform is provided globally, so it is withdrawn when the test finishes; otherwise the
  // next test could meet these services.
  providePlatform(() => ipc)
  onTestFinished(() => providePlatform(undefined))
  const main = ipc.openWindow(clerk)
  const measurements: (() => void)[] = []
  // Each window created from here on answers a script with a promise whose resolver goes into the
  // queue, oldest first.
  ipc.windows.onCreated((window) => {
    ;(window as FakeWindow).answers.script = () => new Promise<void>((end) => measurements.push(end))
  })
  const ask = (from: Caller, operation: string, argument?: unknown) =>
    ipc.messages.call<Reply>(from, `print:${operation}`, argument)

  /** Does something while a layout waits for its measurement. */
  async function measure(meanwhile: () => unknown = () => {}) {
    // The layout reaches its measurement some time after the request, and until then there is no
    // resolver to take from the queue.
    await vi.waitUntil(() => measurements.length > 0, { interval: 1, timeout: 10_000 })
    await meanwhile()
    measurements.shift()!()
    // Lets the promise callbacks released by the measurement run before the test looks at the
    // result.
    await new Promise(setImmediate)
  }
  const prepare = async () => (await ask(main, 'prepare', buildJournalPayload(1, 3))).jobId as string
  async function openPreview() {
    const jobId = await prepare()
    // A preview of a job still in preparation would be refused, so the layout has to finish first.
    await measure()
    expect(await ask(main, 'openPreview', jobId)).toEqual({ success: true })
    return { jobId, preview: ipc.windows.created.at(-1)! }
  }
  const signOut = () => ipc.windowSessions.set(main.contents.id, null)
  const list = (name: string) => readdirSync(join(runtime.userDataPath, name))
  return { ipc, folder, clerk, main, ask, measure, prepare, openPreview, signOut, list }
}

test('a window gets its job at once, and can use it when the pages are there', async () => {
  const { main, ask, prepare, measure } = await openDesktop()
  const jobId = await prepare()
  expect(await ask(main, 'status', jobId)).toMatchObject({ success: true, status: 'preparing', pageCount: 0 })
  // The settings are refused because the job is not ready, whereas the status above can be read at
  // any time.
  expect(await ask(main, 'updatePreviewSettings', { jobId })).toEqual({
    success: false,
    error: '打印任务尚未完成',
    errorCode: 'CONFLICT',
    errorDetails: { jobId, status: 'preparing' },
  })
  await measure()
  expect(await ask(main, 'previewModel', jobId)).toMatchObject({
    model: { title: '序时账', layoutVersion: 1 },
  })
})

test.each(['disposed of', 'left by its user'])(
  'a job that is %s while it is prepared leaves no trace',
  async (how) => {
    const { main, ask, prepare, measure, signOut, list } = await openDesktop()
    const jobId = await prepare()
    // Both ways of losing the job happen while the measurement is pending, so the pages arrive for
    // a job that nobody holds.
    await measure(how === 'disposed of' ? () => ask(main, 'dispose', jobId) : signOut)
    expect(list('print-jobs')).toEqual([])
  },
)

test('late pages do not bring a job back', async () => {
  const { ipc, main, ask, measure, openPreview, list } = await openDesktop()
  const { jobId } = await openPreview()
  // The request is not awaited here: it hangs on its measurement until the job has been disposed
  // of.
  const update = ask(main, 'updatePreviewSettings', { jobId, settings: { scalePercent: 50 } })
  await measure(() => ask(main, 'dispose', jobId))
  expect(await update).toMatchObject({ errorCode: 'FORBIDDEN', error: '打印任务已失效' })
  // No job, no pages and no window but the main one remain, so the preview was closed along with
  // its job.
  expect([list('print-jobs'), list('print-pages'), ipc.windows.list()]).toEqual([[], [], [main]])
})

test('a job has one preview, which is the window that prints while it is open', async () => {
  const { ipc, main, ask, openPreview } = await openDesktop()
  const { jobId, preview } = await openPreview()
  await ask(main, 'openPreview', jobId)
  expect(await ask(main, 'print', jobId)).toEqual({ success: true })
  // The second openPreview focused the existing window instead of creating another, and the main
  // window's print request went to the preview.
  expect([preview.focusCount, preview.printed.length, ipc.windows.list()]).toEqual([1, 1, [main, preview]])

  preview.crashPage()
  // Two requests at once after the crash must share one new preview: the main window and that
  // preview make two, with the crashed one closed.
  await Promise.all([ask(main, 'openPreview', jobId), ask(main, 'openPreview', jobId)])
  expect([preview.isClosed(), ipc.windows.list().length]).toEqual([true, 2])
})

test('a preview acts on its own job, from its own page, while its opener may', async () => {
  const { ipc, clerk, ask, openPreview, signOut } = await openDesktop()
  const { jobId, preview } = await openPreview()
  const other = await openPreview()
  // The event is spelled out by hand so that each check below can falsify a single fact about the
  // sender.
  const event = {
    sender: preview.contents,
    window: preview,
    fromMainFrame: true,
    frameUrl: preview.contents.url(),
  }
  expect(await ask(event, 'previewModel', jobId)).toMatchObject({ success: true })
  expect(await ask(event, 'previewModel', other.jobId)).toMatchObject(MISMATCH)
  expect(await ask({ ...event, fromMainFrame: false }, 'previewModel', jobId)).toMatchObject(MISMATCH)
  expect(await ask({ ...event, frameUrl: 'https://app.invalid/' }, 'previewModel', jobId)).toMatchObject(
    MISMATCH,
  )

  // Even with the clerk's session set on it, a preview whose page has crashed is refused, so a
  // session cannot replace the lost binding.
  ipc.windowSessions.set(other.preview.contents.id, clerk.session)
  other.preview.crashPage()
  expect(await ask(other.preview, 'previewModel', other.jobId)).toMatchObject(MISMATCH)
  // The preview's right to its job ends with the session of the window that opened it.
  signOut()
  expect(await ask(preview, 'print', jobId)).toMatchObject({ errorCode: 'UNAUTHORIZED' })
  expect(preview.printed).toEqual([])
})

test('a preview neither prints nor writes without asking the user; the main window may name a file', async () => {
  const { ipc, folder, main, ask, openPreview } = await openDesktop()
  const { jobId, preview } = await openPreview()
  const [outputPath, chosenPath] = [join(folder, 'named.pdf'), join(folder, 'chosen', 'a.pdf')]
  await ask(preview, 'print', { jobId, silent: true, deviceName: 'A4' })
  // The request for silent printing and the printer name are both dropped, so the system's dialog
  // appears.
  expect(preview.printed).toEqual([{ silent: false, landscape: false, printBackground: true }])

  // The first export saves to the chosen path and ignores outputPath; the second is cancelled.
  ipc.dialogs.answers.saveFile.push(chosenPath, null)
  expect(await ask(preview, 'exportPdf', { jobId, outputPath })).toEqual({
    success: true,
    filePath: chosenPath,
  })
  expect(await ask(preview, 'exportPdf', jobId)).toEqual({ success: false, cancelled: true })
  // The second dialog starts in the folder of the first export, under the title of the job.
  expect(ipc.dialogs.asked[1]!.args).toEqual([
    preview,
    {
      defaultPath: join(folder, 'chosen', '序时账.pdf'),
      filters: [{ name: 'PDF 文档', extensions: ['pdf'] }],
    },
  ])
  expect(existsSync(outputPath)).toBe(false)
  // The same payload from the main window is followed without a dialog.
  expect(await ask(main, 'exportPdf', { jobId, outputPath })).toEqual({ success: true, filePath: outputPath })
})

test('whoever signs out while the save dialog is open gets no file', async () => {
  const { ipc, folder, ask, openPreview, signOut } = await openDesktop()
  const { jobId, preview } = await openPreview()
  // A pending promise as the answer keeps the dialog open until the test resolves it, after the
  // user has signed out.
  const dialog = Promise.withResolvers<string>()
  ipc.dialogs.answers.saveFile.push(dialog.promise)
  const reply = ask(preview, 'exportPdf', jobId)
  signOut()
  dialog.resolve(join(folder, 'a.pdf'))
  expect(await reply).toMatchObject({ errorCode: 'UNAUTHORIZED' })
  // The refusal comes before the PDF is produced, not just before it is written.
  expect([preview.pdfs, existsSync(join(folder, 'a.pdf'))]).toEqual([[], false])
})
