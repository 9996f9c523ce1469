/*
 * Reads, changes, shows, exports and disposes of print jobs that have already been prepared. Apart
 * from disposal, the functions take an AccessibleJob, so the lookup and its checks lie with the
 * caller. Changing the settings is the one path that lays out the document again: it saves the new
 * pages on the job, stores the settings as a preference and returns a fresh preview model. The
 * exports write the file first and remember its folder afterwards.
 */
import type { PrintPreviewModel, PrintPreviewSettings } from '../../../shared/contracts/requests/print.ts'
import { CommandError, refusal } from '../../runtime/commandError.ts'
import { explainError } from '../../runtime/explainError.ts'
import { resolveReportPrintSettings } from '../../services/printing/documents/reportSegment.ts'
import { deletePrintJob, savePrintJob } from '../../services/printing/jobs/jobStore.ts'
import { buildPreviewModel, requirePreviewModel } from '../../services/printing/jobs/printJob.ts'
import { persistPreviewSettings } from '../../services/printing/jobs/storedSettings.ts'
import { layoutPrintDocument } from '../../services/printing/layout/layoutPrintDocument.ts'
import type { PrintDocument } from '../../services/printing/printDocument.ts'
import { normalizePrintPreviewSettings } from '../../services/printing/printSettings.ts'
import {
  exportPrintJobHtmlToPath,
  exportPrintJobPdfToPath,
  PRINT_EXPORT_HTML_LAST_DIR_KEY,
  PRINT_EXPORT_PDF_LAST_DIR_KEY,
  suggestExportPath,
} from '../../services/printing/windows/printOutputs.ts'
import { openPreviewWindow } from '../../services/printing/windows/printWindows.ts'
import { rememberFolderOf } from '../../services/settings/pathPreference.ts'
import { type AccessibleJob, getAccessiblePrintJobForActor, type PrintAccess } from './printAccess.ts'

// What the command line and the windows alike do with a job.

export function getPrintPreviewModelForActor({ job }: AccessibleJob): PrintPreviewModel {
  // A job without a model is refused as a conflict, so callers never have to handle a missing one.
  const model = buildPreviewModel(job)
  if (!model) throw refusal('CONFLICT', '打印任务预览模型不可用', { jobId: job.id })
  return model
}

/** Lays the job out again with these changes of its settings. After a failure it keeps its pages. */
export async function updatePrintPreviewSettingsForActor(
  { access, runtime, job, assertAccess }: AccessibleJob,
  changes: Record<string, unknown>,
): Promise<PrintPreviewModel> {
  const document = job.sourceDocument
  if (!document) throw refusal('CONFLICT', '打印任务预览设置更新失败', { jobId: job.id })
  try {
    // The changes win over the job's settings and the rest stay: a job at 100 percent in portrait
    // that gets a scalePercent of 50 is still in portrait. The normaliser judges the merged whole,
    // so the changes may come in unchecked.
    const wanted = normalizePrintPreviewSettings({ ...job.settings, ...changes }, job.orientation)
    const layoutResult = await layoutPrintDocument(runtime, document, applyLocks(document, wanted))
    const { settings } = layoutResult
    // Access may have been lost while the layout was awaited, so it is checked again before
    // anything is saved.
    assertAccess()
    // Preparation stores version 1, so the first change makes 2. A failed change leaves the number
    // alone.
    const layoutVersion = job.layoutVersion + 1
    savePrintJob(runtime, job, {
      settings,
      orientation: settings.orientation,
      layoutResult,
      layoutVersion,
      error: null,
    })
  } catch (error) {
    // A refusal goes out as it is and isn't noted on the job. Other errors are noted, but only
    // after access has been checked once more.
    if (error instanceof CommandError) throw error
    assertAccess()
    const message = explainError(error, '') || '更新打印预览失败'
    // Only the error is saved. Settings, pages and version stay as they were, so the old preview
    // remains usable.
    savePrintJob(runtime, job, { error: message })
    throw refusal('CONFLICT', message, { jobId: job.id, status: job.status })
  }
  // Stands outside the try, so a failure to store the preference isn't recorded as a failed
  // layout. It reads the settings from the job, hence after the save.
  persistPreviewSettings(access.getDatabase(), job, job.settings)
  return requirePreviewModel(job)
}

export async function openPrintPreviewForActor(held: AccessibleJob): Promise<void> {
  if (!held.job.layoutResult) throw refusal('CONFLICT', '打印任务预览窗口打开失败', { jobId: held.job.id })
  await openPreviewWindow(held)
}

export function getPrintPdfDefaultPathForActor({ access, job }: AccessibleJob): string {
  return suggestExportPath(access.getDatabase(), access.runtime, job, 'pdf')
}

export async function exportPreparedJobPdfForActor(
  held: AccessibleJob,
  filePath: string | undefined,
): Promise<{ filePath: string }> {
  // Unlike the HTML export, this one suggests no path. A caller who wants a suggestion asks
  // getPrintPdfDefaultPathForActor first.
  if (!filePath) throw new Error('缺少 PDF 输出路径')
  await exportPrintJobPdfToPath(held, filePath)
  // Reached only after the export has succeeded, so a folder that couldn't be written to isn't
  // remembered.
  rememberFolderOf(held.access.getDatabase(), PRINT_EXPORT_PDF_LAST_DIR_KEY, filePath)
  return { filePath }
}

export async function exportPreparedJobHtmlForActor(
  held: AccessibleJob,
  outputPath: string | undefined,
): Promise<{ filePath: string }> {
  const { access, job } = held
  const filePath = outputPath ?? suggestExportPath(access.getDatabase(), access.runtime, job, 'html')
  await exportPrintJobHtmlToPath(held, filePath)
  rememberFolderOf(access.getDatabase(), PRINT_EXPORT_HTML_LAST_DIR_KEY, filePath)
  return { filePath }
}

/** A job that doesn't exist needs no disposing of. */
export function disposePrintJobForActor(access: PrintAccess, jobId: string | undefined): void {
  const job = getAccessiblePrintJobForActor(access, jobId)
  if (job) deletePrintJob(access.runtime, job.id)
}

/**
 * Only the first segment decides. If it is a table, its report rules may alter the wanted
 * settings; a document with no segments, or with another kind first, keeps them as wanted.
 */
function applyLocks({ segments: [first], orientation }: PrintDocument, wanted: PrintPreviewSettings) {
  return first?.kind === 'table' ? resolveReportPrintSettings(first, wanted, orientation).settings : wanted
}
