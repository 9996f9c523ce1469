/*
 * Defines the record kept for one print job and derives from it what a caller may see: its status,
 * or the pages for the preview. Whether a job has pages depends on layoutResult alone, not on its
 * status.
 */
import type {
  PrintControlLocks,
  PrintJobStatus,
  PrintLayoutResult,
  PrintOrientation,
  PrintPreparePayload,
  PrintPreviewModel,
  PrintPreviewSettings,
} from '../../../../shared/contracts/requests/print.ts'
import type { PrintDocument } from '../printDocument.ts'

/** Times are milliseconds since the epoch. */
export interface PrintJob {
  /**
   * Also the name of the job's file, from which it is set again on loading.
   */
  id: string
  type: PrintPreparePayload['type']
  bookType: string | null
  /** Under which the creator's settings for this kind of book are remembered. */
  preferenceKey: string | null
  title: string
  ledgerId: number | null
  createdBy: number
  createdAt: number
  /**
   * Counted from here, the job's lifetime starts anew with each access.
   */
  lastAccessAt: number
  status: PrintJobStatus['status']
  orientation: PrintOrientation
  settings: PrintPreviewSettings
  /** What every layout starts from. */
  sourceDocument: PrintDocument | null
  layoutResult: PrintLayoutResult | null
  layoutVersion: number
  controlLocks: PrintControlLocks | null
  error: string | null
}

export function describeJobStatus({
  status,
  title,
  error,
  layoutResult,
  layoutVersion,
}: PrintJob): PrintJobStatus {
  // Before the first layout the page count is 0.
  return { status, title, error, pageCount: layoutResult?.pageCount ?? 0, layoutVersion, layoutError: error }
}

export function buildPreviewModel({
  layoutResult,
  layoutVersion,
  controlLocks,
}: PrintJob): PrintPreviewModel | null {
  // Null until there is a layout. Absent locks are left out altogether, as spreading null adds
  // nothing.
  return layoutResult && { ...layoutResult, layoutVersion, ...(controlLocks && { controlLocks }) }
}

/** Why a job has no pages. */
export function explainMissingPages({ error }: Pick<PrintJob, 'error'>): string {
  return error || '打印任务尚未完成'
}

export function requirePreviewModel(job: PrintJob): PrintPreviewModel {
  const model = buildPreviewModel(job)
  if (!model) throw new Error(explainMissingPages(job))
  return model
}
