/*
 * Checks what a stored report snapshot becomes as a workbook and as an HTML page. Workbooks are
 * written to a temporary folder and read back, so the assertions see what the file really holds;
 * pages are searched as text. The two fixtures stand for the two shapes of content, ready tables
 * and plain sections with totals, and detailOf wraps either in a snapshot.
 */
import { join } from 'node:path'
import { Workbook, type Worksheet } from '@cj-tech-master/excelts'
import { expect, test } from 'vitest'
import type { ReportSnapshotDetail } from '../../../../shared/contracts/requests/report.ts'
import type { ReportSnapshotContent, ReportType } from '../../../../shared/contracts/statement.ts'
import type { ReportRenderOptions } from '../../../../shared/reporting/reportTablePresentation.ts'
import { createTestRuntime } from '../../../../test/support/commandContext.ts'
import { createTemporaryFolder } from '../../../../test/support/temporaryFolder.ts'
import { buildScope } from '../statements/reportScope.ts'
import { formatExportPeriodLabel } from './reportHeading.ts'
import { buildReportSnapshotHtml } from './reportPage.ts'
import { writeReportSnapshotExcel } from './reportWorkbook.ts'

/**
 * The value is in cents: -123456 is expected as -1234.56 in the workbook.
 */
const amount = (value: number | null) => ({ value, isAmount: true })

/**
 * The table is irregular on purpose: two headings are blank, one holds a line break, the row keys
 * repeat, and the last row is a cell short.
 */
const TABLES = [
  {
    key: 'table',
    columns: [
      { key: 'item', label: ' ' },
      { key: 'current', label: '本月数\n（合计）' },
      { key: 'previous', label: '' },
    ],
    rows: [
      { key: 'a', cells: [{ value: '=1+1' }, amount(-123456), amount(null)] },
      { key: 'a', cells: [{ value: '' }, { value: '负债合计' }, { value: 7 }] },
      { key: 'a', cells: [{ value: '合计与总计' }, amount(0)] },
    ],
  },
]

/**
 * The row has no cell for the opening column, and the total has only an amount, so the tests show
 * how each gap is filled.
 */
const SECTIONS = {
  tableColumns: [
    { key: 'opening', label: '年初数' },
    { key: 'closing', label: '期末数' },
  ],
  sections: [
    {
      key: 'assets',
      title: '资产',
      rows: [
        { key: 'a', lineNo: '1', code: '1001', label: '库存现金', amountCents: 5, cells: { closing: 5 } },
      ],
    },
  ],
  totals: [{ key: 'sum', label: '资产合计', amountCents: 5 }],
}

/**
 * Content given by a test is spread last and so replaces the default title, sections and totals.
 * The cast is needed because only some of the snapshot's fields are filled.
 */
function detailOf(
  type: ReportType,
  content: Partial<ReportSnapshotContent>,
  name = '甲',
): ReportSnapshotDetail {
  const scope = buildScope(type, '2024-03', '2024-01', '2024-03', false)
  return {
    report_type: type,
    report_name: '备用名称',
    ledger_name: name,
    content: { title: '报表', scope, sections: [], totals: [], ...content },
  } as unknown as ReportSnapshotDetail
}

async function writeAndRead(detail: ReportSnapshotDetail, options?: ReportRenderOptions): Promise<Worksheet> {
  const filePath = join(createTemporaryFolder(), '报表.xlsx')
  await writeReportSnapshotExcel(createTestRuntime(), filePath, detail, options)
  return (await new Workbook().xlsx.readFile(filePath)).worksheets[0]!
}

/** A merged line counts once. */
function readRows(sheet: Worksheet): unknown[][] {
  return Array.from({ length: sheet.rowCount }, (_, index) => {
    const values: unknown[] = []
    // Every cell of a merged range has the range's first cell as its master, so only that first
    // cell passes. Cells without content are not visited, which is why a blank line reads as an
    // empty list.
    sheet.getRow(index + 1).eachCell((cell) => cell.master === cell && values.push(cell.value))
    return values
  })
}

const fillOf = (sheet: Worksheet, address: string) =>
  (sheet.getCell(address).fill as { fgColor?: { argb: string } } | undefined)?.fgColor?.argb

// A balance sheet is headed with the last day of its month, the other statements with their
// months. The year is written once when both ends share it.
test.each<[ReportType, string, string, string]>([
  ['balance_sheet', '2024-03', '2024-03', '2024年3月31日'],
  ['income_statement', '2024-03', '2024-03', '2024年3月'],
  ['income_statement', '2024-01', '2024-10', '2024年1-10月'],
  ['income_statement', '2024-11', '2025-11', '2024年11月-2025年11月'],
])('%s from %s to %s is headed %s', (type, start, end, label) => {
  expect(formatExportPeriodLabel(buildScope(type, undefined, start, end, false))).toBe(label)
})

test('a workbook holds amounts as numbers of yuan and all else as it stands; the first cell decides the fill', async () => {
  // The content has sections as well as tables; the expected rows show that the tables win.
  const sheet = await writeAndRead(
    detailOf('cashflow_statement', { ...SECTIONS, title: " 'a/b ", tables: TABLES }),
  )
  // The sheet's name loses the leading apostrophe and the slash, while the heading inside the
  // sheet keeps both and is only trimmed.
  expect(sheet.name).toBe('a b')
  // A blank heading becomes 项目 in the first column and its number, here 列3, further on. The text
  // =1+1 comes back as text and not as a formula. The null amount and the missing last cell both
  // come back as empty text.
  expect(readRows(sheet)).toEqual([
    ["'a/b"],
    ['编制单位：甲', '单位：元'],
    ['会计期间：2024年1-3月'],
    ['项目', '本月数 （合计）', '列3'],
    ['=1+1', -1234.56, ''],
    ['', '负债合计', 7],
    ['合计与总计', 0, ''],
  ])
  // B5 is an amount; C5 is an amount without a value, and C6 is the plain number 7, so neither
  // gets the money format.
  expect(['B5', 'C5', 'C6'].map((address) => sheet.getCell(address).numFmt)).toEqual([
    '#,##0.00',
    undefined,
    undefined,
  ])
  // Row 6 has 负债合计 only in its second cell and stays unfilled; row 7 has 合计 in its first cell, and
  // the fill reaches even its empty last cell.
  expect(['B6', 'C7'].map((address) => fillOf(sheet, address))).toEqual([undefined, 'FFEFF6FF'])
  // The four frozen lines are the title, the unit line, the period and the column headings.
  expect(sheet.views).toMatchObject([{ state: 'frozen', ySplit: 4 }])
})

test('without the prior year both files are a column narrower', async () => {
  const detail = detailOf('cashflow_statement', { tables: TABLES })
  const options = { showCashflowPreviousAmount: false }
  const sheet = await writeAndRead(detail, options)
  // The unit label sits in the last column, so it moves from C2 to B2 along with the narrower
  // table.
  expect([sheet.columnCount, sheet.getCell('B2').value]).toEqual([2, '单位：元'])
  expect(buildReportSnapshotHtml(detail, options).match(/<th>/g)).toHaveLength(2)
})

test.each([
  ['期末余额', '晨光商贸有限公司', 24, undefined],
  ['负债和所有者权益（或股东权益）', '北京晨光远大国际商贸有限责任公司', 40, true],
])('neither the heading %s nor the name %s is cut off', async (label, name, height, shrinks) => {
  const columns = ['项目', label].map((text) => ({ key: text, label: text }))
  const sheet = await writeAndRead(
    detailOf('balance_sheet', { tables: [{ key: '', columns, rows: [] }] }, name),
  )
  expect(sheet.getRow(1).height).toBe(24)
  // The long heading gets a row of 40 instead of 24, and the long client name is shrunk to its
  // cell.
  expect([sheet.getRow(4).height, sheet.getCell('A2').alignment?.shrinkToFit]).toEqual([height, shrinks])
})

test.each<[ReportType, number, string, number, string | undefined]>([
  ['income_statement', 3, 'portrait', 1, undefined],
  ['balance_sheet', 6, 'landscape', 1, undefined],
  ['activity_statement', 7, 'landscape', 1, undefined],
  ['equity_statement', 14, 'landscape', 2, 'A:A'],
])(
  '%s with %i columns prints %s, %i wide, with its head on every sheet',
  async (type, length, orientation, fitToWidth, firstColumn) => {
    const columns = Array.from({ length }, () => ({ key: '', label: '' }))
    const { pageSetup, headerFooter } = await writeAndRead(
      detailOf(type, { tables: [{ key: '', columns, rows: [] }] }),
    )
    // A height of 0 leaves the number of sheets downwards open; only the width is forced to fit.
    expect(pageSetup).toMatchObject({
      paperSize: 9,
      orientation,
      fitToPage: true,
      fitToWidth,
      fitToHeight: 0,
    })
    // The equity statement is two sheets wide, so its first column is repeated to keep the rows
    // readable on the second.
    expect([pageSetup.printTitlesRow, pageSetup.printTitlesColumn]).toEqual(['1:4', firstColumn])
    // In a header, &A prints the sheet's name. The other statements must have no such header,
    // whether it reads back as missing or as empty.
    expect(headerFooter?.evenHeader ?? '').toMatch(firstColumn ? /&A +会计期间：2024年1-3月/ : /^$/)
  },
)

test('a statement that was stored without tables is written by sections, with its totals', async () => {
  // The blank title makes the sheet take the report's own name.
  const sheet = await writeAndRead(detailOf('balance_sheet', { ...SECTIONS, title: ' ', tables: [] }))
  expect(sheet.name).toBe('备用名称')
  // The first three lines, title, unit and period, are skipped. Line number, code and label are
  // joined into one cell, the missing opening amount is written as 0, and the total's 5 cents land
  // in the last column as 0.05.
  expect(readRows(sheet).slice(3)).toEqual([
    ['项目', '年初数', '期末数'],
    ['资产'],
    ['1 1001 库存现金', 0, 0.05],
    [],
    ['汇总'],
    ['资产合计', '', 0.05],
  ])
  // A5 is the section's title and B9 the total, whose fill covers its empty cell too.
  expect(['A5', 'B9'].map((address) => fillOf(sheet, address))).toEqual(['FFF3F4F6', 'FFECFDF5'])
})

// The page of a balance sheet leaves out the heading over the totals, and content with tables
// shows no section headings at all.
test.each<[ReportType, Partial<ReportSnapshotContent>, string[]]>([
  ['income_statement', SECTIONS, ['资产', '汇总']],
  ['balance_sheet', SECTIONS, ['资产']],
  ['income_statement', { ...SECTIONS, tables: TABLES }, []],
])('the headings on the page of %s: %#', (type, content, headings) => {
  const page = buildReportSnapshotHtml(detailOf(type, content))
  expect([...page.matchAll(/<h2>(.*?)<\/h2>/g)].map((match) => match[1])).toEqual(headings)
})

test('no stored text acts as markup', () => {
  const text = '<i>'
  // One content for each way of building the page, with the markup in every text, in the keys, and
  // in places typed as numbers, because types don't bind what was stored.
  const contents = [
    {
      tables: [
        {
          key: text,
          columns: [{ key: text, label: text }],
          rows: [{ key: text, cells: [{ value: text, isAmount: true }] }],
        },
      ],
    },
    {
      tableColumns: [{ key: text, label: text }],
      sections: [
        {
          key: text,
          title: text,
          rows: [{ key: text, label: text, code: text, amountCents: 0, cells: { [text]: text as never } }],
        },
      ],
      totals: [{ key: text, label: text, amountCents: text as never }],
    },
  ]
  for (const content of contents) {
    const page = buildReportSnapshotHtml(detailOf('income_statement', { ...content, title: text }, text))
    // The escaped name must be present, so a page that merely dropped the text would fail.
    expect(page).toContain('编制单位：&lt;i&gt;')
    expect(page).not.toContain(text)
  }
})

test('the page writes cents exactly, and an amount that would not fit its column smaller', () => {
  const columns = Array.from({ length: 14 }, (_, index) => ({ key: `${index}`, label: '' }))
  // The last value is the largest integer that a JavaScript number holds safely; its final digits
  // show any rounding on the way from cents to yuan.
  const cells = [-5, 1234567890, 9007199254740991].map(amount)
  const page = buildReportSnapshotHtml(
    detailOf('equity_statement', { tables: [{ key: 'table', columns, rows: [{ key: 'a', cells }] }] }),
  )
  // The first group is undefined for a cell without a style of its own, which means the normal
  // size. The longer the amount, the smaller its type.
  expect(
    [...page.matchAll(/<td class="amount"(?: style="font-size: (.*?)")?>(.*?)</g)].map((match) =>
      match.slice(1),
    ),
  ).toEqual([
    [undefined, '-0.05'],
    ['7.6px', '12,345,678.90'],
    ['4.7px', '90,071,992,547,409.91'],
  ])
})
