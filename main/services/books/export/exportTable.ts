import type { BookExportFormat } from '../../../../shared/contracts/requests/book.ts'
import type { TableColumn } from '../../../../shared/contracts/table.ts'
import { fieldsOf } from '../../../../shared/isRecord.ts'
import { invalid } from '../../../runtime/commandError.ts'

/** What the file's name and the lines above the table are made of. */
export interface ExportHeading {
  title: string
  subtitle?: string
  ledgerName: string
  subjectLabel: string
  periodLabel: string
  format: BookExportFormat
}

export interface ExportTable extends ExportHeading {
  columns: ExportColumn[]
  rows: ExportCell[][]
}

export type ExportColumn = Pick<TableColumn, 'label' | 'align'>

/** An amount is in yuan. */
export interface ExportCell {
  value: string | number
  isAmount: boolean
}

const ALIGNMENTS = ['left', 'center', 'right'] as const

export function assertExportable({ title, columns }: Record<string, unknown>): void {
  if (typeof title !== 'string' || !title.trim()) throw invalid('导出标题不能为空')
  if (!Array.isArray(columns) || columns.length === 0) throw invalid('导出列不能为空')
}

export function readExportHeading(payload: Record<string, unknown>): ExportHeading {
  return {
    title: toText(payload.title).trim(),
    subtitle: toText(payload.subtitle).trim() || undefined,
    ledgerName: toText(payload.ledgerName).trim(),
    subjectLabel: toText(payload.subjectLabel),
    periodLabel: toText(payload.periodLabel),
    format: payload.format === 'xlsx' ? 'xlsx' : 'pdf',
  }
}

/** Keeps what a file shows. Keys, row types and indents serve the screen and paper alone. */
export function normalizeBookQueryExportPayload(payload: Record<string, unknown>): ExportTable {
  return {
    ...readExportHeading(payload),
    columns: mapRecords(payload.columns, ({ label, align }) => ({
      label: toText(label),
      align: ALIGNMENTS.find((known) => known === align),
    })),
    rows: mapRecords(payload.rows, ({ cells }) => mapRecords(cells, toCell)),
  }
}

/** Handed on as it is, a record would become a formula or a link in a spreadsheet. */
function toCell({ value, isAmount }: Record<string, unknown>): ExportCell {
  return { value: Number.isFinite(value) ? (value as number) : toText(value), isAmount: isAmount === true }
}

function toText(value: unknown): string {
  if (value == null) return ''
  return typeof value === 'object' ? JSON.stringify(value) : String(value)
}

function mapRecords<Item>(list: unknown, read: (fields: Record<string, unknown>) => Item): Item[] {
  return Array.isArray(list) ? list.map((item) => read(fieldsOf(item))) : []
}
