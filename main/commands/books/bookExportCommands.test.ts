/*
 * Runs the export command from payload to finished file and checks what a reader of that file
 * finds. Each test gets a new folder and database, overrides a few fields of one sample table and
 * lets the command write to disk. Spreadsheets are then opened again as workbooks, and PDFs are
 * read back as pages of text and placed words. The last tests cover the default file name, the
 * remembered folder and the operation log, which depend on the order of exports within a test.
 */
import { mkdirSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { Workbook } from '@cj-tech-master/excelts'
import { beforeEach, describe, expect, test } from 'vitest'
import { runCommand } from '../../../test/support/books.ts'
import { createTestContext, createTestRuntime } from '../../../test/support/commandContext.ts'
import { readPdf } from '../../../test/support/readPdf.ts'
import { createTemporaryFolder } from '../../../test/support/temporaryFolder.ts'
import { openTestDatabase } from '../../../test/support/testDatabase.ts'
import type { CommandContext } from '../framework/types.ts'
import { exportBookQueryCommand } from './bookExportCommands.ts'

let context: CommandContext
let folder: string

beforeEach(() => {
  folder = createTemporaryFolder()
  context = createTestContext({ db: openTestDatabase(), isAdmin: true, runtime: createTestRuntime(folder) })
})

/** Numbers are amounts. */
const row = (...values: unknown[]) => ({
  cells: values.map((value) => ({ value, isAmount: typeof value === 'number' })),
})

/**
 * The stray spaces and the column without a label are deliberate: the tests expect a trimmed
 * title, a single space before 现金 and the made-up heading 列3.
 */
const TABLE = {
  ledgerId: 7,
  bookType: 'detail_ledger',
  title: ' 科目明细账 ',
  ledgerName: '示例公司',
  subjectLabel: '科目：1001  现金',
  periodLabel: '2026-01-01 至 2026-03-31',
  columns: [{ label: '日期' }, { label: '摘要' }, {}],
  rows: [row('2026-03-01', '收款', 1234.5)],
}

const SUBJECT_WITH_ITEM = '科目：1122 应收账款 / 辅助科目：C001 北京晨光远大国际商贸有限责任公司'

/**
 * Later fields win over the sample's. Without a format the command writes a PDF, which several PDF
 * tests rely on.
 */
const write = async (fields: object) =>
  (await runCommand(context, exportBookQueryCommand, { ...TABLE, ...fields })).filePath

async function writeSheet(fields: object) {
  const workbook = new Workbook()
  await workbook.xlsx.readFile(await write({ format: 'xlsx', ...fields }))
  return workbook.worksheets[0]!
}

describe('a spreadsheet', () => {
  test('holds the heading, amounts as numbers, and everything else as harmless text', async () => {
    const sheet = await writeSheet({
      rows: [
        row('=1+1', '长'.repeat(40), 1234567.5),
        row('本月合计', { formula: 'A1' }, 0, null),
        row('总计'),
      ],
    })
    // Row numbers start at 1, so index 0 is a hole, as is the blank row 4; map skips holes, which
    // keeps slice from running on undefined. Cells of a merged range each report the range's
    // value, hence the repeated title. Each row's own index 0 is cut off by slice(1).
    expect(sheet.getSheetValues().map((values) => (values as unknown[]).slice(1))).toEqual([
      undefined,
      ['科目明细账', '科目明细账', '科目明细账'],
      ['示例公司', '示例公司', '示例公司'],
      ['科目：1001 现金', TABLE.periodLabel, TABLE.periodLabel],
      undefined,
      ['日期', '摘要', '列3'],
      ['=1+1', '长'.repeat(40), 1234567.5],
      ['本月合计', '{"formula":"A1"}', 0, ''],
      ['总计'],
    ])
    expect(sheet.columns.slice(0, 3).map(({ width }) => width)).toEqual([12, 60, 14])
    // Rows 1 to 5 are title, ledger name, subject with period, a blank row and the column labels,
    // so the data starts at row 6.
    expect(sheet.views).toMatchObject([{ state: 'frozen', ySplit: 5 }])
    expect(sheet.getCell('C6').style).toMatchObject({
      numFmt: '#,##0.00',
      font: { name: '宋体', size: 10 },
      alignment: { horizontal: 'right' },
      border: { left: { style: 'thin' } },
    })
    // A6 is an ordinary row, D7 belongs to the month's total and A8 to the grand total. D7 lies
    // beyond the three columns: its row has four values, and the null in the last one still
    // becomes a filled, empty cell.
    const fills = ['A6', 'D7', 'A8'].map((address) => sheet.getCell(address).fill)
    expect(fills).toMatchObject([
      { pattern: 'none' },
      { fgColor: { argb: 'FFECFDF5' } },
      { fgColor: { argb: 'FFEFF6FF' } },
    ])
  })

  test.each([
    ['portrait', row('2026-03-01', '收款', 1234.5)],
    ['landscape', row('2026-03-01', '长'.repeat(30), '长'.repeat(30))],
  ])('prints on A4 %s, one sheet wide, with its head on every sheet', async (orientation, line) => {
    // Paper size 9 is A4 in the spreadsheet format. A fitToHeight of 0 leaves the number of sheets
    // downwards open, so that just the width is squeezed.
    expect((await writeSheet({ rows: [line] })).pageSetup).toMatchObject({
      paperSize: 9,
      orientation,
      fitToPage: true,
      fitToWidth: 1,
      fitToHeight: 0,
      printTitlesRow: '1:5',
    })
  })

  test('gives a subject with its item the lines that it needs', async () => {
    const sheet = await writeSheet({ subjectLabel: SUBJECT_WITH_ITEM, columns: Array(7).fill({}) })
    expect([sheet.getCell('A3').alignment?.wrapText, sheet.getRow(3).height]).toEqual([true, 30])
  })

  // Excel refuses brackets and slashes in a sheet name, an apostrophe at either end, the name
  // History and more than 31 characters. The last title, cut at 31, would end in its apostrophe,
  // so it gets the fallback name.
  test.each([
    ["'账[1]/簿'", '账 1 簿'],
    ['//', '账簿导出'],
    ['history', '账簿导出'],
    ['a'.repeat(40), 'a'.repeat(31)],
    [`${'a'.repeat(30)}'s`, '账簿导出'],
  ])('titled %s has the sheet %s', async (title, name) => {
    expect((await writeSheet({ title, columns: [{}] })).name).toBe(name)
  })
})

describe('a PDF', () => {
  test('repeats its head on every page, and cuts long summaries but no digit', async () => {
    const rows = Array.from({ length: 60 }, (_, index) =>
      row('2026-03-01', '摘'.repeat(90), 98765432100 + index),
    )
    const pages = readPdf(await write({ format: 'pdf', rows }))
    // 595 points is the width of upright A4; sixty rows need two such pages.
    expect(pages.map(({ width }) => Math.round(width))).toEqual([595, 595])
    for (const { text } of pages) {
      expect(text).toMatch(
        /科目明细账\s+示例公司\s+科目：1001 现金\s+2026-01-01 至 2026-03-31\s+日期\s+摘要\s+列3/,
      )
    }
    const lines = pages.flatMap(({ text }) => text.split('\n')).filter((line) => line.includes('摘摘'))
    expect(lines).toHaveLength(60)
    // The last row has index 59, and 98765432100 + 59 gives the amount expected here. The summary
    // must keep at least 30 of its 90 characters before the ellipsis.
    expect(lines.at(-1)).toMatch(/^\s*2026-03-01\s+摘{30,89}…\s+98,765,432,159\.00$/)
  })

  test('fills the line of a text that it cuts, also in the middle of a number', async () => {
    const summary = `服务费，发票号 ${'1234567890'.repeat(15)}`
    const [page] = readPdf(await write({ rows: [row('2026-03-01', summary, 1)] }))
    // At least 70 digits must stand before the ellipsis: a cut that looked for a word boundary
    // would drop the whole number and leave the line nearly empty.
    expect(page!.text).toMatch(/服务费，发票号 (1234567890){7}\d*…\s+1\.00/)
  })

  test('writes a subject with its item as large as the period beside it', async () => {
    const [page] = readPdf(await write({ subjectLabel: SUBJECT_WITH_ITEM }))
    // The item's name follows a space, so the reader returns it as a word of its own that starts
    // with 北京.
    const [item, period] = ['北京', '2026-01-01'].map(
      (start) => page!.words.find(({ text }) => text.startsWith(start))!,
    )
    expect(item!.bottom).toBeCloseTo(period!.bottom)
    expect(item!.right).toBeLessThan(period!.left)
  })

  test('too wide even for its amounts draws them smaller, each within its cell', async () => {
    const amounts = Array.from({ length: 16 }, () => 98765432109.87)
    const [page] = readPdf(await write({ columns: amounts.map(() => ({})), rows: [row(...amounts)] }))
    expect(Math.round(page!.width)).toBe(842)
    const words = page!.words.filter(({ text }) => text === '98,765,432,109.87')
    // Takes 36 points of margin on both sides and 16 equal cells. On a page 842 wide a cell is
    // about 48.1 points, so x = 100 gives floor(64 / 48.1) = 1, the second cell. Left and right
    // edges must land in the same one.
    const cellOf = (x: number) => Math.floor((x - 36) / ((page!.width - 72) / 16))
    expect(words.map(({ left, right }) => [cellOf(left), cellOf(right)])).toEqual(
      amounts.map((_, i) => [i, i]),
    )
  })
})

test.each([
  [{ format: 'xlsx', subtitle: '1001 现金 / 2026' }, '科目明细账-1001 现金 _ 2026.xlsx'],
  [{ format: '../../exe', subjectLabel: ' ' }, '科目明细账-2026-01-01 至 2026-03-31.pdf'],
  [{ format: 'xlsx', subtitle: '科目明细账' }, '科目明细账.xlsx'],
  [{ format: 'xlsx', title: 'a'.repeat(200) }, `${'a'.repeat(120)}.xlsx`],
])('without a path, %o is written as %s', async (fields, name) => {
  // The database is new in each test, so no earlier export has left a folder to offer and the
  // documents folder is used.
  expect(await write(fields)).toBe(join(folder, 'documents', 'Zelk Accounting', '账簿导出', name))
})

test('the folder of a written file is offered next and logged; a failed export leaves no trace', async () => {
  const filePath = await write({ format: 'xlsx', filePath: join(folder, '2026.03', 'book') })
  // A folder that already bears the name of the target makes the write itself fail, after the
  // payload has passed its checks.
  mkdirSync(join(folder, 'other', 'taken.pdf'), { recursive: true })
  await expect(write({ filePath: join(folder, 'other', 'taken.pdf') })).rejects.toThrow('INTERNAL_ERROR')
  await expect(write({ title: ' ' })).rejects.toThrow('VALIDATION_ERROR 导出标题不能为空')
  await expect(write({ columns: [] })).rejects.toThrow('VALIDATION_ERROR 导出列不能为空')
  // The subtitle is missing because JSON.stringify drops undefined values. The order of the keys
  // counts, as the texts are compared.
  const details = { title: '科目明细账', format: 'xlsx', rowCount: 1, exportPath: filePath }
  // The array must match in length too, so the three failed exports may not have added a row. This
  // has to be read before the next export, which logs its own.
  expect(context.db.prepare('SELECT * FROM operation_logs').all()).toMatchObject([
    {
      ledger_id: 7,
      module: 'book_query',
      target_type: 'detail_ledger',
      details_json: JSON.stringify(details),
    },
  ])
  await write({ format: 'xlsx', subtitle: '二' })
  // The export without a path went to the folder of the last success, not to the one where writing
  // failed. The name book was kept without an extension.
  expect(readdirSync(join(folder, '2026.03')).sort()).toEqual(['book', '科目明细账-二.xlsx'])
})
