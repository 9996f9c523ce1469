import type { LegacyIpcResult } from '../../../shared/contracts/reply.ts'
import type { ReportExportFormat } from '../../../shared/contracts/requests/report.ts'
import type { ReportType } from '../../../shared/contracts/statement.ts'
import type { ReportRenderOptions } from '../../../shared/reporting/reportTablePresentation.ts'
import { failureText } from '../../state/failures/failureText.ts'
import { bridge } from '../../state/requests/bridge.ts'
import { type Message, prepareAndOpenPrintPreview } from '../../ui/index.ts'

/** What is exported or printed: one stored statement, or several as a batch. */
export interface OutputTarget {
  ledgerId: number
  snapshotIds: number[]
  renderOptions?: ReportRenderOptions
}

export const good = (text: string): Message => ({ tone: 'good', text })
export const bad = (text: string): Message => ({ tone: 'bad', text })

/** Only a cash-flow statement leaves a choice. */
export function toRenderOptions(
  reportType: ReportType | null,
  showCashflowPreviousAmount: boolean,
): ReportRenderOptions | undefined {
  return reportType === 'cashflow_statement' ? { showCashflowPreviousAmount } : undefined
}

/** The user is asked for a file, or for the folder of several. Answers what there is to tell. */
export async function exportReports(
  { snapshotIds, ...choices }: OutputTarget,
  format: ReportExportFormat,
): Promise<Message | null> {
  if (!bridge.isDesktop) return bad('浏览器预览模式不支持报表导出')
  const { report } = bridge.api
  if (snapshotIds.length === 1) {
    const reply = report.export({ ...choices, snapshotId: snapshotIds[0]!, format })
    return tell(reply, ({ filePath }) => `报表已导出：${filePath}`, '导出报表失败')
  }
  return tell(
    report.batchExport({ ...choices, snapshotIds, format }),
    ({ filePaths, directoryPath }) => `已批量导出 ${filePaths.length} 份报表：${directoryPath}`,
    '批量导出报表失败',
  )
}

/** Several statements go into one preview. */
export function previewReports({ snapshotIds, ...choices }: OutputTarget): Promise<Message | null> {
  const isBatch = snapshotIds.length > 1
  const opening = prepareAndOpenPrintPreview(
    isBatch
      ? { ...choices, type: 'batch', batchType: 'report', snapshotIds }
      : { ...choices, type: 'report', snapshotId: snapshotIds[0]! },
  )
  const text = isBatch ? `已打开 ${snapshotIds.length} 份报表的批量打印预览` : '已打开报表打印预览'
  return tell<unknown>(opening, () => text, '打开打印预览失败')
}

async function tell<Data>(
  request: Promise<LegacyIpcResult<Data>>,
  describe: (data: Data) => string,
  fallback: string,
): Promise<Message | null> {
  try {
    const reply = await request
    if (reply.success) return good(describe(reply))
    return reply.cancelled ? null : bad(failureText(reply, fallback))
  } catch (failure) {
    return bad(failureText(failure, fallback))
  }
}
