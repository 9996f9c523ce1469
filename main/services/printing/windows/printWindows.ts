import { pageFileUrl } from '../../../../platform/pageFileUrl.ts'
import type { AppWindow } from '../../../../platform/windows.ts'
import { appendCliE2eEvent } from '../../../runtime/cliE2eEvents.ts'
import type { UserData } from '../../../runtime/runtimeContext.ts'
import { touchPrintJob } from '../jobs/jobStore.ts'
import { type PrintJob, requirePreviewModel } from '../jobs/printJob.ts'
import { OFF_SCREEN, openPageWindow } from '../pageWindow.ts'
import { buildPagedPrintPreviewHtml } from '../preview/previewPage.ts'
import { type AssertAccess, bindPrintWindow } from './printWindowAuthority.ts'
import { getPreviewWindow, trackPreviewWindow } from './trackedPreviews.ts'

/** A job in the hands of somebody whose right to it is checked again after every wait. */
export interface HeldJob {
  runtime: UserData
  job: PrintJob
  assertAccess: AssertAccess
}

const RENEWAL_MS = 10 * 60 * 1000

/** Previews whose pages are still loading. */
const openings = new WeakMap<PrintJob, Promise<unknown>>()

/** Brings the job's preview to the front, or opens it. */
export async function openPreviewWindow(held: HeldJob): Promise<void> {
  const { job } = held
  const opening = openings.get(job)
  if (opening) return void (await opening)
  const open = getPreviewWindow(job)
  if (open) return open.focus()

  const loading = createPreviewWindowForJob(held, { shown: true, tracked: true })
  openings.set(job, loading)
  await loading.finally(() => openings.delete(job))
}

/** Works on the very window that the user sees, or else on one that is opened for it and closed afterwards. */
export async function withPrintWindow<Result>(
  held: HeldJob,
  { shown }: { shown: boolean },
  work: (window: AppWindow) => Promise<Result>,
): Promise<Result> {
  const preview = openings.has(held.job) ? undefined : getPreviewWindow(held.job)
  if (preview) return work(preview)
  const temporary = await createPreviewWindowForJob(held, { shown, tracked: false })
  try {
    return await work(temporary)
  } finally {
    temporary.destroy()
  }
}

async function createPreviewWindowForJob(
  { runtime, job, assertAccess }: HeldJob,
  { shown, tracked }: { shown: boolean; tracked: boolean },
): Promise<AppWindow> {
  const html = buildPagedPrintPreviewHtml(job.id, requirePreviewModel(job))
  const place = { width: 1120, height: 860, show: shown, ...(!shown && OFF_SCREEN) }
  const window = await openPageWindow(
    runtime,
    { ...place, bridge: tracked ? 'printPreview' : 'none' },
    html,
    (created, pageFilePath) => {
      if (!tracked) return
      bindPrintWindow(created.contents, { jobId: job.id, url: pageFileUrl(pageFilePath), assertAccess })
      trackPreviewWindow(job, created)
      renewWhileOpen(runtime, job, created)
    },
  ).catch((error) => {
    // A job that was disposed of has taken its window along.
    assertAccess()
    throw error
  })
  try {
    assertAccess()
  } catch (error) {
    window.destroy()
    throw error
  }
  const webContentsId = window.contents.id
  appendCliE2eEvent('print.preview.window-opened', { jobId: job.id, webContentsId, shown, tracked })
  return window
}

/** Other processes know only from the job's file that it is in use. */
function renewWhileOpen(runtime: UserData, job: PrintJob, preview: AppWindow): void {
  const timer = setInterval(() => {
    try {
      touchPrintJob(runtime, job)
    } catch {
      // The disk is full, or a virus scanner holds the file: the next time does it.
    }
  }, RENEWAL_MS)
  timer.unref()
  preview.onceClosed(() => clearInterval(timer))
}
