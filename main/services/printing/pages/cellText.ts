/*
 * Turns cell values into the text that is printed and weighs that text for the column widths and
 * the row estimate. It also decides which cells may shrink their text and how far subject codes
 * and names are indented.
 */
import type { TableCell, TableColumn } from '../../../../shared/contracts/table.ts'
import { amountText } from '../../../../shared/money.ts'

const FIT_TEXT_COLUMN_KEYS = ['summary', 'subject_name']
const INDENT_COLUMN_KEYS = ['subject_code', 'subject_name']

/** Yuan as they are printed: 1234.5 is "1,234.50". */
export function formatAmount(yuan: number, options?: { grouped: boolean }): string {
  // Math.round takes halves upwards, so the sign is set aside first: -0.125 yuan becomes -13
  // cents, just as 0.125 becomes 13.
  return amountText(Math.sign(yuan) * Math.round(Math.abs(yuan) * 100), options)
}

export function formatCellValue({ value, isAmount }: TableCell, options?: { grouped: boolean }): string {
  return typeof value === 'number' && isAmount ? formatAmount(value, options) : String(value ?? '')
}

/** How wide a text is beside others, without knowing the font. */
export function measureTextUnits(text: string): number {
  let units = 0
  // Commas and points count 1.6 like a wide character, so "1,234.50" weighs 6 * 0.9 + 2 * 1.6 =
  // 8.6.
  for (const character of text) {
    if (character >= '0' && character <= '9') units += 0.9
    else if ((character >= 'A' && character <= 'Z') || (character >= 'a' && character <= 'z')) units += 0.75
    else units += character === ' ' ? 0.45 : 1.6
  }
  return units
}

export function isFitCell(cell: TableCell, column: TableColumn): boolean {
  return cell.fitMode === 'wrap-shrink' || FIT_TEXT_COLUMN_KEYS.includes(column.key)
}

export function countLevelsBelowTop({ indentLevel = 1 }: TableCell): number {
  // Level 3 gives two steps; level 1, 0 or none gives no indent.
  return Math.max(0, indentLevel - 1)
}

/** The full-width blanks before a subject's code or name. */
export function countIndent(cell: TableCell, column: TableColumn): number {
  return INDENT_COLUMN_KEYS.includes(column.key) ? countLevelsBelowTop(cell) : 0
}
