import type { PageSetup } from '@cj-tech-master/excelts'

// How a workbook comes out on paper. Widths are those of its columns, in digits.

const A4 = 9
const A4_POINTS = { portrait: 595, landscape: 842 }
const MARGIN_INCHES = { left: 0.4, right: 0.4, top: 0.6, bottom: 0.6, header: 0.3, footer: 0.3 }

/** Excel's digit is 5.25 points wide; a program that lacks the workbook's default font may take this much. */
const WIDEST_DIGIT_POINTS = 7.1
/** The lines, written in 10 points, can still be read at 6.5. */
const SMALLEST_SCALE = 0.65

/** One sheet wide and as many long as it takes, each with the head: upright as long as that can be read. */
export function planPageSetup(widths: readonly number[], headRows: number): Partial<PageSetup> {
  const totalWidth = widths.reduce((sum, width) => sum + width, 0)
  return {
    paperSize: A4,
    orientation: totalWidth <= getReadableWidth('portrait') ? 'portrait' : 'landscape',
    margins: MARGIN_INCHES,
    fitToPage: true,
    fitToWidth: 1,
    fitToHeight: 0,
    printTitlesRow: `1:${headRows}`,
  }
}

/** A page set-up in which what is too wide even for a turned sheet goes across several, each with the first column. */
export function planSpreadPageSetup(widths: readonly number[], headRows: number): Partial<PageSetup> {
  const setup = planPageSetup(widths, headRows)
  const [labelWidth = 0, ...others] = widths
  const columnsPerSheet = Math.floor((getReadableWidth('landscape') - labelWidth) / Math.max(...others))
  if (others.length <= columnsPerSheet) return setup
  return {
    ...setup,
    fitToWidth: Math.ceil(others.length / columnsPerSheet),
    printTitlesColumn: 'A:A',
    pageOrder: 'overThenDown',
  }
}

function getReadableWidth(orientation: keyof typeof A4_POINTS): number {
  const roomPoints = A4_POINTS[orientation] - (MARGIN_INCHES.left + MARGIN_INCHES.right) * 72
  return roomPoints / SMALLEST_SCALE / WIDEST_DIGIT_POINTS
}
