/*
 * Exports one journal through the export command and through hand-written loops over excelts and
 * pdfkit, and compares the times for each format. The journal is read once, before any timing, and
 * turned into plain lines. The command gets these lines wrapped as cells and the bare writers get
 * them as they are, so both sides start from the same values in memory. The formats are measured
 * one after the other.
 */
import { createWriteStream } from 'node:fs'
import { join } from 'node:path'
import { finished } from 'node:stream/promises'
import { setImmediate } from 'node:timers/promises'
import { WorkbookWriter } from '@cj-tech-master/excelts'
import PDFDocument from 'pdfkit'
import { getJournalCommand } from '../../main/commands/books/bookCommands.ts'
import { exportBookQueryCommand } from '../../main/commands/books/bookExportCommands.ts'
import { layOutByCharacter } from '../../main/services/books/export/characterRuns.ts'
import { findCjkFont } from '../../main/services/books/export/cjkFont.ts'
import { amountText } from '../../shared/money.ts'
import { toVoucherLabel } from '../../shared/vouchers/voucherLabel.ts'
import { runCommand } from '../../test/support/books.ts'
import { createTestContext, createTestRuntime } from '../../test/support/commandContext.ts'
import type { Measurement } from './all.ts'
import { createBenchFolder } from './support/benchFolder.ts'
import { openLargeBooks } from './support/largeBooks.ts'
import { measureSideBySide } from './support/sideBySide.ts'

type Line = (string | number)[]

const LABELS = ['日期', '凭证号', '摘要', '科目编码', '科目名称', '借方', '贷方']

/** A journal of 100,000 rows through the export command, and by the plainest loop over the same library. */
export async function run(): Promise<Measurement[]> {
  const folder = createBenchFolder()
  const context = createTestContext({
    db: openLargeBooks(),
    isAdmin: true,
    runtime: createTestRuntime(folder),
  })
  const query = { ledgerId: 1, startDate: '2026-09-01', endDate: '2026-09-30' }
  // Amounts come in hundredths and leave as decimals: 12345 becomes 123.45. They must stay
  // numbers, since the type of a value is what marks it as an amount from here on, both in the
  // table and in the bare writers.
  const lines = (await runCommand(context, getJournalCommand, query)).map(
    (row): Line => [
      row.voucher_date,
      toVoucherLabel(row.voucher_word, row.voucher_number),
      row.summary,
      row.subject_code,
      row.subject_name,
      row.debit_amount / 100,
      row.credit_amount / 100,
    ],
  )
  const table = {
    title: '序时账',
    columns: LABELS.map((label) => ({ label })),
    rows: lines.map((line) => ({
      cells: line.map((value) => ({ value, isAmount: typeof value === 'number' })),
    })),
  }
  const measure = (format: string, writeBare: (path: string, lines: Line[]) => Promise<void>) =>
    measureSideBySide(`100,000 rows of a book as ${format}, beside the bare loop`, {
      action: () => runCommand(context, exportBookQueryCommand, { ...table, format }),
      yardstick: () => writeBare(join(folder, `bare.${format}`), lines),
      rounds: 3,
      limit: 1.5,
    })
  return [await measure('xlsx', writeBareSheet), await measure('pdf', writeBarePdf)]
}

async function writeBareSheet(filename: string, lines: Line[]): Promise<void> {
  const workbook = new WorkbookWriter({ filename, useStyles: true, useSharedStrings: true })
  const sheet = workbook.addWorksheet('序时账')
  // Two style objects serve all cells, so none is built per cell.
  const text = { font: { name: '宋体', size: 10 }, border: { bottom: { style: 'thin' } } } as const
  const amount = { ...text, numFmt: '#,##0.00' }
  for (const [index, line] of lines.entries()) {
    const row = sheet.addRow(line)
    row.eachCell((cell) => {
      cell.style = typeof cell.value === 'number' ? amount : text
    })
    // A committed row is passed on to the file and can't be changed any more, so its styles have
    // to be set before.
    row.commit()
    // The loop itself never waits otherwise; this pause after rows 0, 500, 1000 and so on lets the
    // streams write what has piled up.
    if (index % 500 === 0) await setImmediate()
  }
  await workbook.commit()
}

async function writeBarePdf(path: string, lines: Line[]): Promise<void> {
  // The loop adds a page at row 0 already, so an automatic first page would stay blank.
  const document = new PDFDocument({ size: 'A4', autoFirstPage: false })
  const stream = document.pipe(createWriteStream(path))
  layOutByCharacter(
    document.font((await findCjkFont()) as unknown as PDFKit.Mixins.PDFFontSource).fontSize(7),
  )
  for (const [index, line] of lines.entries()) {
    // The argument is evaluated first, so the page is there before the pause begins, and the rows
    // that follow land on it.
    if (index % 36 === 0) await setImmediate(document.addPage())
    // Row 35 starts at 750 and ends at 768, within the 842 points of an A4 page; row 36 is back at
    // 120 on the next one.
    const top = 120 + (index % 36) * 18
    for (const [column, value] of line.entries()) {
      // Rounding restores whole hundredths, as 1.1 * 100 gives 110.00000000000001.
      const text = typeof value === 'number' ? amountText(Math.round(value * 100)) : value
      document.rect(36 + column * 74, top, 74, 18).stroke()
      document.text(text, 42 + column * 74, top + 5, { lineBreak: false })
    }
  }
  document.end()
  // `end` only starts the last writes. Waiting for the file stream puts them inside the measured
  // time.
  await finished(stream)
}
