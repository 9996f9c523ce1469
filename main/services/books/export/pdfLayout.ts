import type { ExportCell, ExportTable } from './exportTable.ts'
import { formatCellValue, getColumnLabel, measureDisplayWidth } from './exportTexts.ts'
import { forEachRow } from './forEachRow.ts'

/** All measures are points, and the same on every page. */
export interface PdfLayout {
  /** The widths add up to exactly the content width. */
  columnWidths: number[]
  /** True for a column that holds amounts, or short texts only, such as dates and codes. */
  keepsWhole: boolean[]
  bodyFontSize: number
  headerFontSize: number
  rowHeight: number
}

/** The room between a cell's edge and its text, on either side. */
export const CELL_PADDING = 6

const BODY_SIZE = 10
const HEADER_SIZE = 10.5
const CELL_ALLOWANCE = 16
const LONGEST_SHORT_TEXT = 20

/** Widths of texts at size 1. */
interface ColumnContents {
  labelWidth: number
  widestText: number
  /** The width of the widest amount or short text. */
  widestWhole: number
  hasAmounts: boolean
  hasLongTexts: boolean
}

/** An amount, a date or a code must never lose its end. */
export function mustStayWhole(cell: ExportCell, text: string): boolean {
  return cell.isAmount || measureDisplayWidth(text) <= LONGEST_SHORT_TEXT
}

/** `measure` gives the width of a text at size 1. */
export async function buildPdfLayout(
  table: ExportTable,
  contentWidth: number,
  measure: (text: string) => number,
): Promise<PdfLayout> {
  const contents = await measureColumns(table, measure)
  const naturalWidths = contents.map(({ labelWidth, widestText }, index) => {
    const least = table.columns[index]?.align === 'right' ? 56 : 44
    return Math.max(least, Math.max(labelWidth * HEADER_SIZE, widestText * BODY_SIZE) + CELL_ALLOWANCE)
  })
  const widthScale = contentWidth / sum(naturalWidths)
  const fontScale = Math.min(1, widthScale)
  const bodyFontSize = Math.max(7, BODY_SIZE * fontScale)
  const headerFontSize = Math.max(7.5, HEADER_SIZE * fontScale)
  const keepsWhole = contents.map(({ hasAmounts, hasLongTexts }) => hasAmounts || !hasLongTexts)
  const neededWidths = contents.map(({ labelWidth, widestWhole }, index) => {
    const textWidth = keepsWhole[index] ? widestWhole * bodyFontSize : 0
    return Math.max(textWidth, labelWidth * headerFontSize) + 2 * CELL_PADDING
  })
  const scaledWidths = naturalWidths.map((width) => width * widthScale)
  return {
    columnWidths: shareWidth(contentWidth, scaledWidths, neededWidths),
    keepsWhole,
    bodyFontSize,
    headerFontSize,
    rowHeight: Math.max(18, Math.ceil(24 * fontScale)),
  }
}

async function measureColumns(
  { columns, rows }: ExportTable,
  measure: (text: string) => number,
): Promise<ColumnContents[]> {
  const contents = columns.map((column, index) => ({
    labelWidth: measure(getColumnLabel(column, index)),
    widestText: 0,
    widestWhole: 0,
    hasAmounts: false,
    hasLongTexts: false,
  }))
  await forEachRow(rows, (cells) => {
    for (const [index, column] of contents.entries()) {
      const cell = cells[index]
      if (!cell) continue
      const text = formatCellValue(cell)
      const width = measure(text)
      column.widestText = Math.max(column.widestText, width)
      column.hasAmounts ||= cell.isAmount
      if (mustStayWhole(cell, text)) column.widestWhole = Math.max(column.widestWhole, width)
      else column.hasLongTexts = true
    }
  })
  return contents
}

/** Columns that would fall short get what they need from those with room to spare. Where none has, all shrink. */
function shareWidth(total: number, scaled: number[], needed: number[]): number[] {
  const free = total - sum(needed)
  if (free <= 0) return needed.map((width) => (width * total) / sum(needed))
  const spare = needed.map((width, index) => Math.max(0, scaled[index]! - width))
  return needed.map((width, index) => width + (spare[index]! * free) / sum(spare))
}

function sum(values: number[]): number {
  return values.reduce((all, value) => all + value, 0)
}
