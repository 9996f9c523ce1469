/*
 * Checks the HTML of table and voucher pages and the column widths of tables. Small builders fill
 * in the usual fields, so that a test names just what matters to it. The expected values are
 * mostly fragments of markup, which ties the tests to the exact order of attributes and classes.
 * The widths are compared in percent or converted to pixels of the portrait table.
 */
import { expect, test } from 'vitest'
import type { TableCell, TableColumn, TableRow } from '../../../../shared/contracts/table.ts'
import type { PrintTableSegment, PrintVoucher } from '../printDocument.ts'
import { buildDefaultPreviewSettings } from '../printSettings.ts'
import { buildTableColumnWidths } from './columnWidths.ts'
import { buildTableSegmentHtml } from './tablePage.ts'
import { buildVoucherSegmentHtml } from './voucherPage.ts'

const PORTRAIT = buildDefaultPreviewSettings('portrait')
const FIT = 'data-base-font-size="12" data-min-font-size="8"'

function buildPage(fields: Partial<PrintTableSegment>): string {
  const segment = {
    kind: 'table',
    title: '表',
    ledgerName: '晨光',
    columns: [],
    rows: [],
    ...fields,
  } as const
  return buildTableSegmentHtml(segment, false, [])
}

function widthsOf(summary: string): number[] {
  const columns: TableColumn[] = [
    { key: 'date', label: '日期' },
    { key: 'summary', label: '摘要' },
    { key: 'debit', label: '借方', align: 'right' },
  ]
  // The date weighs 10.4 units, the amount 8.6 and a summary of four wide characters 6.4. Of 25.4
  // in all, these are the 40.945, 33.858 and 25.197 percent expected below.
  const cells = [{ value: '2024-01-05' }, { value: summary }, { value: 1234.5, isAmount: true }]
  return buildTableColumnWidths({ columns, rows: [{ key: '1', cells }] }, PORTRAIT)
}

test('columns are as wide as their texts, and a long summary leaves dates and amounts their line', () => {
  expect(widthsOf('收到货款')).toEqual([40.945, 25.197, 33.858])
  // One percent is 6.88 px, as the table is about 688 px wide. By weight alone 400 nines would
  // leave the date under 3 %, about 19 px, though its figures need 72 px at a font size of 12 even
  // without padding.
  const [datePx, summaryPx, amountPx] = widthsOf('9'.repeat(400)).map((percent) => percent * 6.88)
  expect([datePx! > 80, amountPx! > 65, summaryPx! > 500]).toEqual([true, true, true])
  expect(datePx! + summaryPx! + amountPx!).toBeCloseTo(688, 1)
})

test('a table too wide for the paper still ends at its edge, and its words keep two characters a line', () => {
  const columns = Array.from({ length: 14 }, (_, index) => ({ key: `c${index}`, label: '金额' }))
  // Amounts of up to 14 digits need more than the paper has, so the longest figures are cut to a
  // common level. The text in the first column isn't a number and prints unchanged despite
  // isAmount.
  const cells = columns.map((_, index) => ({ value: index === 0 ? '实收资本' : 10 ** index, isAmount: true }))
  const widths = buildTableColumnWidths({ columns, rows: [{ key: '1', cells }] }, PORTRAIT)
  expect(widths.reduce((sum, width) => sum + width)).toBeCloseTo(100, 1)
  // Two characters of 12 px and a padding of 8 px on either side.
  expect(widths[0]! * 6.88).toBeGreaterThan(2 * 12 + 2 * 8)
})

// The same indent level 3 adds nothing to an amount but puts two full-width blanks before a
// subject's name. An amount of zero prints as 0.00, while a missing value becomes a non-breaking
// space.
test.each<[string, TableCell, string]>([
  ['debit', { value: -1234567.5, isAmount: true }, '<td class="align-right">-1,234,567.50</td>'],
  ['debit', { value: 19.99, isAmount: true }, '<td class="align-right">19.99</td>'],
  ['debit', { value: 0, isAmount: true, indentLevel: 3 }, '<td class="align-right">0.00</td>'],
  ['count', { value: 5 }, '<td class="align-left">5</td>'],
  ['summary', { value: null }, '<td class="align-left print-fit-cell">&nbsp;</td>'],
  [
    'subject_name',
    { value: '现金', indentLevel: 3 },
    `<span class="print-fit-text" ${FIT}>&#12288;&#12288;现金</span>`,
  ],
  [
    'note',
    { value: '注', fitMode: 'wrap-shrink' },
    `print-fit-cell"><span class="print-fit-text" ${FIT}>注</span>`,
  ],
])('in the column %s the cell %j', (key, cell, expected) => {
  expect(buildPage({ columns: [{ key, label: '' }], rows: [{ key: '1', cells: [cell] }] })).toContain(
    expected,
  )
})

// A row typed as total and a data row that begins with a monthly total get different classes; the
// running total of the year gets none.
test.each<[TableRow['rowType'], string, string]>([
  ['total', '合计', 'print-row-total'],
  ['data', '本月合计', 'print-row-subtotal'],
  [undefined, '本年累计', ''],
])('a %s row that begins with %s has the class "%s"', (rowType, value, className) => {
  expect(buildPage({ rows: [{ key: '1', rowType, cells: [{ value }] }] })).toContain(
    `<tr data-row-key="1" class="${className}">`,
  )
})

// A statement names ledger and unit under its title. A book without a subject centers the title,
// one with a subject shows it, and title meta lines move the title into a heading of its own.
test.each<[Partial<PrintTableSegment>, string]>([
  [{}, '<h1>表</h1><div class="print-meta"><span>编制单位：晨光</span><span>单位：元</span></div><table'],
  [
    { headerMode: 'book' },
    'print-book-thead-title-row--centered"><span class="print-book-title">表</span></div>',
  ],
  [{ headerMode: 'book', subjectLabel: '科目：1001' }, '<span class="print-book-subject">科目：1001</span>'],
  [
    { headerMode: 'book', subjectLabel: '科目：1001', titleMetaLines: ['甲'] },
    'side-line">甲</span></div><h1 class="print-book-title-center">表</h1>',
  ],
])('the heading of %j', (fields, expected) => {
  expect(buildPage(fields)).toContain(expected)
})

function buildVouchers(vouchers: Partial<PrintVoucher>[], ledgerName = '晨光'): string {
  const names = { creatorName: '', auditorName: '', bookkeeperName: '' }
  const usual = { id: 1, voucherWord: '记', voucherNumber: 7, voucherDate: '', totalDebit: 0, totalCredit: 0 }
  // The voucher's own fields come last and so replace the usual ones; entries start out empty.
  const records = vouchers.map((voucher) => ({ ...usual, ...names, entries: [], ...voucher }))
  const segment = { kind: 'voucher', title: '', periodLabel: '', layout: 'double', doubleGapPx: 30 } as const
  return buildVoucherSegmentHtml({ ...segment, ledgerName, vouchers: records }, false)
}

test('a short voucher is filled up to six lines, and a page with one voucher gets an empty frame', () => {
  // A summary of one full-width blank counts as empty and is expected as a non-breaking space.
  const entry = { summary: '　', subjectCode: '1001', subjectName: '', debitAmount: 0, creditAmount: 500 }
  const html = buildVouchers([{ entries: [entry] }])
  // Runs of tags shrink to one bar, which leaves the texts of a line without its markup.
  const lines = [...html.matchAll(/<tr>(.*?)<\/tr>/g)].map(([, line]) => line!.replace(/(<[^>]*>)+/g, '|'))
  // One entry and five blank lines make six. A debit of zero stays blank in an entry but prints as
  // 0.00 in the total, which shows the voucher's own sums and not the 500 of its entry.
  expect(lines).toEqual([
    '|摘要|会计科目|借方金额|贷方金额|',
    '|&nbsp;|1001|&nbsp;|500.00|',
    ...Array(5).fill('|&nbsp;|&nbsp;|&nbsp;|&nbsp;|'),
    '|合计|0.00|0.00|',
  ])
  // The number 7 is padded to four digits. The dot matches no line break, so gap, number and empty
  // frame must stand in this order on one line of the HTML.
  expect(html).toMatch(/row-gap: 30px.*编号：记-0007.*voucher-sheet-empty/)
})

test('no text of the books becomes markup', () => {
  // The quote and the bracket would close an attribute and its tag, after which an element would
  // begin; the text goes into attributes such as the row key as well as into content.
  const bad = '"><img>'
  const texts = { title: bad, ledgerName: bad, periodLabel: bad, unitLabel: bad, metaLines: [bad] }
  const table = {
    ...texts,
    columns: [{ key: 'summary', label: bad }],
    rows: [{ key: bad, cells: [{ value: bad }, { value: bad }] }],
  }
  const entry = { summary: bad, subjectCode: bad, subjectName: bad, debitAmount: 1, creditAmount: 0 }
  const names = { creatorName: bad, auditorName: bad, bookkeeperName: bad }
  // The three table pages take different headings, since each places the title, subject or meta
  // lines in other markup.
  const pages = [
    buildPage(table),
    buildPage({ ...table, headerMode: 'book', subjectLabel: bad }),
    buildPage({ ...table, headerMode: 'book', titleMetaLines: [bad] }),
    buildVouchers([{ ...names, voucherWord: bad, voucherDate: bad, entries: [entry] }], bad),
  ]
  expect(pages.filter((page) => page.includes('<img'))).toEqual([])
})
