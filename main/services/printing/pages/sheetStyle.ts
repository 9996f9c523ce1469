/*
 * Puts together one string of CSS for printed statements, books and vouchers when the module
 * loads. Paper sizes, the tables' text size and the highlight colours are filled in at that time.
 * Scale, margins, cell padding and row heights stay custom properties, which the preview sets on
 * its root element, so new settings need no new stylesheet. The class names are a contract with
 * the code that builds the markup; `print-row-total` is joined there from a prefix and a kind of
 * row. A voucher's bottom padding holds its signatures: a table gap of 10px makes it 34px, with
 * 10px above the 16px line and 8px below.
 */
import { HIGHLIGHT_COLOURS } from '../../exports/exportLook.ts'
import { PAPER_MM } from '../printSettings.ts'

/**
 * One number sets the text size of statement, book and voucher tables alike, while titles and the
 * lines around a table have sizes of their own. It is the size before zoom: at a scale of 0.8 the
 * 12px come out as 9.6px on the sheet. A larger value makes rows taller and so changes how many
 * fit on a page.
 */
export const TABLE_FONT_SIZE_PX = 12

/**
 * Makes one class for each orientation in PAPER_MM: an entry `portrait` of 210 by 297 would give
 * `.orientation-portrait` with `--paper-width: 210mm` and `--paper-height: 297mm`. The preview
 * puts that class on its list of pages and the sheets inherit both lengths, so turning the paper
 * is a change of class. The key enters the selector as it is and must equal the setting's value. A
 * sheet divides these lengths by the scale before zoom multiplies them again: at 0.8, 210mm are
 * laid out as 262.5mm and show as 210mm.
 */
const PAPER_RULES = Object.entries(PAPER_MM).map(
  ([orientation, { width, height }]) =>
    `.orientation-${orientation} { --paper-width: ${width}mm; --paper-height: ${height}mm; }`,
)

/** How sheets look. The measuring page and the preview must agree to the pixel, so both take these rules. */
export const SHEET_STYLE = `
:root { color-scheme: light; }
* { box-sizing: border-box; }
body {
  margin: 0;
  font-family: "Microsoft YaHei", "SimSun", sans-serif;
  color: #111827;
  background: #fff;
  -webkit-print-color-adjust: exact;
  print-color-adjust: exact;
}

${PAPER_RULES.join('\n')}
/* The scale shrinks what stands on the sheet; the sheet and its margins keep their size. */
.print-segment {
  zoom: var(--preview-scale);
  width: calc(var(--paper-width) / var(--preview-scale));
  min-height: calc(var(--paper-height) / var(--preview-scale));
  padding: calc(var(--preview-padding-y) / var(--preview-scale)) calc(var(--preview-padding-x) / var(--preview-scale));
  background: #fff;
  overflow-wrap: anywhere;
}
.print-segment, .voucher-sheet-inner { -webkit-box-decoration-break: clone; box-decoration-break: clone; }
.print-segment-book { break-inside: avoid; }
.page-break { break-after: page; }
/* The paper has its height anyway, and a rounded length could spill onto an empty sheet. */
@media print { .print-segment { min-height: 0; } }

.print-document h1, .voucher-title { margin: 0 0 10px; font-size: 20px; font-weight: 700; text-align: center; }
.print-meta, .voucher-meta, .voucher-sheet-footer {
  display: grid;
  grid-template-columns: minmax(0, 1fr) minmax(0, 1fr) auto;
  align-items: center;
  gap: 12px;
  font-size: 11px;
}
.print-meta { margin-bottom: 10px; }
:is(.print-meta, .voucher-sheet-footer) > * { overflow: hidden; text-overflow: ellipsis; white-space: nowrap; }
.align-left, .print-meta-left, .voucher-meta-left { text-align: left; }
.align-center, .print-meta-center, .voucher-meta-center { text-align: center; }
.align-right, .print-meta-right, .voucher-meta-right { text-align: right; }

.print-table, .voucher-table {
  width: 100%;
  border-collapse: collapse;
  table-layout: fixed;
  font-size: ${TABLE_FONT_SIZE_PX}px;
}
thead { display: table-header-group; }
th, td {
  border: 1px solid #111827;
  padding: var(--preview-cell-padding-y) var(--preview-cell-padding-x);
  vertical-align: middle;
}
th { white-space: pre-line; }
/* Only its leading blanks mark a sub-line of a statement. */
.print-segment:not(.print-segment-book) .print-table td { white-space: pre-wrap; }
.print-row-subtotal { background: #${HIGHLIGHT_COLOURS.subtotal}; }
.print-row-total { background: #${HIGHLIGHT_COLOURS.total}; }
/* A cell grows with its text, so nothing needs clipping; a clip in every row triples the time of a long PDF. */
.print-fit-cell { height: var(--preview-fit-cell-height); }
.print-fit-text, .voucher-fit-text { display: block; width: 100%; line-height: 1.2; word-break: break-all; }

.print-book-repeat-header-cell { padding: 10px 12px; background: #fff; }
.print-book-thead-meta { margin-bottom: 0; }
.print-book-thead-title-row { display: flex; align-items: baseline; gap: 16px; margin-bottom: 10px; text-align: left; }
.print-book-thead-title-row--centered { justify-content: center; }
.print-book-title, .print-book-subject { font-size: 20px; font-weight: 700; }
.print-book-title:not(:only-child) { flex: none; max-width: 50%; }
.print-book-header-row {
  display: grid;
  grid-template-columns: minmax(220px, 36%) 1fr minmax(220px, 36%);
  align-items: start;
  gap: 12px;
  margin-bottom: 10px;
}
.print-book-title-side { display: flex; flex-direction: column; gap: 2px; font-size: 12px; line-height: 1.4; text-align: left; }
.print-document .print-book-title-center { margin: 0; }
.print-book-title-spacer { min-height: 1px; }

.voucher-page.double { display: flex; flex-direction: column; }
.voucher-sheet-inner { padding: 8px 10px calc(var(--voucher-table-gap) + 16px + 8px); border: 1px solid #111827; }
.voucher-sheet-empty { min-height: 120mm; }
/* Just before printing, the page marks the frame for which its sheet has room. */
@media print { .voucher-sheet-empty:not(.has-room) { display: none; } }
.voucher-meta { margin-bottom: var(--voucher-table-gap); }
.voucher-meta-triple { grid-template-columns: repeat(3, minmax(0, 1fr)); }
/* The signatures stand in the frame's padding and take no room of their own. From a voucher's second sheet on the
   browser forgets "break-before: avoid", and they could land on a sheet by themselves. */
.voucher-sheet-footer {
  position: relative;
  top: var(--voucher-table-gap);
  contain: size;
  grid-template-rows: 16px;
  height: 0;
  line-height: 16px;
}
.voucher-fit-cell { height: var(--preview-voucher-row-height); }
.voucher-amount-cell { white-space: nowrap; }
.voucher-amount-text { display: inline-block; width: 100%; line-height: 1.2; font-variant-numeric: tabular-nums; }
/* A voucher longer than a sheet shows its sums once, below its last entry and with its signatures. Entries and sums
   form one group of rows: between two groups the browser honours "avoid" on the first sheet only. */
.voucher-sheet-inner, .voucher-table tr { break-inside: avoid; }
.voucher-table :is(tbody, tfoot) { display: contents; }
.voucher-table tfoot tr, .voucher-sheet-footer { break-before: avoid; }
`
