/*
 * Sends stored statements to a file export or to the print preview. The number of ids decides the
 * form of the request: one goes out as `snapshotId`, several as `snapshotIds`, with the ledger and
 * the render options passed along unchanged. Outcomes reach the caller through `tell`, not through
 * the returned promise.
 */
import type { ReportExportFormat } from '../../../shared/contracts/requests/report.ts'
import type { ReportType } from '../../../shared/contracts/statement.ts'
import type { ReportRenderOptions } from '../../../shared/reporting/reportTablePresentation.ts'
import { bridge } from '../../state/requests/bridge.ts'
import { succeeded } from '../../state/requests/replies.ts'
import { holdWindowFor } from '../../state/workspace/editNotices.ts'
import { good, prepareAndOpenPrintPreview, type Tell, tellOutcome } from '../../ui/index.ts'

/** What is exported or printed: one stored statement, or several as a batch. */
export interface OutputTarget {
  ledgerId: number
  /**
   * Holds at least one id: `handOut` refuses an empty list beforehand, and the single requests
   * read the first id without a check.
   */
  snapshotIds: number[]
  /**
   * Left undefined unless the statements concerned are cash-flow statements.
   */
  renderOptions?: ReportRenderOptions
}

/** Only a cash-flow statement leaves a choice. */
export function toRenderOptions(
  reportType: ReportType | null,
  showCashflowPreviousAmount: boolean,
): ReportRenderOptions | undefined {
  return reportType === 'cashflow_statement' ? { showCashflowPreviousAmount } : undefined
}

/** The user is asked for a file, or for the folder of several. */
export function exportReports(
  { snapshotIds, ...choices }: OutputTarget,
  format: ReportExportFormat,
  tell: Tell,
): Promise<void> {
  const withoutDesktop = '浏览器预览模式不支持报表导出'
  if (snapshotIds.length === 1) {
    return tellOutcome(tell, { withoutDesktop, failed: '导出报表失败' }, async () => {
      const request = { ...choices, snapshotId: snapshotIds[0]!, format }
      // The hold is put around the pending request itself, so closing the window has to wait for
      // the reply even when the screen that asked has gone.
      const { filePath } = await succeeded(holdWindowFor('导出报表', bridge.api.report.export(request)))
      return good(`报表已导出：${filePath}`)
    })
  }
  return tellOutcome(tell, { withoutDesktop, failed: '批量导出报表失败' }, async () => {
    const request = { ...choices, snapshotIds, format }
    const reply = holdWindowFor('批量导出报表', bridge.api.report.batchExport(request))
    const { filePaths, directoryPath } = await succeeded(reply)
    // Counts the files named in the reply, not the ids that were sent.
    return good(`已批量导出 ${filePaths.length} 份报表：${directoryPath}`)
  })
}

/** Several statements go into one preview. */
export function previewReports({ snapshotIds, ...choices }: OutputTarget, tell: Tell): Promise<void> {
  const isBatch = snapshotIds.length > 1
  return tellOutcome(tell, { failed: '打开打印预览失败' }, async () => {
    await succeeded(
      prepareAndOpenPrintPreview(
        isBatch
          ? { ...choices, type: 'batch', batchType: 'report', snapshotIds }
          : { ...choices, type: 'report', snapshotId: snapshotIds[0]! },
      ),
    )
    return good(isBatch ? `已打开 ${snapshotIds.length} 份报表的批量打印预览` : '已打开报表打印预览')
  })
}
