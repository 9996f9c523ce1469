import type { PrintLayoutResult, PrintPreviewSettings } from '../../../../shared/contracts/requests/print.ts'
import type { UserData } from '../../../runtime/runtimeContext.ts'
import { buildTableColumnWidths } from '../pages/columnWidths.ts'
import type { PrintDocument, PrintTableSegment } from '../printDocument.ts'
import { estimateTableRowGroups } from './estimate.ts'
import { buildTableLayoutResult, buildVoucherLayoutResult, type PagedTable } from './layoutResult.ts'
import { measureTables } from './measureTables.ts'

/** Cuts a document into pages: tables by their measured rows, or by the estimate where nothing can measure them. */
export async function layoutPrintDocument(
  runtime: UserData,
  { title, segments }: PrintDocument,
  settings: PrintPreviewSettings,
): Promise<PrintLayoutResult> {
  const heading = { title, settings }
  const vouchers = segments.filter((segment) => segment.kind === 'voucher')
  const tables = segments
    .filter((segment) => segment.kind === 'table')
    .map((table) => estimatePages(table, settings))
  if (tables.length === 0) return buildVoucherLayoutResult(heading, vouchers)
  if (vouchers.length > 0) throw new Error('暂不支持混合表格与凭证的打印任务')

  // First, since it refuses what is too large for the browser.
  const estimated = buildTableLayoutResult(heading, tables)
  const breakable = tables.filter(({ segment }) => !segment.forceSinglePage && segment.rows.length > 0)
  const measured = await measureTables(runtime, breakable, settings)
  if (measured.size === 0) return estimated
  return buildTableLayoutResult(
    heading,
    tables.map((table) => ({ ...table, ...measured.get(table) })),
  )
}

function estimatePages(segment: PrintTableSegment, settings: PrintPreviewSettings): PagedTable {
  const groups = segment.forceSinglePage
    ? { rowKeyGroups: [segment.rows.map(({ key }) => key)], oversizeRowKeys: [] }
    : estimateTableRowGroups(segment, settings)
  return { segment, columnWidths: buildTableColumnWidths(segment, settings), ...groups }
}
