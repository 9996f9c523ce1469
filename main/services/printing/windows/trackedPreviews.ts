import type { AppWindow } from '../../../../platform/windows.ts'
import type { PrintJob } from '../jobs/printJob.ts'

/** Each job's preview, from the moment its window exists. Nothing of it is stored: it ends with the process. */
const previews = new WeakMap<PrintJob, AppWindow>()

export function trackPreviewWindow(job: PrintJob, window: AppWindow): void {
  closePreviewWindow(job)
  previews.set(job, window)
}

/** The job's preview while it shows its pages. */
export function getPreviewWindow(job: PrintJob): AppWindow | undefined {
  const window = previews.get(job)
  return window && !window.isClosed() && !window.contents.isCrashed() ? window : undefined
}

export function closePreviewWindow(job: PrintJob): void {
  const window = previews.get(job)
  if (window && !window.isClosed()) window.destroy()
}
