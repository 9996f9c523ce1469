import type { PrintLayoutResult, PrintPreviewSettings } from '../../../../shared/contracts/requests/print.ts'
import type { UserData } from '../../../runtime/runtimeContext.ts'
import { buildTableColumnWidths } from '../pages/columnWidths.ts'
import type { PrintDocument, PrintTableSegment } from '../printDocument.ts'
import { PRINT_PREVIEW_SCALE_OPTIONS } from '../printSettings.ts'
import { estimateTableRowGroups } from './estimate.ts'
import { buildTableLayoutResult, buildVoucherLayoutResult, type PagedTable } from './layoutResult.ts'
import { measureTables } from './measureTables.ts'

/**
 * Cuts a document into pages: tables by their measured rows, or by the estimate where nothing can measure them. The
 * result names the settings that its pages take, whose scale is lower where a statement of one page needs that.
 */
export async function layoutPrintDocument(
  runtime: UserData,
  document: PrintDocument,
  settings: PrintPreviewSettings,
): Promise<PrintLayoutResult> {
  const { title, segments } = document
  const heading = { title, settings }
  const vouchers = segments.filter((segment) => segment.kind === 'voucher')
  const tables = segments
    .filter((segment) => segment.kind === 'table')
    .map((table) => estimatePages(table, settings))
  if (tables.length === 0) return buildVoucherLayoutResult(heading, vouchers)
  if (vouchers.length > 0) throw new Error('暂不支持混合表格与凭证的打印任务')

  // First, since it refuses what is too large for the browser.
  const estimated = buildTableLayoutResult(heading, tables)
  const filled = tables.filter(({ segment }) => segment.rows.length > 0)
  const measured = await measureTables(runtime, filled, settings)
  if (measured.size === 0) return estimated

  // The estimated scale doesn't know that large amounts take the labels' room, so that these wrap.
  const runsOver = [...measured].some(
    ([{ segment }, { rowKeyGroups }]) => segment.forceSinglePage && rowKeyGroups.length > 1,
  )
  const scalePercent = PRINT_PREVIEW_SCALE_OPTIONS.find((percent) => percent < settings.scalePercent)
  if (runsOver && scalePercent) return layoutPrintDocument(runtime, document, { ...settings, scalePercent })
  return buildTableLayoutResult(
    heading,
    tables.map((table) => (table.segment.forceSinglePage ? table : { ...table, ...measured.get(table) })),
  )
}

function estimatePages(segment: PrintTableSegment, settings: PrintPreviewSettings): PagedTable {
  const groups = segment.forceSinglePage
    ? { rowKeyGroups: [segment.rows.map(({ key }) => key)], oversizeRowKeys: [] }
    : estimateTableRowGroups(segment, settings)
  return { segment, columnWidths: buildTableColumnWidths(segment, settings), ...groups }
}
