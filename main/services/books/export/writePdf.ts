import type { Writable } from 'node:stream'
import { finished } from 'node:stream/promises'
import { setImmediate } from 'node:timers/promises'
import type { Font } from 'fontkit'
import PDFDocument from 'pdfkit'
import { toOneLine } from '../../exports/exportNames.ts'
import { layOutByCharacter } from './characterRuns.ts'
import { findCjkFont } from './cjkFont.ts'
import type { ExportCell, ExportTable } from './exportTable.ts'
import { formatCellValue, getColumnAlignment, getColumnLabel, getDisplayTitle } from './exportTexts.ts'
import { buildPdfLayout, CELL_PADDING, mustStayWhole, type PdfLayout } from './pdfLayout.ts'

type Align = 'left' | 'center' | 'right'

interface Box {
  left: number
  top: number
  width: number
}

const MARGIN = 36
const TEXT_TOP = 5
const LABEL_GAP = 12
const CUT_MARK = '…'
const MOST_PORTRAIT_COLUMNS = 8

/** A4 pages, each with the heading and the column labels above a ruled grid. */
export async function writeBookExportPdf(
  stream: Writable,
  table: ExportTable,
  findFont: () => Promise<Font | undefined> = findCjkFont,
): Promise<void> {
  const font = await findFont()
  if (!font && needsCjkFont(table)) throw new Error('未找到可用的中文字体，无法导出 PDF')
  const orientation = table.columns.length > MOST_PORTRAIT_COLUMNS ? 'landscape' : 'portrait'
  const document = new PDFDocument({ size: 'A4', layout: orientation, margin: MARGIN })
  if (font) layOutByCharacter(document.font(font as unknown as PDFKit.Mixins.PDFFontSource))
  document.fontSize(1)
  const layout = await buildPdfLayout(table, contentWidthOf(document), (text) => document.widthOfString(text))

  document.pipe(stream)
  let top = drawPageHead(document, table, layout)
  for (const cells of table.rows) {
    if (top > document.page.height - 2 * MARGIN) {
      await setImmediate()
      if (stream.destroyed) break
      top = drawPageHead(document.addPage(), table, layout)
    }
    drawBodyRow(document, table, layout, cells, top)
    top += layout.rowHeight
  }
  document.end()
  await finished(stream)
}

/** The built-in font has Latin letters only, and would turn anything else into garbage. */
function needsCjkFont(table: ExportTable): boolean {
  const isWide = (text: string) => /[\u0100-\uffff]/.test(text)
  const heading = [getDisplayTitle(table), table.ledgerName, table.subjectLabel, table.periodLabel]
  return (
    [...heading, ...table.columns.map(getColumnLabel)].some(isWide) ||
    table.rows.some((cells) => cells.some(({ value }) => isWide(String(value))))
  )
}

/** Answers the top of the first body row. */
function drawPageHead(document: PDFKit.PDFDocument, table: ExportTable, layout: PdfLayout): number {
  const top = drawTitleBlock(document, table) + 6
  document.save().rect(MARGIN, top, contentWidthOf(document), layout.rowHeight).fill('#f3f4f6').restore()
  document.strokeColor('#111827')
  const labels = table.columns.map(getColumnLabel)
  for (const [index, box] of drawGrid(document, layout, labels.length, top).entries()) {
    const value = labels[index]!
    const look = { size: layout.headerFontSize, align: 'center' } as const
    drawCellText(document, value, box, look, () => mustStayWhole({ value, isAmount: false }, value))
  }
  return top + layout.rowHeight
}

/** Answers the height on the page at which the block ends. */
function drawTitleBlock(document: PDFKit.PDFDocument, table: ExportTable): number {
  const width = contentWidthOf(document)
  document
    .fontSize(18)
    .text(getDisplayTitle(table), MARGIN, MARGIN, { width, align: 'center' })
    .moveDown(0.25)
  document.fontSize(10).text(toOneLine(table.ledgerName), { width, align: 'center' }).moveDown(0.25)
  const top = document.y
  const [subject, period] = [toOneLine(table.subjectLabel), toOneLine(table.periodLabel)]
  // A subject with its auxiliary item is long, and gets all the room that the period leaves.
  const periodWidth = Math.min(subject ? width / 2 : width, document.widthOfString(period) + LABEL_GAP)
  const subjectWidth = period ? width - periodWidth : width
  // Wrapped, a long label would run into the table.
  drawWholeLine(document, subject, { left: MARGIN, top, width: subjectWidth }, 10, 'left')
  drawWholeLine(document, period, { left: MARGIN + subjectWidth, top, width: periodWidth }, 10, 'right')
  return top + 18
}

function drawBodyRow(
  document: PDFKit.PDFDocument,
  { columns }: ExportTable,
  layout: PdfLayout,
  cells: ExportCell[],
  top: number,
): void {
  for (const [index, box] of drawGrid(document, layout, cells.length, top).entries()) {
    const cell = cells[index]!
    const text = formatCellValue(cell)
    const look = { size: layout.bodyFontSize, align: getColumnAlignment(columns[index], cell) }
    drawCellText(document, text, box, look, () => layout.keepsWhole[index]! && mustStayWhole(cell, text))
  }
}

/** Rules the cells of a row, and answers the box of each one's text. */
function drawGrid(document: PDFKit.PDFDocument, layout: PdfLayout, cellCount: number, top: number): Box[] {
  let left = MARGIN
  const boxes = layout.columnWidths.slice(0, cellCount).map((width) => {
    document.rect(left, top, width, layout.rowHeight)
    const box = {
      left: left + CELL_PADDING,
      top: top + TEXT_TOP,
      width: Math.max(1, width - 2 * CELL_PADDING),
    }
    left += width
    return box
  })
  if (boxes.length > 0) document.stroke()
  return boxes
}

/** A row has room for one line. A wider text is drawn smaller when it must stay whole; else it is cut. */
function drawCellText(
  document: PDFKit.PDFDocument,
  text: string,
  box: Box,
  { size, align }: { size: number; align: Align },
  staysWhole: () => boolean,
): void {
  const line = text.replace(/[\t\r\n]+/g, ' ').trimEnd()
  const isWhole = document.fontSize(size).widthOfString(line) <= box.width || staysWhole()
  drawWholeLine(document, isWhole ? line : cutToWidth(document, line, box.width), box, size, align)
}

/** As many characters as fit before the mark, at the present size; the middle of a word or number will do. */
function cutToWidth(document: PDFKit.PDFDocument, text: string, width: number): string {
  let room = width - document.widthOfString(CUT_MARK)
  let kept = ''
  for (const character of text) {
    room -= document.widthOfString(character)
    if (room < 0) break
    kept += character
  }
  return kept + CUT_MARK
}

function drawWholeLine(
  document: PDFKit.PDFDocument,
  text: string,
  box: Box,
  size: number,
  align: Align,
): void {
  if (!text) return
  const width = document.fontSize(size).widthOfString(text)
  if (width > box.width) document.fontSize((size * box.width) / width)
  const room = Math.max(0, box.width - width)
  const indent = { left: 0, center: room / 2, right: room }[align]
  document.text(text, box.left + indent, box.top, { lineBreak: false })
}

function contentWidthOf(document: PDFKit.PDFDocument): number {
  return document.page.width - 2 * MARGIN
}
