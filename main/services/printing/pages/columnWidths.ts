import type { PrintPreviewSettings } from '../../../../shared/contracts/requests/print.ts'
import type { TableCell, TableColumn } from '../../../../shared/contracts/table.ts'
import type { PrintTableSegment } from '../printDocument.ts'
import { PAPER_MM, PRESETS } from '../printSettings.ts'
import { countIndent, countLevelsBelowTop, formatCellValue, isFitCell, measureTextUnits } from './cellText.ts'
import { TABLE_FONT_SIZE_PX } from './sheetStyle.ts'

type Table = Pick<PrintTableSegment, 'columns' | 'rows'>

const PX_PER_MM = 96 / 25.4
const INDENT_UNITS = 1.6
/** An amount, a date, a code or a voucher's number: nobody can read one that is broken. */
const FIGURE = /^(?:[\w.,-]*\d[\w.,-]*|\S{1,2}-\d+)$/
const LONGEST_FIGURE = 32
/** The characters that a line of words keeps: the first of these that the paper has room for. */
const WORD_LINE_LENGTHS = [8, 6, 4, 3, 2]
/** The characters after which a heading may wrap. It stands once on a sheet, and the labels beside it in every row. */
const HEADING_LINE_LENGTH = { aboveAmounts: 2, aboveWords: 4 }

/** Each column's share of the table in percent, by its widest text. */
export function buildColumnShares(
  { columns, rows }: Table,
  weighCell: (cell: TableCell) => number,
): number[] {
  const weights = columns.map(({ label, align }, index) =>
    rows.reduce(
      (widest, { cells }) => (cells[index] ? Math.max(widest, weighCell(cells[index])) : widest),
      Math.max(measureTextUnits(label), align === 'right' ? 7 : 6),
    ),
  )
  const total = sum(weights)
  return weights.map((weight) => (weight / total) * 100)
}

/**
 * The widths, in percent, that all pages of a table take. One long summary would squeeze the other columns to nothing:
 * those get what they need from the widest ones.
 */
export function buildTableColumnWidths(table: Table, settings: PrintPreviewSettings): number[] {
  const shares = buildColumnShares(
    table,
    (cell) => measureTextUnits(formatCellValue(cell)) + INDENT_UNITS * countLevelsBelowTop(cell),
  )
  return raiseToLeast(shares, listLeastShares(table, settings)).map((share) => Number(share.toFixed(3)))
}

function listLeastShares(table: Table, settings: PrintPreviewSettings): number[] {
  const textMm = PAPER_MM[settings.orientation].width - 2 * PRESETS.margin[settings.marginPreset].paddingXMm
  const scale = settings.scalePercent / 100
  const tablePx = (textMm * PX_PER_MM) / scale
  // A border stays one dot wide at every scale.
  const framePx = 2 * PRESETS.density[settings.densityPreset].cellPaddingXPx + 2 / scale
  const texts = table.columns.map((column, index) => measureColumn(table, column, index))

  let shares: number[] = []
  for (const lineLength of WORD_LINE_LENGTHS) {
    const widthsEm = texts.map(({ figureEm, wordsEm }) => Math.max(figureEm, Math.min(wordsEm, lineLength)))
    shares = widthsEm.map((em) => ((em * TABLE_FONT_SIZE_PX + framePx) / tablePx) * 100)
    if (sum(shares) <= 100) break
  }
  return shares
}

/** The widest figure of a column, and the widest of its other texts. */
function measureColumn({ rows }: Table, column: TableColumn, index: number) {
  let figureEm = 0
  const hasAmounts = rows.some(({ cells }) => cells[index]?.isAmount)
  let wordsEm = Math.min(
    measureEm(column.label),
    HEADING_LINE_LENGTH[hasAmounts ? 'aboveAmounts' : 'aboveWords'],
  )
  for (const { cells } of rows) {
    const cell = cells[index]
    if (!cell) continue
    const text = formatCellValue(cell)
    const em = measureEm(text) + countIndent(cell, column)
    if (!isFitCell(cell, column) && text.length <= LONGEST_FIGURE && FIGURE.test(text))
      figureEm = Math.max(figureEm, em)
    else wordsEm = Math.max(wordsEm, em)
  }
  return { figureEm, wordsEm }
}

/** By the widest of the usual fonts, for pages are also made where no browser can be asked. */
function measureEm(text: string): number {
  let em = 0
  for (const character of text) {
    if (character === ',' || character === '.') em += 0.32
    else if (character === '-') em += 0.44
    else if (character <= '9') em += 0.64
    else em += character <= '~' ? 0.76 : 1
  }
  return em
}

/** On paper that is too narrow even so, the longest figures break: a narrow column has nothing to give. */
function raiseToLeast(shares: number[], least: number[]): number[] {
  if (shares.every((share, index) => share >= least[index]!)) return shares
  return sum(least) >= 100 ? cutWidest(least) : cutWidest(shares, least)
}

/** Cuts the widest columns down to one level, until all together fill the table with their least shares. */
function cutWidest(shares: number[], least: number[] = []): number[] {
  const cutTo = (level: number) =>
    shares.map((share, index) => Math.max(least[index] ?? 0, Math.min(share, level)))
  let [low, high] = [0, 100]
  while (high - low > 1e-6) {
    const level = (low + high) / 2
    if (sum(cutTo(level)) > 100) high = level
    else low = level
  }
  return cutTo(low)
}

function sum(values: number[]): number {
  return values.reduce((total, value) => total + value, 0)
}
