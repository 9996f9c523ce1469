/*
 * Prints journals, statements and vouchers to real PDF files and checks the words on each sheet.
 * Most tests open fresh books, store what they need, and call print, which prepares a job, applies
 * settings, exports the PDF and reads it back. That helper also checks margins and overlaps, so
 * each test that uses it makes those checks too. The tests then compare the sheets with the
 * preview model or with the stored data. One headless platform, set up before the tests and closed
 * after them, serves the whole run.
 */
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { StandardType } from '../../../shared/accountingStandards.ts'
import type { PrintPreviewModel, PrintPreviewSettings } from '../../../shared/contracts/requests/print.ts'
import type { ReportType } from '../../../shared/contracts/statement.ts'
import { runCommand, saveTestVoucher } from '../../../test/support/books.ts'
import { buildJournalPayload } from '../../../test/support/features/journalPrint.ts'
import { openPrintBooks } from '../../../test/support/features/printBooks.ts'
import { type StoredEntry, storeVoucher } from '../../../test/support/features/storedVouchers.ts'
import { hasInkBelow, type PdfPage, POINTS_PER_MM, readPdf } from '../../../test/support/readPdf.ts'
import { providePlatform } from '../../runtime/platformAccess.ts'
import { secureWindows } from '../../security/windowSecurity.ts'
import { formatAmount } from '../../services/printing/pages/cellText.ts'
import { PRESETS } from '../../services/printing/printSettings.ts'
import { generateReportSnapshot } from '../../services/reporting/reportSnapshotGeneration.ts'
import { createPlatform } from '../../startup/createPlatform.ts'
import { exportPreparedJobPdfCommand, updatePrintPreviewSettingsCommand } from './printCommands.ts'

// What stands on the paper, read from real PDFs.

const platform = createPlatform({ headless: true })
beforeAll(() => {
  secureWindows(platform.windows)
  providePlatform(() => platform)
})
// The platform is withdrawn before it is closed, so nothing can be handed a closed one.
afterAll(async () => {
  providePlatform(undefined)
  await platform.close()
})

type Books = Awaited<ReturnType<typeof openPrintBooks>>

/**
 * Twenty-one characters six times over make 126. None of them is a digit, so the search for
 * figures in the journal test doesn't pick up any part of this text.
 */
const LONG_SUMMARY = '支付华东区域第一季度仓储物流及装卸搬运费用'.repeat(6)

test.each<Partial<PrintPreviewSettings>>([
  { orientation: 'portrait', scalePercent: 100 },
  { orientation: 'portrait', scalePercent: 50 },
  { orientation: 'landscape', scalePercent: 100 },
  { orientation: 'landscape', scalePercent: 50 },
  { orientation: 'portrait', scalePercent: 85, marginPreset: 'extra-narrow', densityPreset: 'ultra-compact' },
])('each page of a journal is one full sheet, with its figures unbroken: %o', async (settings) => {
  const books = await openPrintBooks()
  const { model, sheets } = await print(books, buildJournalPayload(1, 200, { 7: LONG_SUMMARY }), settings)

  expect(sheets).toHaveLength(model.pageCount)
  // The sheet itself must be turned, not just the content on it: it is wider than high exactly
  // when landscape was asked for.
  expect(sheets[0]!.width > sheets[0]!.height).toBe(settings.orientation === 'landscape')
  // Runs on across the pages. If the model puts 30 rows on the first page, the second is expected
  // to begin with row 31.
  let number = 0
  for (const [index, rowCount] of model.diagnostics.pageRowCounts.entries()) {
    // The cells of a row that hold digits, as they must appear in print. Row 7 gives '记-0007' and
    // the amount made from 10,000,007.
    const rows = Array.from({ length: rowCount }, () => ++number).map((row) => [
      '2026-01-31',
      `记-${String(row).padStart(4, '0')}`,
      '10020101',
      formatAmount(10_000_000 + row),
      '0.00',
    ])
    // Drops the line with the accounting period, whose digits belong to no row, then takes each
    // run of characters without a space that holds a digit. A figure broken over two lines would
    // come out as two pieces and fail the comparison.
    const figures = sheets[index]!.text.replace(/.*会计期间.*/, '').match(/\S*\d\S*/g)
    // Which of a row's cells the reader of the PDF takes first depends on the fonts.
    expect(figures!.sort()).toEqual(rows.flat().sort())
  }
  // Together the page counts must account for all 200 rows; a row missing from the model's counts
  // would otherwise go unnoticed.
  expect(number).toBe(200)

  // The words must reach beyond 90 percent of the width and 85 percent of the height. This catches
  // a page that was merely shrunk at 50 percent instead of being filled with more rows.
  const { width, height, words } = sheets[0]!
  expect(Math.max(...words.map(({ right }) => right))).toBeGreaterThan(width * 0.9)
  expect(Math.max(...words.map(({ bottom }) => bottom))).toBeGreaterThan(height * 0.85)
})

test('only a row taller than a sheet takes further sheets, and loses none of its text', async () => {
  const books = await openPrintBooks()
  const { model, sheets } = await print(books, buildJournalPayload(1, 3, { 2: '长'.repeat(2000) }))
  // The model counts three pages of one row each, but the second row needs more than one sheet.
  // That is why the sheets aren't compared with the page count here, and the last one is found
  // from the end.
  expect(model.diagnostics).toMatchObject({ pageRowCounts: [1, 1, 1], oversizeRowKeys: ['2'] })
  expect(sheets[0]!.text).toContain('记-0001')
  expect(sheets.at(-1)!.text).toContain('记-0003')
  // Counted over all sheets together, so a character lost or printed twice where the row is torn
  // would change the 2000.
  expect(sheets.flatMap(({ text }) => text.match(/长/g) ?? [])).toHaveLength(2000)
})

test('a name that shrinks in its narrow column does so on every sheet, as it was measured', async () => {
  const books = await openPrintBooks()
  const amounts = Array.from({ length: 5 }, (_, index) => ({ key: `amount${index}`, label: '余额' }))
  const columns = [{ key: 'subject_name', label: '科目名称' }, ...amounts]
  // Five columns of large amounts leave little width for the name, and the indent takes away more
  // of it.
  const name = { value: '工商银行基本存款户', indentLevel: 6 }
  const cells = [name, ...amounts.map(() => ({ value: 1_000_000_000, isAmount: true }))]
  const rows = Array.from({ length: 100 }, () => ({ cells }))
  // The payload is built without rows, and its columns and rows are then replaced by the ones made
  // here.
  const { model, sheets } = await print(books, { ...buildJournalPayload(1, 0), columns, rows })
  expect(sheets).toHaveLength(model.pageCount)
  // All 100 rows are alike, so full sheets must agree in their words and in where those stand. The
  // last sheet may hold fewer rows, so the one before it is compared.
  expect(sheets.at(-2)!.words).toEqual(sheets[0]!.words)
})

test.each<[StandardType, ReportType, Partial<PrintPreviewSettings>, number]>([
  ['enterprise', 'balance_sheet', {}, 1],
  ['enterprise', 'cashflow_statement', {}, 1],
  ['npo', 'balance_sheet', { marginPreset: 'narrow', densityPreset: 'ultra-compact' }, 1],
  ['npo', 'activity_statement', {}, 1],
  ['npo', 'cashflow_statement', {}, 1],
  ['enterprise', 'income_statement', {}, 2],
  ['enterprise', 'equity_statement', { scalePercent: 75 }, 3],
])(
  '%s %s with %o has every line once, on at most %i sheet(s)',
  async (standard, reportType, settings, mostSheets) => {
    const books = await openPrintBooks({ standard })
    const { id, content } = generateStatement(books, reportType)
    const { model, sheets } = await print(books, { type: 'report', snapshotId: id }, settings)

    expect(sheets).toHaveLength(model.pageCount)
    // Narrow fonts need fewer.
    expect(sheets.length).toBeLessThanOrEqual(mostSheets)
    // A copy, because the loop below removes the rows page by page and the snapshot's content
    // should stay whole.
    const rows = [...content.tables![0]!.rows]
    for (const [index, rowCount] of model.diagnostics.pageRowCounts.entries()) {
      // Takes the rows the model puts on this page and keeps their zero amounts. If they hold 12
      // such cells, the sheet must show '0.00' as a word of its own 12 times, so a row on the
      // wrong sheet or a cut cell shows up.
      const amounts = rows
        .splice(0, rowCount)
        .flatMap(({ cells }) => cells.filter(({ value, isAmount }) => isAmount && value === 0))
      expect(sheets[index]!.words.filter(({ text }) => text === '0.00')).toHaveLength(amounts.length)
      expect(sheets[index]!.text).toContain(content.title)
    }
    // Nothing may be left over, or the page counts would cover fewer lines than the statement has.
    expect(rows).toEqual([])
  },
)

test('a statement of one page takes one sheet where large amounts take the room of its labels, in a batch too', async () => {
  const books = await openPrintBooks({ standard: 'npo' })
  // Amounts are in hundredths, with credits negative. The two credits, 12,000,000.00 and
  // 23,000,000.00, add up to the debit of 35,000,000.00.
  storeVoucher(books.db, 1, '2026-02-05', [
    ['1121', 35_000_000_00],
    ['410101', -12_000_000_00],
    ['410102', -23_000_000_00],
  ])
  // The voucher is dated in February, so the batch joins a month without these amounts to one that
  // has them. Each must fit on one sheet, which makes two in all.
  const snapshotIds = ['2026-01', '2026-02'].map(
    (month) => generateStatement(books, 'activity_statement', month).id,
  )
  const batch = { type: 'batch', batchType: 'report', snapshotIds }
  const { model, sheets } = await print(books, batch, { densityPreset: 'compact' })
  expect([model.pageCount, sheets.length]).toEqual([2, 2])
})

test('the columns of an equity statement that hold only 0.00 leave their room to its labels', async () => {
  const books = await openPrintBooks()
  // Four credits of 2,000,000.00 balance the debit of 8,000,000.00, which is the sum looked for in
  // the first line of the statement.
  const credits = ['4001', '4002', '4101', '6001'].map((code): StoredEntry => [code, -2_000_000_00])
  storeVoucher(books.db, 1, '2026-01-05', [['1122', 8_000_000_00], ...credits])
  const snapshotId = generateStatement(books, 'equity_statement').id
  const { sheets } = await print(books, { type: 'report', snapshotId })
  expect(sheets.length).toBeLessThanOrEqual(4)
  // The s flag lets the match run over line ends, since a label and its amount may be read as
  // separate lines.
  expect(sheets[0]!.text).toMatch(/一、上年年末余额.*8,000,000\.00/s)
})

test('a sub-line of a statement begins further right than a line of its own', async () => {
  const books = await openPrintBooks()
  const snapshotId = generateStatement(books, 'income_statement').id
  const { sheets } = await print(books, { type: 'report', snapshotId })
  // Finds a label only if it was read as one whole word, and gives its left edge in points.
  const leftOf = (label: string) => sheets[0]!.words.find(({ text }) => text === label)!.left
  // The three points keep a tiny difference in placing from passing for an indent.
  expect(leftOf('利息收入')).toBeGreaterThan(leftOf('财务费用') + 3)
})

// With two entries and the usual gap there is room for the second frame. Eleven entries leave none
// at full size but do at 80 percent, and a gap of 500 uses up the room even for a short voucher.
test.each<[number, number, Partial<PrintPreviewSettings>, boolean]>([
  [2, 24, {}, true],
  [11, 24, {}, false],
  [11, 24, { scalePercent: 80 }, true],
  [2, 500, {}, false],
])(
  'a lone voucher of %i entries with a gap of %i and %o takes one sheet; its empty frame is printed: %s',
  async (entryCount, doubleGapPx, settings, hasFrame) => {
    const books = await openPrintBooks()
    const debits = Array.from({ length: entryCount - 1 }, (): StoredEntry => ['1122', 1])
    // The single credit balances the debits: eleven entries are ten debits of 1 and one credit of
    // 10.
    storeVoucher(books.db, 1, '2026-01-05', [...debits, ['2202', -debits.length]])
    const job = { type: 'voucher', voucherIds: [1], layout: 'double', doubleGapPx }
    const { sheets, outputPath } = await print(books, job, settings)
    // An empty frame has no words to look for, so its presence is told from the ink on the page.
    expect([sheets.length, hasInkBelow(outputPath, 550)]).toEqual([1, hasFrame])
  },
)

test.each(['single', 'double'])(
  'in the %s layout only a voucher longer than a sheet is torn',
  async (layout) => {
    // The long name makes the heading of each voucher take as much room as it may need in
    // practice.
    const books = await openPrintBooks({
      name: '上海市浦东新区晨光国际供应链管理与仓储物流服务有限责任公司张江分公司',
    })
    // Short vouchers come in pairs, so that in the double layout two may share a sheet. Only the
    // last, with 46 entries, is longer than a sheet.
    const entryCounts = [2, 2, 12, 12, 46]
    const voucherIds: number[] = []
    for (const [index, entryCount] of entryCounts.entries()) {
      // Half the entries are debits and each has a credit of the same amount. The third voucher,
      // with index 2 and 12 entries, gets debits of 3000 to 3005, so its entries can be told by '
      // 3,0'.
      const debits = Array.from({ length: entryCount / 2 }, (_, line) => 1000 * (index + 1) + line)
      // Every entry is known by its amount, and the sums by theirs.
      const entries = debits.flatMap((yuan): [string, number][] => [
        ['1122', yuan],
        ['2202', -yuan],
      ])
      // Saved one after another, because the check below expects the voucher numbers to follow
      // this order.
      voucherIds.push((await saveTestVoucher(books.admin, 1, { entries })).voucherId)
    }
    const { sheets } = await print(books, { type: 'voucher', voucherIds, layout, doubleGapPx: 24 })

    for (const [index, entryCount] of entryCounts.entries()) {
      const lines = sheets.flatMap(({ text }, sheet) => text.split('\n').map((line) => ({ sheet, line })))
      // The summary text is needed besides the amount: the first voucher has a single debit of
      // 1,000, so its line of sums shows the same figure as its entries.
      const entries = lines.filter(({ line }) => line.includes('测试') && line.includes(` ${index + 1},0`))
      // Gives the sheet of the nth line that holds the text. Sums and signatures stand once for
      // each voucher, so the voucher's index finds its own.
      const sheetOf = (text: string, nth = 0) => lines.filter(({ line }) => line.includes(text))[nth]?.sheet
      expect(entries).toHaveLength(entryCount)
      expect(sheetOf(`记-000${index + 1}`)).toBe(entries[0]!.sheet)
      // Sums and signatures must stay together even for the voucher that is torn.
      expect(sheetOf('制单：王会计', index)).toBe(sheetOf('合计', index))
      // For the 46 entries the comparison must be false: the first entry and the sums lie on
      // different sheets. For the shorter vouchers both are on one.
      expect(entries[0]!.sheet === sheetOf('合计', index)).toBe(entryCount < 46)
    }
    // One line of sums for each voucher, so a torn one doesn't repeat them. The lookup by index
    // above depends on this.
    expect(sheets.flatMap(({ text }) => text.match(/合计/g) ?? [])).toHaveLength(entryCounts.length)
  },
)

test('wherever a long voucher ends, its sums and signatures share a sheet with its last entry', async () => {
  const books = await openPrintBooks()
  const voucherIds: number[] = []
  // One of these lengths just fills its second sheet.
  for (let debitCount = 20; debitCount < 36; debitCount++) {
    // The debits all use 1122 and the one credit 2202, so 2202 marks the last entry of a voucher.
    const debits = Array.from({ length: debitCount }, (): [string, number] => ['1122', 1])
    const entries = [...debits, ['2202', -debitCount] as [string, number]]
    voucherIds.push((await saveTestVoucher(books.admin, 1, { entries })).voucherId)
  }
  const { sheets } = await print(books, { type: 'voucher', voucherIds }, { orientation: 'landscape' })
  // Joins what each sheet has of the three marks, in reading order; a sheet with none adds
  // nothing. If a voucher's last entry were parted from its sums, it would give '2202' and '合计,制单'
  // as two items instead of one.
  const endings = sheets.flatMap(({ text }) => text.match(/2202|合计|制单/g)?.join() ?? [])
  expect(endings).toEqual(voucherIds.map(() => '2202,合计,制单'))
  // Sheets that continue a voucher must repeat the column headings as well.
  expect(sheets.filter(({ text }) => !text.includes('会计科目'))).toEqual([])
})

test('the largest amount stands whole in its cell, also on a page that nobody has looked at', async () => {
  const books = await openPrintBooks()
  const voucherIds: number[] = []
  // With no layout named, vouchers print singly, so the four small ones come first and the large
  // amount stands on the fifth sheet.
  for (const yuan of [1, 1, 1, 1, 99_999_999_999.99])
    voucherIds.push(
      (
        await saveTestVoucher(books.admin, 1, {
          entries: [
            ['1122', yuan],
            ['2202', -yuan],
          ],
        })
      ).voucherId,
    )
  const { sheets } = await print(books, { type: 'voucher', voucherIds })
  // Amounts end at the right edge of their cell, so one that didn't fit would reach further right
  // than the '1.00' of the first sheet.
  const rightOf = (sheet: PdfPage, amount: string) => sheet.words.find(({ text }) => text === amount)!.right
  // Some fonts set it a hair wider. The cell's padding is five points.
  expect(rightOf(sheets[4]!, '99,999,999,999.99')).toBeLessThan(rightOf(sheets[0]!, '1.00') + 3)
})

/**
 * Covers a single month of ledger 1, which is both the start and the end of the period.
 */
function generateStatement({ db }: Books, reportType: ReportType, month = '2026-01') {
  return generateReportSnapshot(db, { ledgerId: 1, reportType, month, startPeriod: month, endPeriod: month })
}

/** The job's pages and its sheets. On none of these may a word leave the margins or lie over another. */
async function print(
  { admin, folder, prepare }: Books,
  payload: unknown,
  settings: Partial<PrintPreviewSettings> = {},
): Promise<{ model: PrintPreviewModel; sheets: PdfPage[]; outputPath: string }> {
  const jobId = await prepare(payload)
  // Runs even with no settings given, since its result is the model that the sheets are compared
  // with.
  const model = await runCommand(admin, updatePrintPreviewSettingsCommand, { jobId, settings })
  const outputPath = join(folder, 'sheets.pdf')
  await runCommand(admin, exportPreparedJobPdfCommand, { jobId, outputPath })
  // The export must leave no window open behind it.
  expect(platform.windows.list()).toEqual([])

  const sheets = readPdf(outputPath)
  // Takes the margins from the settings the model came back with, as these may differ from what
  // the test asked for.
  const margins = PRESETS.margin[model.settings.marginPreset]
  const [x, y] = [margins.paddingXMm * POINTS_PER_MM, margins.paddingYMm * POINTS_PER_MM]
  for (const { width, height, words } of sheets) {
    // Some fonts claim far more height than their letters have, so a word stands where its middle is.
    const placed = words.map((word) => ({ ...word, middle: (word.top + word.bottom) / 2 }))
    // Left and right edges may stray by one point. Vertically only the middle of the word counts,
    // and it must lie within the margins.
    const outside = placed.filter(
      ({ left, right, middle }) => left < x - 1 || right > width - x + 1 || middle < y || middle > height - y,
    )
    // Two words share a line if their middles are less than 3 points apart, and they collide if
    // they overlap by more than 3. Words from 10 to 50 and from 45 to 80 overlap by 5 and are
    // reported; if the second began at 48, the overlap of 2 would pass.
    const covered = placed.filter((word) =>
      placed.some(
        (other) =>
          other !== word &&
          Math.abs(other.middle - word.middle) < 3 &&
          Math.min(other.right, word.right) - Math.max(other.left, word.left) > 3,
      ),
    )
    // A blank sheet has no words to fail the two filters, so emptiness is checked as well.
    // Comparing the lists themselves makes a failure show the words at fault.
    expect({ isEmpty: words.length === 0, outside, covered }).toEqual({
      isEmpty: false,
      outside: [],
      covered: [],
    })
  }
  return { model, sheets, outputPath }
}
