/*
 * Predicts from character weights alone where a table breaks into pages, and at which scale it
 * fits on one. Cell texts become text units, units become line counts by the column's share of a
 * line, and line counts become pixel heights. Both exported functions draw on the same page
 * metrics and row heights; for the breaks, groupRowsByHeight then fills the pages. Nothing is kept
 * between calls.
 */
import type { PrintPreviewSettings } from '../../../../shared/contracts/requests/print.ts'
import type { TableCell } from '../../../../shared/contracts/table.ts'
import { formatCellValue, measureTextUnits } from '../pages/cellText.ts'
import { buildColumnShares } from '../pages/columnWidths.ts'
import type { PrintTableSegment } from '../printDocument.ts'
import { groupRowsByHeight, type TableRowGroups } from './rowGroups.ts'

// Pages without a browser. Heights are pixels at a scale of 100 %, widths are text units.

const PAGE_HEIGHT = {
  portrait: { default: 920, narrow: 980, 'extra-narrow': 1040 },
  landscape: { default: 590, narrow: 640, 'extra-narrow': 690 },
}
const LINE_UNITS = {
  portrait: { default: 108, narrow: 120, 'extra-narrow': 132 },
  landscape: { default: 148, narrow: 160, 'extra-narrow': 175 },
}
const HEADER_HEIGHT = {
  book: { portrait: 170, landscape: 150 },
  statement: { portrait: 124, landscape: 108 },
}
const COLUMN_HEADER_HEIGHT = { default: 38, compact: 32, 'ultra-compact': 28 }
const LINE_HEIGHT = { default: 34, compact: 28, 'ultra-compact': 22 }

export function estimateTableRowGroups(
  segment: PrintTableSegment,
  settings: PrintPreviewSettings,
): TableRowGroups {
  const { pageHeight, headHeight } = resolveTablePageMetrics(segment, settings)
  return groupRowsByHeight(segment.rows, estimateRowHeights(segment, settings), pageHeight - headHeight)
}

/** The scale at which the whole table stands on one page, as far as the smallest scale allows. */
export function estimateSinglePageScalePercent(
  segment: PrintTableSegment,
  settings: PrintPreviewSettings,
): number {
  const { pageHeight, headHeight } = resolveTablePageMetrics(segment, settings)
  // Taken at 100 % whatever the settings say, because the result is an absolute scale and not a
  // factor on the present one.
  const rowHeights = estimateRowHeights(segment, { ...settings, scalePercent: 100 })
  const totalHeight = rowHeights.reduce((sum, height) => sum + height, headHeight)
  if (totalHeight <= pageHeight) return 100
  // For 24 rows of 34 px under a head of 162 px, 920 / 978 less two percent gives 92, which goes
  // down to 90, a multiple of five. A very long table stops at 30 and may still run over.
  const percent = Math.floor((pageHeight / totalHeight) * 100 * 0.98)
  return Math.max(30, percent - (percent % 5))
}

function resolveTablePageMetrics(
  { headerMode }: PrintTableSegment,
  { orientation, marginPreset, densityPreset }: PrintPreviewSettings,
) {
  return {
    pageHeight: PAGE_HEIGHT[orientation][marginPreset],
    headHeight: HEADER_HEIGHT[headerMode ?? 'statement'][orientation] + COLUMN_HEADER_HEIGHT[densityPreset],
  }
}

function estimateRowHeights(segment: PrintTableSegment, settings: PrintPreviewSettings): number[] {
  const lineUnits = LINE_UNITS[settings.orientation][settings.marginPreset]
  const shares = buildColumnShares(segment, weighCell)
  // In a line of 108 units a column of 10 % holds 10.8, so a text of 24 units takes three lines.
  // The floor of 6 units limits the count in very narrow columns, and a cell beyond the columns is
  // taken as 10 %.
  const countLines = (cell: TableCell, index: number) =>
    Math.ceil(weighCell(cell) / Math.max(6, ((shares[index] ?? 10) / 100) * lineUnits))
  return segment.rows.map(({ cells }) => {
    // Starting from 1 keeps a row with empty cells, or with none, one line high.
    const lineCount = cells.reduce((most, cell, index) => Math.max(most, countLines(cell, index)), 1)
    return (LINE_HEIGHT[settings.densityPreset] * lineCount * settings.scalePercent) / 100
  })
}

function weighCell(cell: TableCell): number {
  return measureTextUnits(formatCellValue(cell, { grouped: false }))
}
