/*
 * Turns one segment of table rows into the HTML of a page. Column labels, rows and a header are
 * built as strings, joined into one table and wrapped as a section. A statement has its header
 * above the table, a book has it in the table's head, where the browser repeats it on further
 * sheets. Cell text is escaped before any markup or entity is added to it, and that order has to
 * stay.
 */
import type { TableCell, TableColumn, TableRow } from '../../../../shared/contracts/table.ts'
import { escapeHtml } from '../../../../shared/escapeHtml.ts'
import { resolveRowHighlightKindByLabel } from '../../../../shared/reporting/reportTablePresentation.ts'
import type { PrintTableSegment } from '../printDocument.ts'
import { countIndent, formatCellValue, isFitCell } from './cellText.ts'
import { wrapFitText } from './fitText.ts'
import { buildColumnGroup, buildSection, textElement } from './markup.ts'

/** One page of a statement or a book, with all the rows that the segment holds. The widths are in percent. */
export function buildTableSegmentHtml(
  segment: PrintTableSegment,
  pageBreak: boolean,
  columnWidths: readonly number[],
): string {
  // The mode decides three things together: where the header stands, what the table's head
  // contains, and which kind of section wraps the page. The stylesheet treats a book's section
  // differently, so these must not drift apart.
  const isBook = segment.headerMode === 'book'
  const labels = segment.columns.map(({ label }) => textElement('th', label)).join('')
  const head = isBook
    ? `${buildBookRepeatedHeaderHtml(segment)}<tr class="print-book-thead-column-row">${labels}</tr>`
    : `<tr>${labels}</tr>`
  const body = segment.rows.map((row) => buildRow(row, segment.columns)).join('')
  const table = `<table class="print-table">${buildColumnGroup(columnWidths)}<thead>${head}</thead><tbody>${body}</tbody></table>`
  const content = `<div class="print-document">${isBook ? '' : buildStatementHeader(segment)}${table}</div>`
  return buildSection(content, { isBook, pageBreak })
}

/**
 * An absent period gives an empty string and an absent or empty unit falls back to 元. The two
 * headers treat the empty period differently.
 */
function describeTable({ ledgerName, periodLabel, unitLabel }: PrintTableSegment) {
  return {
    ledger: `编制单位：${ledgerName}`,
    period: periodLabel ? `会计期间：${periodLabel}` : '',
    unit: `单位：${unitLabel || '元'}`,
  }
}

function buildStatementHeader(segment: PrintTableSegment): string {
  const { ledger, period, unit } = describeTable(segment)
  // Empty lines are dropped here, so without a period the unit moves up to second place. The style
  // lays the lines out in three columns, and a fourth line starts a new row.
  const lines = [ledger, period, unit, ...(segment.metaLines ?? [])].filter(Boolean)
  const meta = lines.map((line) => textElement('span', line)).join('')
  return `${textElement('h1', segment.title)}<div class="print-meta">${meta}</div>`
}

/** Inside the table's head, so that a sheet to which a page runs over says which book it belongs to. */
function buildBookRepeatedHeaderHtml(segment: PrintTableSegment): string {
  const { ledger, period, unit } = describeTable(segment)
  // Nothing is filtered out, unlike in a statement's header: the unit stays the third entry, with
  // its own alignment class, even when the period is empty.
  const meta = [
    textElement('span', ledger, 'print-meta-left'),
    textElement('span', period, 'print-meta-center'),
    textElement('span', unit, 'print-meta-right'),
  ].join('')
  // The header cell spans the whole table, and a segment without columns still gets a span of 1.
  return [
    '<tr class="print-book-repeat-header">',
    `<th class="print-book-repeat-header-cell" colspan="${Math.max(1, segment.columns.length)}">`,
    buildBookTitle(segment),
    `<div class="print-meta print-meta-book print-book-thead-meta">${meta}</div>`,
    '</th></tr>',
  ].join('')
}

/**
 * Side lines take precedence: when there are any, the subject is not shown, and an empty spacer
 * opposite them keeps the title in the middle. Otherwise the subject stands beside the title, or
 * the title is centred alone.
 */
function buildBookTitle({ title, titleMetaLines, subjectLabel }: PrintTableSegment): string {
  if (titleMetaLines?.length) {
    const lines = titleMetaLines.map((line) => textElement('span', line, 'print-book-title-side-line'))
    return [
      '<div class="print-book-header-row">',
      `<div class="print-book-title-side">${lines.join('')}</div>`,
      textElement('h1', title, 'print-book-title-center'),
      '<div class="print-book-title-spacer" aria-hidden="true"></div>',
      '</div>',
    ].join('')
  }
  const titleSpan = textElement('span', title, 'print-book-title')
  return subjectLabel
    ? `<div class="print-book-thead-title-row">${titleSpan}${textElement('span', subjectLabel, 'print-book-subject')}</div>`
    : `<div class="print-book-thead-title-row print-book-thead-title-row--centered">${titleSpan}</div>`
}

function buildRow(row: TableRow, columns: readonly TableColumn[]): string {
  const highlight = resolvePrintRowHighlightKind(row)
  const cells = row.cells.map((cell, index) => buildCell(cell, columns[index])).join('')
  return `<tr data-row-key="${escapeHtml(row.key)}" class="${highlight ? `print-row-${highlight}` : ''}">${cells}</tr>`
}

/**
 * An explicit row type wins over the label. Other rows are judged by their first cell, and only if
 * it holds a string; a number or a row without cells gets no highlight.
 */
function resolvePrintRowHighlightKind({ rowType, cells }: TableRow): 'total' | 'subtotal' | undefined {
  if (rowType === 'subtotal' || rowType === 'total') return rowType
  const label = cells[0]?.value
  return typeof label === 'string' ? resolveRowHighlightKindByLabel(label) : undefined
}

/**
 * The column's alignment comes before the cell's own nature. A cell beyond the last column is
 * still printed, without indent or fitting, amounts to the right and the rest to the left.
 */
function buildCell(cell: TableCell, column: TableColumn | undefined): string {
  const align = `align-${column?.align ?? (cell.isAmount ? 'right' : 'left')}`
  if (!column) return textElement('td', formatCellValue(cell), align)
  const className = escapeHtml(isFitCell(cell, column) ? `${align} print-fit-cell` : align)
  return `<td class="${className}">${formatTableCellContent(cell, column)}</td>`
}

function formatTableCellContent(cell: TableCell, column: TableColumn): string {
  const text = formatCellValue(cell)
  // Indents are added after escaping, so their entities survive: `A<B` with an indent of 1 becomes
  // `&#12288;A&lt;B`. An empty cell gets a non-breaking space and is not wrapped for fitting.
  const html = '&#12288;'.repeat(countIndent(cell, column)) + (escapeHtml(text) || '&nbsp;')
  return text && isFitCell(cell, column) ? wrapFitText('print-fit-text', html) : html
}
