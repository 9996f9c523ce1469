import type { PrintPreviewSettings } from '../../../../shared/contracts/requests/print.ts'
import { fitText } from '../pages/fitText.ts'
import { buildSheetPage } from '../pages/markup.ts'
import { buildTableSegmentHtml } from '../pages/tablePage.ts'
import type { PagedTable } from './layoutResult.ts'

/** All measures are in pixels of the same scale. */
export interface TableMeasures {
  sheetWidth: number
  /** What every page needs beside its rows: margins, heading, the table's head and its last border. */
  frameHeight: number
  rowHeights: number[]
}

/** The whole table on one endless sheet. */
export function buildTableMeasurementHtml(
  { segment, columnWidths }: Pick<PagedTable, 'segment' | 'columnWidths'>,
  settings: PrintPreviewSettings,
): string {
  const sheet = buildTableSegmentHtml(segment, false, columnWidths)
  return buildSheetPage({
    title: 'print-measure',
    settings,
    style: '.print-segment { min-height: 0; }',
    body: `<main class="preview-canvas orientation-${settings.orientation}">${sheet}</main>`,
  })
}

/** Answers the `TableMeasures` of the loaded page. */
export const MEASURING_SCRIPT = `(${collectPrintLayout})(${fitText})`

/** Runs in the page, from its own source. */
function collectPrintLayout(fitTexts: typeof fitText): TableMeasures {
  fitTexts([document])
  const sheet = document.querySelector('.print-segment')!.getBoundingClientRect()
  const boxes = [...document.querySelectorAll('tbody > tr')].map((row) => row.getBoundingClientRect())
  // From edge to edge, so that what is lost in rounding far down the page doesn't add up.
  const edges = [...boxes.map(({ top }) => top), boxes.at(-1)!.bottom]
  return {
    sheetWidth: sheet.width,
    frameHeight: sheet.height - (edges.at(-1)! - edges[0]!),
    rowHeights: boxes.map((_, index) => edges[index + 1]! - edges[index]!),
  }
}
