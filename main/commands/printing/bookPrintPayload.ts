/*
 * Turns an unchecked book payload into a typed table for printing. Columns, rows and cells go
 * through the same two steps: `readRecords` insists on a list of objects, then a reader for that
 * level picks the known fields. Wrong structure or text is refused with the field's name, while
 * unknown choices of style become undefined.
 */
import type { BookPrintPayload } from '../../../shared/contracts/requests/print.ts'
import type { TableCell, TableColumn, TableRow } from '../../../shared/contracts/table.ts'
import { type Fields, isRecord } from '../../../shared/isRecord.ts'
import { invalid } from '../../runtime/commandError.ts'
import { readLedgerId } from '../framework/payloadFields.ts'
import { normalizeOptionalStringField, normalizeStringArray } from '../framework/payloadNormalizers.ts'

const MAX_INDENT_LEVEL = 20

/** A book's table as it was sent. Unlike an export it keeps the kinds of its rows and their indents. */
export function readBookPrintPayload(fields: Fields): BookPrintPayload {
  const optionalText = (field: string) => normalizeOptionalStringField(fields[field], field)
  return {
    type: 'book',
    ledgerId: readLedgerId(fields),
    bookType: optionalText('bookType'),
    columns: readRecords(fields.columns, 'columns').map(readColumn),
    rows: readRecords(fields.rows, 'rows').map(readRow),
    title: readText(fields.title, 'title'),
    subtitle: optionalText('subtitle'),
    ledgerName: optionalText('ledgerName'),
    periodLabel: optionalText('periodLabel'),
    subjectLabel: optionalText('subjectLabel'),
    titleMetaLines: normalizeStringArray(fields.titleMetaLines ?? [], 'titleMetaLines'),
  }
}

function readColumn({ key, label, align }: Fields, index: number): TableColumn {
  return {
    key: readText(key ?? '', `columns[${index}].key`),
    label: readText(label, `columns[${index}].label`),
    align: align === 'left' || align === 'center' || align === 'right' ? align : undefined,
  }
}

/**
 * A row without a key gets its position counted from one: the row at index 0 becomes "1".
 */
function readRow({ key, rowType, cells }: Fields, index: number): TableRow {
  const field = `rows[${index}]`
  return {
    key: readText(key ?? index + 1, `${field}.key`),
    rowType: rowType === 'data' || rowType === 'subtotal' || rowType === 'total' ? rowType : undefined,
    cells: readRecords(cells, `${field}.cells`).map((cell) => readCell(cell, `${field}.cells`)),
  }
}

/**
 * Null and missing values both become null, and a finite number stays a number. NaN falls through
 * to `readText`, which refuses it. An indent loses its fraction and is capped: 2.7 gives 2, 1e9
 * gives 20.
 */
function readCell({ value, isAmount, indentLevel, fitMode }: Fields, field: string): TableCell {
  return {
    value: value == null ? null : Number.isFinite(value) ? (value as number) : readText(value, field),
    isAmount: isAmount === true || undefined,
    indentLevel: Number.isFinite(indentLevel)
      ? Math.min(Math.trunc(indentLevel as number), MAX_INDENT_LEVEL)
      : undefined,
    fitMode: fitMode === 'wrap-shrink' ? fitMode : undefined,
  }
}

/**
 * An empty list passes; a missing one does not.
 */
function readRecords(value: unknown, field: string): Fields[] {
  if (!Array.isArray(value) || !value.every(isRecord)) throw invalid(`${field} 必须为对象数组`, { field })
  return value
}

/**
 * Numbers are turned into text, so 12 becomes "12"; booleans, NaN and infinities are refused.
 */
function readText(value: unknown, field: string): string {
  if (typeof value !== 'string' && !Number.isFinite(value))
    throw invalid(`${field} 必须为文本或数字`, { field })
  return String(value)
}
