/*
 * Builds one HTML document for a statement, with its styles inline. The heading, the blocks of
 * rows and the page settings are gathered first; then each block becomes a section with one table,
 * and each amount is sized for its column. Style sheet and cells have to get the same page
 * settings, since the size of an amount is worked out from the padding and text size that the
 * sheet sets.
 */
import type { ReportSnapshotDetail } from '../../../../shared/contracts/requests/report.ts'
import type { TableCell } from '../../../../shared/contracts/table.ts'
import { escapeHtml } from '../../../../shared/escapeHtml.ts'
import { amountText } from '../../../../shared/money.ts'
import {
  buildTotalsBlock,
  cellText,
  hasTables,
  listReportBlocks,
  type ReportBlock,
} from '../../../../shared/reporting/reportBody.ts'
import {
  holdsAmount,
  type ReportRenderOptions,
  resolveRowHighlightKindByLabel,
} from '../../../../shared/reporting/reportTablePresentation.ts'
import { buildPagePolicy } from '../../pages/pagePolicy.ts'
import { describeReportHeading } from './reportHeading.ts'
import { buildStyleSheet, fitAmountPx, getPageSettings, type PageSettings } from './reportPageStyle.ts'

/** The A4 page from which a statement's PDF is rendered. Any of its texts may come from an imported backup. */
export function buildReportSnapshotHtml(
  detail: ReportSnapshotDetail,
  renderOptions?: ReportRenderOptions,
): string {
  const { title, ledger, period, unit } = describeReportHeading(detail)
  const page = getPageSettings(detail.report_type)
  const blocks = listReportBlocks(detail, renderOptions).map(
    (block) => `<section>${renderBlock(block, page)}</section>`,
  )
  // The sums of a balance sheet are among its lines.
  if (!hasTables(detail.content) && detail.report_type !== 'balance_sheet') {
    blocks.push(`<section class="totals">${renderBlock(buildTotalsBlock(detail.content), page)}</section>`)
  }
  return `<!DOCTYPE html>
<html lang="zh-CN">
<head>
<meta charset="UTF-8">
<meta http-equiv="Content-Security-Policy" content="${buildPagePolicy()}">
<title>${escapeHtml(title)}</title>
<style>${buildStyleSheet(page)}</style>
</head>
<body>
<main>
<h1>${escapeHtml(title)}</h1>
<div class="particulars">
<span>${escapeHtml(ledger)}</span>
<span class="period">${escapeHtml(period)}</span>
<span class="unit">${unit}</span>
</div>
${blocks.join('\n')}
</main>
</body>
</html>
`
}

function renderBlock({ title, headers, rows }: ReportBlock, page: PageSettings): string {
  const heading = title === undefined ? '' : `<h2>${escapeHtml(title)}</h2>`
  const head = headers.map((header) => `<th>${escapeHtml(header)}</th>`).join('')
  const lines = rows.map((cells) => {
    // The label in the first cell decides the highlight of the whole row. Its kind doubles as the
    // class name, so it has to match the tr.subtotal and tr.total rules of the style sheet.
    const highlight = resolveRowHighlightKindByLabel(cellText(cells[0]))
    const line = cells.map((cell) => renderCell(cell, headers.length, page)).join('')
    return `<tr${highlight ? ` class="${highlight}"` : ''}>${line}</tr>`
  })
  return `${heading}<table><thead><tr>${head}</tr></thead><tbody>\n${lines.join('\n')}\n</tbody></table>`
}

function renderCell(cell: TableCell, columnCount: number, page: PageSettings): string {
  if (!holdsAmount(cell)) return `<td>${escapeHtml(cellText(cell))}</td>`
  const text = amountText(cell.value)
  // Columns are equally wide because the table layout is fixed, so their count is enough to find
  // the room. With fourteen landscape columns about 59.6px remain inside a cell: twelve characters
  // get 8.2px, while nine would fit at more than 10px and keep the body size, without a style of
  // their own.
  const sizePx = fitAmountPx(text, columnCount, page)
  return `<td class="amount"${sizePx < page.bodyPx ? ` style="font-size: ${sizePx}px"` : ''}>${text}</td>`
}
