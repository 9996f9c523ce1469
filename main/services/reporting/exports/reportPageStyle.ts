import type { ReportType } from '../../../../shared/contracts/statement.ts'
import { HIGHLIGHT_COLOURS } from '../../exports/exportLook.ts'

export interface PageSettings {
  orientation: 'portrait' | 'landscape'
  paperWidthMm: number
  bodyPx: number
  titlePx: number
  paddingPx: { vertical: number; horizontal: number }
}

const PORTRAIT: PageSettings = {
  orientation: 'portrait',
  paperWidthMm: 210,
  bodyPx: 12,
  titlePx: 20,
  paddingPx: { vertical: 6, horizontal: 8 },
}
const LANDSCAPE: PageSettings = {
  orientation: 'landscape',
  paperWidthMm: 297,
  bodyPx: 10,
  titlePx: 18,
  paddingPx: { vertical: 4, horizontal: 6 },
}

const SIDE_MARGIN_MM = 14
const BORDER_PX = 1
const PX_PER_MM = 96 / 25.4
/** No figure of the usual fonts is wider, as a share of the text size. */
const CHARACTER_WIDTH = 0.6

/** The equity statement has fourteen columns. */
export function getPageSettings(reportType: ReportType): PageSettings {
  return reportType === 'equity_statement' ? LANDSCAPE : PORTRAIT
}

/** The text size at which an amount fits its column on one line. The page runs no script that could measure it. */
export function fitAmountPx(text: string, columnCount: number, page: PageSettings): number {
  const columnPx = ((page.paperWidthMm - 2 * SIDE_MARGIN_MM) * PX_PER_MM) / columnCount
  const roomPx = columnPx - 2 * page.paddingPx.horizontal - BORDER_PX
  return Math.min(page.bodyPx, Math.floor((roomPx / CHARACTER_WIDTH / text.length) * 10) / 10)
}

/** A cell keeps its blanks: two of them before a label are all that marks a sub-line. */
export function buildStyleSheet({ orientation, bodyPx, titlePx, paddingPx }: PageSettings): string {
  return `
@page { size: A4 ${orientation}; margin: 16mm ${SIDE_MARGIN_MM}mm; }
body { margin: 0; color: #111827; background: #ffffff; font-family: "SimSun", "Songti SC", serif;
  font-size: ${bodyPx}px; line-height: 1.45; }
main { width: 100%; }
h1 { margin: 0 0 8px; text-align: center; font-size: ${titlePx}px; font-weight: 700; letter-spacing: 0.08em; }
.particulars { display: grid; grid-template-columns: minmax(0, 1fr) minmax(0, 1fr) auto; align-items: center;
  gap: 12px; margin-bottom: 12px; font-size: 11px; }
.particulars span { color: #374151; white-space: nowrap; overflow: hidden; text-overflow: ellipsis; }
.particulars .period { text-align: center; }
.particulars .unit { text-align: right; }
section { margin-top: 12px; }
section.totals { margin-top: 14px; }
h2 { margin: 0 0 6px; font-size: 13px; font-weight: 700; break-after: avoid; }
table { width: 100%; border-collapse: collapse; table-layout: fixed; }
tr { break-inside: avoid; }
th, td { border: ${BORDER_PX}px solid #111827; padding: ${paddingPx.vertical}px ${paddingPx.horizontal}px;
  vertical-align: middle; overflow-wrap: anywhere; }
th { text-align: center; font-weight: 700; white-space: pre-line; }
td { white-space: pre-wrap; }
td + td { text-align: right; font-variant-numeric: tabular-nums; }
td.amount { white-space: nowrap; }
tr.subtotal td { background: #${HIGHLIGHT_COLOURS.subtotal}; }
tr.total td { background: #${HIGHLIGHT_COLOURS.total}; }
`
}
