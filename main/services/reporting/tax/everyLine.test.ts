/*
 * Exports one quarterly declaration from books full of distinct amounts, reads the file back and
 * compares it line by line with the statements built from the same books. The setup runs once, and
 * the tests that follow share its workbook and its books. One test fills a second blank form
 * directly, to reach balance sheet lines for which the books have no amounts. The last ones look
 * at the taxpayer's texts, the print areas and the raw XML of the saved file.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { Workbook } from '@cj-tech-master/excelts'
import { unzip } from '@cj-tech-master/excelts/archive'
import { beforeAll, expect, test } from 'vitest'
import type { ReportTable } from '../../../../shared/contracts/statement.ts'
import { createTestRuntime } from '../../../../test/support/commandContext.ts'
import {
  openStatementBooks,
  type StatementTestBooks,
} from '../../../../test/support/features/statementBooks.ts'
import { createSuiteFolder } from '../../../../test/support/temporaryFolder.ts'
import { getStandardSubjects } from '../../../database/seed/index.ts'
import { buildPairedRows, listLineRoots } from '../statements/basis/balanceSheetForm.ts'
import { ASSETS, LIABILITIES_AND_NET_ASSETS } from '../statements/npo/balanceSheetLines.ts'
import { exportNpoTaxTemplate } from './npoTaxTemplateExport.ts'
import { resolveTemplatePath } from './taxTemplatePaths.ts'
import { fillTaxTemplate } from './templateFilling.ts'

// The second quarter of books with another amount on every subject and every cash-flow item.

const NAME = '=A&B <i>总部</i>'
/**
 * Eighteen digits are more than a JavaScript number holds exactly, so a conversion on the way
 * would change the last ones.
 */
const NUMBER = '123456789012345678'
/**
 * CF07 isn't among them because the entry of each subject already uses it.
 */
const ITEMS = ['CF08', 'CF09', 'CF10', 'CF11', 'CF12', 'CF13', 'CF14', 'CF16', 'CF17', 'CF18', 'CF19', 'CF20']
/** As a template adds them: only such subjects stand on the two lines for all other current amounts. */
const ADDED_SUBJECTS = [
  { code: '1999', category: 'asset', balance_direction: 1 },
  { code: '2999', category: 'liability', balance_direction: -1 },
]

const outputPath = join(createSuiteFolder(), 'declaration.xlsx')
const workbook = new Workbook()
let books: StatementTestBooks

beforeAll(async () => {
  books = await openStatementBooks({ standard: 'npo', name: NAME })
  const { db, ledgerId, post } = books
  // The blanks around the number must be gone in the form, since the export trims it.
  db.prepare('UPDATE ledgers SET taxpayer_identification_number = ?').run(` ${NUMBER} `)
  for (const subject of ADDED_SUBJECTS) {
    db.prepare(
      `INSERT INTO subjects (ledger_id, code, name, category, balance_direction, level)
       VALUES (1, :code, :code, :category, :balance_direction, 1)`,
    ).run(subject)
  }
  const chart = getStandardSubjects('npo')
  // Only subjects without children take entries here. Codes that begin with 100 or 3 are left out,
  // as the entries below use 1001, 1002, 3101 and 3102 for the other side.
  const leaves = [...chart, ...ADDED_SUBJECTS].filter(
    ({ code }) => !/^(100|3)/.test(code) && !chart.some((other) => other.parent_code === code),
  )
  let count = 0
  // In yuan with two decimals: the first call gives (7 + 100003) / 100 = 1000.10, the second (56 +
  // 100003) / 100 = 1000.59. The cubes make the steps between amounts unequal, so that swapped
  // lines or wrong sums don't match by chance.
  const nextYuan = () => ((++count) ** 3 * 7 + 100_003) / 100

  // Codes are compared as text: '1999' and '2999' come before '3', while '410101' doesn't and so
  // gets no opening balance.
  const held = leaves.filter(({ code }) => code < '3')
  const opening = held.map(({ code, balance_direction }) => [code, balance_direction * nextYuan()] as const)
  // Rounded to cents, because adding many decimal fractions leaves a small error that would keep
  // the opening from balancing.
  const rest = opening.reduce((sum, [, yuan]) => sum + yuan, 0).toFixed(2)
  // The opening must add up to 0: 500000 - 300000 - 200000 cancel out, and 3102 also takes the
  // opposite of the sum of all other subjects.
  await books.saveOpening('2026-01', {
    ...Object.fromEntries(opening),
    1001: 5e5,
    3101: -3e5,
    3102: -(2e5 + Number(rest)).toFixed(2),
  })
  // February lies before the quarter and July after it, so a declaration that took the wrong
  // months would show other amounts.
  for (const period of ['2026-02', '2026-04', '2026-06', '2026-07']) {
    await books.enter(period)
    for (const { code, balance_direction } of leaves) {
      const yuan = balance_direction * nextYuan()
      // The two lines of an entry cancel out. The sign follows the subject's balance direction, so
      // that its balance grows on its usual side.
      await post([code, yuan], ['1002', -yuan, 'CF07'])
    }
    for (const item of ITEMS) {
      const yuan = nextYuan()
      await post(['1002', yuan, item], ['1121', -yuan])
    }
    const released = nextYuan()
    await post(['3102', released], ['3101', -released])
    await books.draft(['1002', 1], ['410101', -1])
  }

  // No overwrite is asked for, so the export relies on the file not being there yet.
  const request = { ledgerId, declarationType: 'quarterly', year: 2026, quarter: 2, outputPath } as const
  // The data folder is a neighbour of the output file: join drops the file name when it meets the
  // two dots.
  await exportNpoTaxTemplate(db, createTestRuntime(join(outputPath, '../data')), request)
  await workbook.xlsx.readFile(outputPath)
})

/** The label and the amounts of each numbered line of a sheet, as a reader sees them who doesn't recalculate. */
function readForm(name: string, label: string, number: string, amounts: string, form = workbook) {
  // Starts at row 7, below the rows that name the taxpayer and the days.
  const rows = form.getWorksheet(name)!.getRows(7, 40)!
  // A line counts only if its number cell holds a number, which drops the headings. The string of
  // amount columns is spread into letters, so 'DE' reads D and E.
  return rows
    .filter((row) => typeof row.getCell(number).value === 'number')
    .map((row) => [label, ...amounts].map((column) => row.getCell(column)))
    .map((cells) => cells.map((cell) => (cell.formula ? cell.result : cell.value)))
}

/**
 * Takes the cells from `from` up to but not including `to`, the label first. Rows without amounts
 * and labels that end in a colon are headings. The statement counts in cents and the form in yuan,
 * hence the division by 100.
 */
function readStatement({ tables }: { tables: ReportTable[] }, from: number, to: number) {
  return tables[0]!.rows
    .map(({ cells }) => cells.slice(from, to).map(({ value }) => value))
    .filter(([label, amount]) => typeof amount === 'number' && !String(label).endsWith('：'))
    .map(([label, ...amounts]) => [label, ...amounts.map((cents) => Number(cents) / 100)])
}

/** A swap of two lines, or a sum that leaves one out, shows only where the amounts differ and are not 0. */
function expectTelling(lines: unknown[][], emptyLabels: string[]) {
  // Looks at the last amount of each line only. The lines with 0 there must be exactly the
  // expected ones, in their order, and the others must all differ.
  expect(lines.filter((line) => line.at(-1) === 0).map(([label]) => label)).toEqual(emptyLabels)
  const amounts = lines.map((line) => line.at(-1)).filter(Boolean)
  expect(new Set(amounts).size).toBe(amounts.length)
}

test('the balance sheet', () => {
  const statement = books.build('balance_sheet', '2026-06')
  // A row of the balance sheet holds two lines side by side: cells 0 to 2 are an asset with its
  // two amounts, cells 3 to 5 a liability or net asset with its own.
  const [assets, liabilities] = [readStatement(statement, 0, 3), readStatement(statement, 3, 6)]
  expectTelling(assets, ['一年内到期的长期投资'])
  expectTelling(liabilities, ['一年内到期的长期负债', '其他长期负债'])
  expect(readForm('资产负债表', 'B', 'C', 'DE')).toEqual(assets)
  expect(readForm('资产负债表', 'F', 'G', 'HI')).toEqual(liabilities)
  expect(workbook.getWorksheet('资产负债表')!.getCell('B36').text).toBe('')
})

test('the activity statement', () => {
  const statement = books.build('activity_statement', '2026-04..2026-06', { activityCurrentPeriod: null })
  // The lines numbered 四 and 五 are taken out first, because the rest must match the lines of the
  // form one for one.
  const lines = readStatement(statement, 0, 7).filter(([label]) => !/^[四五]、/.test(String(label)))
  expectTelling(lines, ['三、限定性净资产转为非限定性净资产'])
  expect(readForm('业务活动表', 'B', 'C', 'DEFGHI')).toEqual(lines)
})

test('the cash-flow statement', () => {
  const lines = readStatement(books.build('cashflow_statement', '2026-04..2026-06'), 0, 2)
  expectTelling(lines, ['四、汇率变动对现金的影响额'])
  expect(readForm('现金流量表', 'B', 'D', 'E')).toEqual(lines)
})

test('the lines that no voucher reaches have their places and count in their sums too', async () => {
  const sides = [ASSETS, LIABILITIES_AND_NET_ASSETS]
  // Totals and net values get no amount here, so they have to come out of the other lines.
  const lines = listLineRoots(sides).filter(([key]) => !/_(total|net)$/.test(key))
  // In cents: the first three lines get 100003, 100004 and 100011. The other base gives the second
  // amount column its own range.
  const nets = (base: number) => new Map(lines.map(([key], index) => [key, BigInt(base + index ** 3)]))
  const rows = buildPairedRows(sides, [nets(100_003), nets(700_001)], 'row')
  const balanceSheet = { tables: [{ key: '', columns: [], rows }] }
  const form = await new Workbook().xlsx.readFile(resolveTemplatePath())
  // The effect of exchange rates is the user's to type in.
  form.getWorksheet('现金流量表')!.getCell('E42').value = 7
  fillTaxTemplate(form, {
    ledger: { name: NAME, taxpayer_identification_number: NUMBER },
    period: { startDate: '', endDate: '' },
    balanceSheet,
    activityStatement: {},
    cashflowStatement: {},
  })

  const [assets, liabilities] = [readStatement(balanceSheet, 0, 3), readStatement(balanceSheet, 3, 6)]
  expectTelling([...assets, ...liabilities], [])
  expect(readForm('资产负债表', 'B', 'C', 'DE', form)).toEqual(assets)
  expect(readForm('资产负债表', 'F', 'G', 'HI', form)).toEqual(liabilities)
  // The empty cash-flow statement writes no cell, so the typed 7 stays. The net increase must then
  // be 7 as well, which shows that the typed line counts in the sum.
  expect(readForm('现金流量表', 'B', 'D', 'E', form).slice(-2)).toEqual([
    ['四、汇率变动对现金的影响额', 7],
    ['五、现金及现金等价物净增加额', 7],
  ])
})

// The first sheet holds the texts themselves. The other two take them by formulas, so there the
// stored result is read. The addresses stand in the order number, name, first day, last day.
test.each([
  ['资产负债表', 'value', 'C3 G3 C4 G4'],
  ['业务活动表', 'result', 'C3 G3 C4 G4'],
  ['现金流量表', 'result', 'C3 C4 C5 E5'],
] as const)('%s names the taxpayer and the days as texts', (name, part, addresses) => {
  const texts = addresses.split(' ').map((address) => workbook.getWorksheet(name)!.getCell(address)[part])
  expect(texts).toEqual([NUMBER, NAME, '2026-04-01', '2026-06-30'])
})

test('each sheet prints the cells of the form and nothing beside them', () => {
  const areas = workbook.worksheets.map(({ pageSetup }) => pageSetup.printArea)
  // The area must end at the sheet's last used cell at the bottom right.
  expect(areas).toEqual(workbook.worksheets.map(({ dimensions }) => `A1:${dimensions.br}`))
})

test('a spreadsheet is asked to work out every formula anew', async () => {
  // The XML is read straight from the archive, because one of the two flags is put in after the
  // workbook has been written.
  const entry = await unzip(readFileSync(outputPath)).get('xl/workbook.xml')
  expect(Buffer.from(await entry!.bytes()).toString()).toMatch(
    /<calcPr forceFullCalc="1"[^>]* fullCalcOnLoad="1"/,
  )
})
