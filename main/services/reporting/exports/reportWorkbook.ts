import type { Style, Worksheet } from '@cj-tech-master/excelts'
import type { ReportSnapshotDetail } from '../../../../shared/contracts/requests/report.ts'
import type { TableCell } from '../../../../shared/contracts/table.ts'
import {
  buildTotalsBlock,
  cellText,
  hasTables,
  listReportBlocks,
  listSectionHeaders,
  type ReportBlock,
} from '../../../../shared/reporting/reportBody.ts'
import {
  holdsAmount,
  type ReportRenderOptions,
  resolveRowHighlightKindByLabel,
} from '../../../../shared/reporting/reportTablePresentation.ts'
import { writeUserFile } from '../../../files/userFile.ts'
import type { UserData } from '../../../runtime/runtimeContext.ts'
import {
  CELL_BORDER,
  fillWith,
  HIGHLIGHT_COLOURS,
  SHEET_AMOUNT_FORMAT,
  SHEET_FONT,
} from '../../exports/exportLook.ts'
import { sanitizeWorksheetName, toOneLine } from '../../exports/exportNames.ts'
import { planSpreadPageSetup } from '../../exports/sheetPageSetup.ts'
import { describeReportHeading, REPORT_EXPORT_FALLBACK_NAME } from './reportHeading.ts'

const HEADING_FONT = { name: SHEET_FONT, size: 11, bold: true }
const LINE_FONT = { name: SHEET_FONT, size: 10 }
const DEFAULT_FONT_SIZE = 11
const LABEL_WIDTH = 42
const AMOUNT_WIDTH = 18
const CENTRED = { horizontal: 'center', vertical: 'middle' } as const
const SECTION_COLOUR = 'f3f4f6'
const HEAD_ROWS = 4
/** In a row of the usual height the large letters would touch the client's name below them. */
const TITLE_HEIGHT = 24

type Heading = ReturnType<typeof describeReportHeading>

/** Writes a stored statement as a workbook of one sheet, with its amounts as numbers of yuan. */
export async function writeReportSnapshotExcel(
  runtime: UserData,
  filePath: string,
  detail: ReportSnapshotDetail,
  renderOptions?: ReportRenderOptions,
): Promise<string> {
  const heading = describeReportHeading(detail)
  const blocks = listReportBlocks(detail, renderOptions)
  const headers = hasTables(detail.content)
    ? blocks[0]!.headers.map(nameColumn)
    : listSectionHeaders(detail.content)
  const widths = headers.map((_, index) => getColumnWidth(index))

  const { Workbook } = await import('@cj-tech-master/excelts')
  const workbook = new Workbook()
  const sheet = workbook.addWorksheet(sanitizeWorksheetName(heading.title, REPORT_EXPORT_FALLBACK_NAME), {
    views: [{ state: 'frozen', ySplit: HEAD_ROWS }],
    pageSetup: planSpreadPageSetup(widths, HEAD_ROWS),
  })
  sheet.columns = widths.map((width) => ({ width }))
  addHead(sheet, heading, headers)
  if (sheet.pageSetup.printTitlesColumn) nameRightSheets(sheet, heading)
  addBlocks(sheet, blocks, headers.length)
  if (!hasTables(detail.content)) addTotals(sheet, buildTotalsBlock(detail.content), headers.length)
  await writeUserFile(runtime, filePath, await workbook.xlsx.writeBuffer())
  return filePath
}

function nameColumn(label: string, index: number): string {
  return toOneLine(label) || (index === 0 ? '项目' : `列${index + 1}`)
}

function addHead(sheet: Worksheet, heading: Heading, headers: string[]): void {
  const width = headers.length
  addWideLine(sheet, heading.title, width, {
    font: { name: SHEET_FONT, size: 16, bold: true },
    alignment: CENTRED,
  })
  sheet.getRow(1).height = TITLE_HEIGHT
  addParticulars(sheet, heading, Math.max(width, 2))
  addWideLine(sheet, heading.period, width, { alignment: CENTRED })

  const row = sheet.addRow(headers)
  const wraps = (header: string, index: number) =>
    header.includes('\n') || isTooWide(header, HEADING_FONT.size, getColumnWidth(index))
  row.height = headers.some(wraps) ? 40 : 24
  row.eachCell((cell) => {
    cell.style = { font: HEADING_FONT, alignment: { ...CENTRED, wrapText: true }, border: CELL_BORDER }
  })
}

/** The client's name runs on through the empty cells beside it, but the unit would cut it off. */
function addParticulars(sheet: Worksheet, { ledger, unit }: Heading, unitColumn: number): void {
  const row = sheet.addRow([ledger])
  row.getCell(unitColumn).value = unit
  const room = LABEL_WIDTH + (unitColumn - 2) * AMOUNT_WIDTH
  if (isTooWide(ledger, DEFAULT_FONT_SIZE, room)) row.getCell(1).alignment = { shrinkToFit: true }
}

/** Title and period are merged over all columns, so they print on the left of two sheets only. "&A" is the title. */
function nameRightSheets(sheet: Worksheet, { period }: Heading): void {
  Object.assign(sheet.headerFooter, { differentOddEven: true, evenHeader: `&C&A  ${period}` })
}

function addBlocks(sheet: Worksheet, blocks: ReportBlock[], width: number): void {
  let lastTitle = ''
  for (const { title = '', rows } of blocks.filter((block) => block.rows.length > 0)) {
    if (title !== lastTitle) {
      addWideLine(sheet, title, width, {
        font: HEADING_FONT,
        border: CELL_BORDER,
        fill: fillWith(SECTION_COLOUR),
      })
    }
    lastTitle = title
    for (const cells of rows) addLine(sheet, cells, width)
  }
}

function addTotals(sheet: Worksheet, { title, rows }: Required<ReportBlock>, width: number): void {
  sheet.addRow([])
  addWideLine(sheet, title, width, { font: HEADING_FONT })
  const gap = Array.from({ length: width - 2 }, () => ({ value: null }))
  for (const cells of rows) addLine(sheet, cells.toSpliced(1, 0, ...gap), width)
}

function addWideLine(sheet: Worksheet, text: string, width: number, style: Partial<Style>): void {
  const row = sheet.addRow([toSheetValue({ value: text })])
  row.getCell(1).style = style
  // The other cells take the style of the first, and with it its border.
  if (width > 1) sheet.mergeCells(row.number, 1, row.number, width)
}

function addLine(sheet: Worksheet, cells: TableCell[], width: number): void {
  const highlight = resolveRowHighlightKindByLabel(cellText(cells[0]))
  const row = sheet.addRow([])
  for (let index = 0; index < Math.max(width, cells.length); index++) {
    const source = cells[index] ?? { value: null }
    const cell = row.getCell(index + 1)
    const value = toSheetValue(source)
    // The cell beside it would cut off a long label, as on the right side of a balance sheet.
    const shrinks = typeof value === 'string' && isTooWide(value, LINE_FONT.size, getColumnWidth(index))
    cell.value = value
    cell.style = {
      font: LINE_FONT,
      alignment: {
        horizontal: index === 0 ? 'left' : 'right',
        vertical: 'middle',
        ...(shrinks && { shrinkToFit: true }),
      },
      border: CELL_BORDER,
      ...(highlight && { fill: fillWith(HIGHLIGHT_COLOURS[highlight]) }),
      ...(holdsAmount(source) && { numFmt: SHEET_AMOUNT_FORMAT }),
    }
  }
}

function getColumnWidth(index: number): number {
  return index === 0 ? LABEL_WIDTH : AMOUNT_WIDTH
}

/** Widths count digits of about five points; a Chinese character is as wide as its font is high. */
function isTooWide(text: string, fontSize: number, width: number): boolean {
  return text.length * fontSize > width * 5
}

/** A content from a backup may hold anything, and a record would be taken for a formula or a link. */
function toSheetValue(cell: TableCell): string | number {
  if (holdsAmount(cell)) return cell.value / 100
  return typeof cell.value === 'number' ? cell.value : cellText(cell)
}
