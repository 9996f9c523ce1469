import { dirname } from 'node:path'
import type { Windows } from '../../../platform/windows.ts'
import { WindowsUnavailableError } from '../../../platform/windowsUnavailableError.ts'
import { ensureDirectory } from '../../files/fileIntegrity.ts'
import { assertUsablePlace, writeUserFile } from '../../files/userFile.ts'
import { explainError } from '../../runtime/explainError.ts'
import { findPlatform } from '../../runtime/platformAccess.ts'
import type { UserData } from '../../runtime/runtimeContext.ts'
import { createPrintLocalResource, getPrintPagesRoot, type PrintLocalResource } from './printLocalResource.ts'

const NO_PDF = '无法生成 PDF：Chromium'

/** Renders a finished page in a hidden window and stores it as a PDF. The page names its own paper and margins. */
export async function writeHtmlSnapshotPdf(
  runtime: UserData,
  filePath: string,
  html: string,
): Promise<string> {
  assertUsablePlace(runtime, filePath)
  ensureDirectory(dirname(filePath))
  const windows = await loadWindows()
  try {
    await writeUserFile(runtime, filePath, await renderPage(windows, getPrintPagesRoot(runtime), html))
  } catch (cause) {
    // That there is no browser shows only when the first page loads.
    if (cause instanceof WindowsUnavailableError) throw engineUnavailable(cause)
    throw new Error(`${NO_PDF} PDF 输出失败：${messageOf(cause)}`, { cause })
  }
  return filePath
}

async function loadWindows(): Promise<Windows> {
  const platform = await findPlatform().catch((cause) => {
    throw engineUnavailable(cause)
  })
  if (!platform) throw engineUnavailable()
  return platform.windows
}

async function renderPage(windows: Windows, pagesRoot: string, html: string): Promise<Uint8Array> {
  // The size doesn't matter: the page is laid out anew for the paper.
  const window = windows.create({ width: 800, height: 600, show: false, bridge: 'none' })
  let page: PrintLocalResource | undefined
  try {
    page = createPrintLocalResource(pagesRoot, html)
    await window.load({ file: page.filePath })
    return await window.toPdf({ printBackground: true })
  } finally {
    if (!window.isClosed()) window.destroy()
    page?.dispose()
  }
}

function engineUnavailable(cause?: unknown): Error {
  const reason = cause === undefined ? '' : `（${messageOf(cause)}）`
  return new Error(`${NO_PDF} PDF 引擎不可用，请在桌面主进程中执行报表 PDF 导出${reason}。`, { cause })
}

function messageOf(cause: unknown): string {
  return explainError(cause, String(cause))
}
