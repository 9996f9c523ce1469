/*
 * Sends a print job to a printer, a PDF or an HTML file, and suggests a path for the two kinds of
 * file. Printing and PDF borrow a window from withPrintWindow: the preview that is already open,
 * or a temporary one that is destroyed afterwards. The HTML export needs no window, since it
 * writes the page's text as built from the job's preview model.
 */
import { join } from 'node:path'
import type { DatabaseSync } from 'node:sqlite'
import { WindowsUnavailableError } from '../../../../platform/windowsUnavailableError.ts'
import type { PrintCommandPayload } from '../../../../shared/contracts/requests/print.ts'
import { sanitizePathSegment } from '../../../files/fileIntegrity.ts'
import { assertUsablePlace, writeUserFile } from '../../../files/userFile.ts'
import { CommandError } from '../../../runtime/commandError.ts'
import { explainError } from '../../../runtime/explainError.ts'
import type { RuntimeContext } from '../../../runtime/runtimeContext.ts'
import { getExportFolder } from '../../settings/pathPreference.ts'
import { type PrintJob, requirePreviewModel } from '../jobs/printJob.ts'
import { buildPagedPrintPreviewHtml } from '../preview/previewPage.ts'
import { type HeldJob, withPrintWindow } from './printWindows.ts'

export const PRINT_EXPORT_PDF_LAST_DIR_KEY = 'print_export_pdf_last_dir'
export const PRINT_EXPORT_HTML_LAST_DIR_KEY = 'print_export_html_last_dir'

/**
 * HTML names the PDF key second, so that the folder of a PDF export can serve while HTML has none
 * of its own. The keys of this object are also the file extensions.
 */
const FOLDER_KEYS = {
  pdf: [PRINT_EXPORT_PDF_LAST_DIR_KEY],
  html: [PRINT_EXPORT_HTML_LAST_DIR_KEY, PRINT_EXPORT_PDF_LAST_DIR_KEY],
} as const
/** The sheets carry their own margins, so the printer adds none. */
const NO_MARGINS = { top: 0, bottom: 0, left: 0, right: 0 }

export type PrintResult = { success: true } | { success: false; error: string }

/** A printer that refuses, and a user who cancels, are answers. */
export function printJobToSystem(
  held: HeldJob,
  { silent = false, deviceName }: Pick<PrintCommandPayload, 'silent' | 'deviceName'>,
): Promise<PrintResult> {
  // The flag matters only for a temporary window: a preview that is already open is used as it
  // stands.
  return withPrintWindow(held, { shown: !silent }, async (window) => {
    const landscape = held.job.orientation === 'landscape'
    const answer = await window.print({ silent, deviceName, landscape, printBackground: true })
    return answer.success ? { success: true } : { success: false, error: answer.reason }
  })
}

export async function exportPrintJobPdfToPath(held: HeldJob, outputPath: string): Promise<void> {
  // Before a rendering that may take minutes.
  assertUsablePlace(held.runtime, outputPath)
  const pdf = await withPrintWindow(held, { shown: false }, (window) =>
    window.toPdf({
      landscape: held.job.orientation === 'landscape',
      marginsMm: NO_MARGINS,
      printBackground: true,
    }),
  ).catch((cause) => {
    // When the right or the job itself is gone, that refusal is thrown in place of the rendering
    // error, which would then be a mere consequence.
    held.assertAccess()
    // These errors pass through unchanged; a syscall property marks an error of Node's file system
    // or another system call.
    if (cause instanceof CommandError || cause instanceof WindowsUnavailableError || cause?.syscall)
      throw cause
    // The browser's own words are English, and it mostly gives up for want of memory.
    throw new Error(`无法生成 PDF：浏览器没有完成输出，请重试或缩小打印范围（${explainError(cause)}）`, {
      cause,
    })
  })
  // Rendering was a long wait, and the right may have ended meanwhile; nothing is written in that
  // case.
  held.assertAccess()
  await writeUserFile(held.runtime, outputPath, pdf)
}

export function exportPrintJobHtmlToPath({ runtime, job }: HeldJob, outputPath: string): Promise<void> {
  const html = buildPagedPrintPreviewHtml(job.id, requirePreviewModel(job), { staticExport: true })
  return writeUserFile(runtime, outputPath, html)
}

/** The job's title in the folder of the last export. */
export function suggestExportPath(
  db: DatabaseSync,
  { documentsPath }: Pick<RuntimeContext, 'documentsPath'>,
  { title }: PrintJob,
  format: keyof typeof FOLDER_KEYS,
): string {
  const folder = getExportFolder(db, documentsPath, { keys: FOLDER_KEYS[format], defaultFolder: '打印导出' })
  return join(folder, `${sanitizePathSegment(title, '打印预览')}.${format}`)
}
