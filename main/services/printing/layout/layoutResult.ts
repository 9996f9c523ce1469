/*
 * Turns page breaks that are already decided into the finished print result. Tables and vouchers
 * are first cut into drafts, which hold their row keys and a function that renders them. A common
 * last step then numbers the drafts across the whole document, renders them in order, adds up
 * their size and fills in the diagnostics. Too much HTML ends it with an error instead of a
 * result.
 */
import type {
  PrintLayoutResult,
  PrintPage,
  PrintPreviewSettings,
} from '../../../../shared/contracts/requests/print.ts'
import { buildTableSegmentHtml } from '../pages/tablePage.ts'
import { buildVoucherSegmentHtml } from '../pages/voucherPage.ts'
import type { PrintTableSegment, PrintVoucherSegment } from '../printDocument.ts'
import type { TableRowGroups } from './rowGroups.ts'

/** A page file not much larger ends the browser, and with it the main window and whatever was typed there. */
const MAX_PAGES_BYTES = 50 * 1024 * 1024

/** A table with its page breaks, and the widths that all its pages take. */
export interface PagedTable extends TableRowGroups {
  segment: PrintTableSegment
  columnWidths: number[]
}

interface Heading {
  title: string
  settings: PrintPreviewSettings
}

interface PrintPageDraft {
  kind: PrintPage['kind']
  rowKeys: string[]
  /**
   * Rendering waits until the page's place in the whole document is known, because that decides
   * about the page break.
   */
  render(pageBreak: boolean): string
}

export function buildTableLayoutResult(heading: Heading, tables: PagedTable[]): PrintLayoutResult {
  const oversizeRowKeys = tables.flatMap((table) => table.oversizeRowKeys)
  return finalizePrintLayoutResult(heading, tables.flatMap(buildTablePageDrafts), oversizeRowKeys)
}

export function buildVoucherLayoutResult(
  heading: Heading,
  segments: PrintVoucherSegment[],
): PrintLayoutResult {
  return finalizePrintLayoutResult(heading, segments.flatMap(buildVoucherPageDrafts), [])
}

/** Rows are taken by their position: a cash-flow statement has three of the same key. */
function buildTablePageDrafts({ segment, rowKeyGroups, columnWidths }: PagedTable): PrintPageDraft[] {
  let takenCount = 0
  return rowKeyGroups.map((rowKeys) => {
    // Groups of 22 and 1 keys take the rows 0 to 21 and then row 22. This holds only while the
    // groups together list the segment's rows in their order.
    const rows = segment.rows.slice(takenCount, takenCount + rowKeys.length)
    takenCount += rows.length
    return {
      kind: 'table',
      rowKeys,
      render: (pageBreak) => buildTableSegmentHtml({ ...segment, rows }, pageBreak, columnWidths),
    }
  })
}

function buildVoucherPageDrafts(segment: PrintVoucherSegment): PrintPageDraft[] {
  const perPage = segment.layout === 'double' ? 2 : 1
  // Five vouchers at two per page make three pages, the last with a single voucher; a segment
  // without vouchers makes none.
  return Array.from({ length: Math.ceil(segment.vouchers.length / perPage) }, (_, page) => {
    const vouchers = segment.vouchers.slice(page * perPage, (page + 1) * perPage)
    return {
      kind: 'voucher',
      rowKeys: vouchers.map(({ id }) => String(id)),
      render: (pageBreak) => buildVoucherSegmentHtml({ ...segment, vouchers }, pageBreak),
    }
  })
}

function finalizePrintLayoutResult(
  { title, settings }: Heading,
  drafts: PrintPageDraft[],
  oversizeRowKeys: string[],
): PrintLayoutResult {
  let bytes = 0
  const pages = drafts.map(({ kind, rowKeys, render }, index): PrintPage => {
    // The last page of the document gets no break, even where several tables follow one another.
    const pageHtml = render(index < drafts.length - 1)
    bytes += Buffer.byteLength(pageHtml)
    // The sum runs over all pages so far, so the error comes at the page that passes the limit and
    // the rest are not rendered.
    if (bytes > MAX_PAGES_BYTES) throw new Error('打印内容过多，请缩小打印范围后重试')
    // A table without rows still has one page, whose first and last key are null.
    const [firstRowKey, lastRowKey] = [rowKeys[0] ?? null, rowKeys.at(-1) ?? null]
    return { kind, pageNumber: index + 1, firstRowKey, lastRowKey, pageHtml }
  })
  return {
    title,
    orientation: settings.orientation,
    settings,
    pageCount: pages.length,
    pages,
    diagnostics: {
      engine: 'page-model',
      overflowDetected: oversizeRowKeys.length > 0,
      oversizeRowKeys,
      pageRowCounts: drafts.map(({ rowKeys }) => rowKeys.length),
    },
  }
}
