/*
 * Writes a book table as one worksheet to a stream. The rows are gone through twice: first to find
 * the column widths, which page setup, columns and heading need, then to write them. Heading,
 * labels and rows go in from top to bottom, because a committed row can't be changed any more.
 * Fonts and alignments come from one helper, so the parts of the sheet look alike.
 */
import type { Writable } from 'node:stream'
import { type Style, WorkbookWriter } from '@cj-tech-master/excelts'
import { resolveRowHighlightKindByLabel } from '../../../../shared/reporting/reportTablePresentation.ts'
import {
  CELL_BORDER,
  fillWith,
  HIGHLIGHT_COLOURS,
  SHEET_AMOUNT_FORMAT,
  SHEET_FONT,
} from '../../exports/exportLook.ts'
import { sanitizeWorksheetName, toOneLine } from '../../exports/exportNames.ts'
import { planPageSetup } from '../../exports/sheetPageSetup.ts'
import type { ExportCell, ExportTable } from './exportTable.ts'
import {
  formatCellValue,
  getColumnAlignment,
  getColumnLabel,
  getDisplayTitle,
  measureDisplayWidth,
  UNTITLED,
} from './exportTexts.ts'
import { forEachRow } from './forEachRow.ts'

type Sheet = ReturnType<WorkbookWriter['addWorksheet']>
type CellStyle = Partial<Style>
type Horizontal = 'left' | 'center' | 'right'

/**
 * Rows 1 to 3 hold the heading and row 4 stays empty. Everything down to this row is frozen, and
 * the body starts right below it.
 */
const HEADER_ROW = 5
const LINE_HEIGHT = 15

/** One sheet: three lines of heading, the column labels, and the rows with their amounts as numbers. */
export async function writeBookExportExcel(stream: Writable, table: ExportTable): Promise<void> {
  const widths = await buildExcelColumnWidths(table)
  const workbook = new WorkbookWriter({ stream, useStyles: true, useSharedStrings: true })
  const sheet = workbook.addWorksheet(sanitizeWorksheetName(getDisplayTitle(table), UNTITLED), {
    views: [{ state: 'frozen', ySplit: HEADER_ROW }],
    pageSetup: planPageSetup(widths, HEADER_ROW),
  })
  sheet.columns = widths.map((width) => ({ width }))
  writeExcelMetaRows(sheet, table, widths)
  writeHeaderRow(sheet, table)
  await writeBodyRows(sheet, table)
  await workbook.commit()
}

/**
 * A column is counted as at least 10 wide, gets 2 more for room, and ends at 60 at most: a text of
 * width 80 still gets 60.
 */
async function buildExcelColumnWidths({ columns, rows }: ExportTable): Promise<number[]> {
  const widest = columns.map((column, index) =>
    Math.max(10, measureDisplayWidth(getColumnLabel(column, index))),
  )
  await forEachRow(rows, (cells) => {
    widest.forEach((width, index) => {
      const text = cells[index] ? formatCellValue(cells[index]) : ''
      // No text is wider than twice its length, so short ones needn't be measured. At width 10,
      // five characters are skipped, while '1,234.56' is measured, gives 8 and changes nothing.
      if (text.length * 2 > width) widest[index] = Math.max(width, measureDisplayWidth(text))
    })
  })
  return widest.map((width) => Math.min(60, width + 2))
}

function writeExcelMetaRows(sheet: Sheet, table: ExportTable, widths: number[]): void {
  const last = table.columns.length
  function write(row: number, [from, to]: [number, number], text: string, style: CellStyle) {
    // A table with a single column leaves nothing to merge.
    if (from < to) sheet.mergeCells(row, from, row, to)
    Object.assign(sheet.getCell(row, from), { value: text || ' ', style })
  }
  write(1, [1, last], getDisplayTitle(table), textStyle('center', { size: 16, bold: true }))
  write(2, [1, last], toOneLine(table.ledgerName), textStyle('center'))
  const [subject, period] = [toOneLine(table.subjectLabel), toOneLine(table.periodLabel)]
  if (subject && period && last > 1) {
    // With five columns the subject takes 1 and 2 and the period 3 to 5. Since there are at least
    // two columns here, neither half is empty.
    const half = Math.floor(last / 2)
    write(3, [1, half], subject, textStyle('left'))
    // Comes after the write, since it adds to the alignment set there.
    wrapToFit(sheet, 3, subject, widths.slice(0, half))
    write(3, [half + 1, last], period, textStyle('right'))
  } else write(3, [1, last], subject || period, textStyle(subject ? 'left' : 'right'))
}

/** Merged cells cut off a text that is too long for them, and their row doesn't grow by itself. */
function wrapToFit(sheet: Sheet, row: number, text: string, widths: number[]): void {
  // A subject of width 50 over two columns of 12 needs 3 lines, hence a height of 45. The widths
  // must not be empty, as the sum has no starting value.
  const lineCount = Math.ceil(measureDisplayWidth(text) / widths.reduce((sum, width) => sum + width))
  if (lineCount === 1) return
  const cell = sheet.getCell(row, 1)
  cell.alignment = { ...cell.alignment, wrapText: true }
  sheet.getRow(row).height = lineCount * LINE_HEIGHT
}

function writeHeaderRow(sheet: Sheet, { columns }: ExportTable): void {
  const { font, alignment } = textStyle('center', { size: 11, bold: true })
  const style = { font, alignment: { ...alignment, wrapText: true }, border: CELL_BORDER }
  for (const [index, column] of columns.entries()) {
    Object.assign(sheet.getCell(HEADER_ROW, index + 1), { value: getColumnLabel(column, index), style })
  }
}

async function writeBodyRows(sheet: Sheet, { columns, rows }: ExportTable): Promise<void> {
  // The writer knows a style by its object: one for each look saves comparing them cell by cell.
  const styles = {
    data: createBodyStyles(),
    subtotal: createBodyStyles(HIGHLIGHT_COLOURS.subtotal),
    total: createBodyStyles(HIGHLIGHT_COLOURS.total),
  }
  // Raised before each use, so the first body row is 6.
  let rowNumber = HEADER_ROW
  await forEachRow(rows, (cells) => {
    const row = sheet.getRow(++rowNumber)
    const rowStyles = styles[resolveRowHighlightKind(cells)]
    cells.forEach((cell, index) => {
      // A cell beyond the last column finds no column here and is aligned by whether it is an
      // amount.
      const { text, amount } = rowStyles[getColumnAlignment(columns[index], cell)]
      const target = row.getCell(index + 1)
      target.value = cell.value
      // An amount that came as text is written as it stands, without a number format.
      target.style = cell.isAmount && typeof cell.value === 'number' ? amount : text
    })
    // Hands the finished row to the writer, so it must already have its values and styles.
    row.commit()
  })
}

function resolveRowHighlightKind(cells: ExportCell[]): 'data' | 'subtotal' | 'total' {
  return resolveRowHighlightKindByLabel(String(cells[0]?.value)) ?? 'data'
}

/**
 * Gives six styles for one look, so the three looks of a table need 18 objects, however many rows
 * there are.
 */
function createBodyStyles(colour?: string): Record<Horizontal, { text: CellStyle; amount: CellStyle }> {
  function aligned(horizontal: Horizontal) {
    const text: CellStyle = { ...textStyle(horizontal), border: CELL_BORDER }
    // Must precede the return, where the amount style copies the text style together with its
    // fill.
    if (colour) text.fill = fillWith(colour)
    return { text, amount: { ...text, numFmt: SHEET_AMOUNT_FORMAT } }
  }
  return { left: aligned('left'), center: aligned('center'), right: aligned('right') }
}

/**
 * A font passed in replaces the default as a whole, so it must bring its own size.
 */
function textStyle(horizontal: Horizontal, font: CellStyle['font'] = { size: 10 }): CellStyle {
  return { font: { name: SHEET_FONT, ...font }, alignment: { horizontal, vertical: 'middle' } }
}
