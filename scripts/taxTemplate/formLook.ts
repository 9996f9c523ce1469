/*
 * Holds the look of the form: shared styles, the page set-up of a sheet, and the styles of a line.
 * `addSheet` comes first, as it creates the sheet with its widths, heights and title; `put` then
 * writes value and style together, for the title as for the cells that callers add.
 * `getLineStyles` derives a line's look from its label, number and sum alone.
 */
import type { Alignment, CellValue, Style, Workbook, Worksheet } from '@cj-tech-master/excelts'
import { FIRST_AMOUNT_ROW } from '../../main/services/reporting/tax/amountFormulas.ts'
import type { FormLine } from './formLines.ts'

const FONT = { name: '宋体', size: 10 }
const THIN = { style: 'thin' } as const
const BORDER = { top: THIN, left: THIN, bottom: THIN, right: THIN }
const SHADE = { type: 'pattern', pattern: 'solid', fgColor: { argb: 'FFF3F4F6' } } as const
const A4 = 9
/**
 * The ending `_ ` leaves the width of a space between the amount and the right border.
 */
const AMOUNT_FORMAT = '#,##0.00_ '
/** The export writes 0 beside a heading. */
const HIDDEN_FORMAT = ';;;'

const align = (horizontal: Alignment['horizontal'], more?: Partial<Alignment>): Partial<Alignment> => ({
  horizontal,
  vertical: 'middle',
  ...more,
})

export const CAPTION: Partial<Style> = { font: FONT, alignment: align('right') }
export const IDENTITY: Partial<Style> = { font: FONT, alignment: align('left', { shrinkToFit: true }) }
export const WARNING: Partial<Style> = {
  font: { ...FONT, color: { argb: 'FFB42A21' } },
  alignment: align('left'),
}
export const HEAD: Partial<Style> = {
  font: { ...FONT, bold: true },
  alignment: align('center'),
  border: BORDER,
  fill: SHADE,
}

/** One A4 page with its title. `widths` are those from column B on; A is a margin. */
export function addSheet(
  workbook: Workbook,
  name: string,
  {
    widths,
    rowHeight,
    lastRow,
    landscape = false,
  }: { widths: number[]; rowHeight: number; lastRow: number; landscape?: boolean },
): Worksheet {
  // Eight widths from B on end at column I, four at E. One letter is computed, so the sheet can't
  // go beyond Z.
  const lastColumn = String.fromCharCode('A'.charCodeAt(0) + widths.length)
  const sheet = workbook.addWorksheet(name, {
    views: [{ state: 'frozen', ySplit: FIRST_AMOUNT_ROW - 1, showGridLines: false }],
    pageSetup: {
      paperSize: A4,
      orientation: landscape ? 'landscape' : 'portrait',
      fitToPage: true,
      // Else LibreOffice keeps room for the whole length of a client's name, and prints all of the sheet small.
      printArea: `A1:${lastColumn}${lastRow}`,
      horizontalCentered: true,
      margins: { left: 0.5, right: 0.5, top: 0.7, bottom: 0.7, header: 0.3, footer: 0.3 },
    },
  })
  sheet.columns = [1, ...widths].map((width) => ({ width }))
  // Covers the rows up to `lastRow` only, the same limit as the print area; a longer list of lines
  // needs a higher one.
  for (let row = 1; row <= lastRow; row++) sheet.getRow(row).height = row === 1 ? 34 : rowHeight
  put(sheet, `B1:${lastColumn}1`, name, {
    font: { ...FONT, size: 18, bold: true },
    alignment: align('center'),
  })
  put(sheet, 'B2', '民间非营利组织', { font: FONT, alignment: align('left') })
  put(sheet, `${lastColumn}2`, '单位：元', CAPTION)
  return sheet
}

/** Into a cell, or into a range that becomes one cell. */
export function put(sheet: Worksheet, range: string, value: CellValue, style: Partial<Style>): void {
  // Of a range such as C3:E3, the first cell carries value and style for the whole once it is
  // merged.
  const cell = sheet.getCell(range.split(':')[0]!)
  cell.value = value
  cell.style = style
  if (range.includes(':')) sheet.mergeCells(range)
}

export function getLineStyles({ label, number, sum }: FormLine) {
  // Headings, grand totals and lines that begin like "三、" stand at the margin in bold. A subtotal
  // such as 流动资产合计 is bold through its sum, but indented.
  const isOutermost = number === undefined || label.includes('总计') || /^.、/.test(label)
  const base = {
    font: { ...FONT, bold: isOutermost || sum !== undefined },
    border: BORDER,
    ...(sum && { fill: SHADE }),
  }
  // The number's plain font comes after the spread of `base`, and so undoes the bold of sum lines.
  return {
    label: { ...base, alignment: align('left', { indent: isOutermost ? 0 : 1 }) },
    number: { ...base, font: FONT, alignment: align('center') },
    // Too wide an amount would show as ####.
    amount: {
      ...base,
      alignment: align('right', { shrinkToFit: true }),
      numFmt: number === undefined ? HIDDEN_FORMAT : AMOUNT_FORMAT,
    },
  }
}
