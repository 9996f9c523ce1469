import { sanitizePathSegment } from '../../../files/fileIntegrity.ts'
import { cutText, toOneLine } from '../../exports/exportNames.ts'
import type { ExportCell, ExportColumn, ExportHeading } from './exportTable.ts'

// What a spreadsheet and a PDF show alike.

export const UNTITLED = '账簿导出'

const AMOUNT_FORMAT = new Intl.NumberFormat('zh-CN', { minimumFractionDigits: 2, maximumFractionDigits: 2 })

export function getDisplayTitle({ title }: ExportHeading): string {
  return toOneLine(title) || UNTITLED
}

export function getColumnLabel({ label }: ExportColumn, index: number): string {
  return toOneLine(label) || `列${index + 1}`
}

export function formatCellValue({ value, isAmount }: ExportCell): string {
  if (typeof value === 'string') return value
  // One side of every entry is zero.
  if (isAmount) return value === 0 ? '0.00' : AMOUNT_FORMAT.format(value)
  return String(value)
}

export function getColumnAlignment(column: ExportColumn | undefined, cell: ExportCell) {
  return column?.align ?? (cell.isAmount ? 'right' : 'left')
}

/** A Chinese character takes the room of two letters. */
export function measureDisplayWidth(text: string): number {
  let width = text.length
  for (let index = 0; index < text.length; index++) {
    const code = text.charCodeAt(index)
    // A rare character takes two places of the text, and has been counted twice by that.
    if (code > 255 && (code < 0xd800 || code > 0xdfff)) width++
  }
  return width
}

export function buildDefaultBookExportFileName(heading: ExportHeading): string {
  const title = getDisplayTitle(heading)
  const labels = [heading.subjectLabel, heading.periodLabel].map(toOneLine).filter(Boolean)
  const subtitle = toOneLine(heading.subtitle) || labels.join('-') || title
  const name = sanitizePathSegment(subtitle === title ? title : `${title}-${subtitle}`, UNTITLED)
  return `${cutText(name, 120)}.${heading.format}`
}
