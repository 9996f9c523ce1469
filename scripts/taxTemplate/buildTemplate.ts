/*
 * Assembles the blank declaration as a workbook of three sheets: balance sheet, activities and
 * cash flow. Each sheet function opens its page with `addSheet`, then places the identity cells,
 * the column heads and the lines, which `putLines` turns into rows from FIRST_AMOUNT_ROW down.
 * Sums given as line numbers become cell formulas there. The identity has its blank cells on the
 * balance sheet alone; the other two sheets read it from there by formula.
 */
import { Workbook, type Worksheet } from '@cj-tech-master/excelts'
import {
  CLOSING_UNBALANCED,
  FIRST_AMOUNT_ROW,
  OPENING_UNBALANCED,
} from '../../main/services/reporting/tax/amountFormulas.ts'
import { ACTIVITY_LINES, ASSET_LINES, CASHFLOW_LINES, type FormLine, LIABILITY_LINES } from './formLines.ts'
import { addSheet, CAPTION, getLineStyles, HEAD, IDENTITY, put, WARNING } from './formLook.ts'

/** Where the parts of a line stand. */
interface Columns {
  /** One column, or the first and the last of several. */
  label: string[]
  number: string
  amounts: string[]
  /** Columns that add two others of their row. */
  crossSums?: Record<string, string[]>
}

/**
 * Matched by index with both lists of places below, so all three must keep one order.
 */
const IDENTITY_CAPTIONS = ['纳税人识别号：', '纳税人名称：', '所属期起：', '所属期止：']

/** The cell of each caption, and the range of what it names. */
const WIDE_IDENTITY = [
  ['B3', 'C3:E3'],
  ['F3', 'G3:I3'],
  ['B4', 'C4:E4'],
  ['F4', 'G4:I4'],
] as const
const NARROW_IDENTITY = [
  ['B3', 'C3:E3'],
  ['B4', 'C4:E4'],
  ['B5', 'C5'],
  ['D5', 'E5'],
] as const

/** The blank form of the non-profit tax declaration. */
export function buildTemplate(): Workbook {
  const workbook = new Workbook()
  workbook.creator = 'Zelk Accounting'
  addBalanceSheet(workbook)
  addActivitySheet(workbook)
  addCashflowSheet(workbook)
  return workbook
}

function addBalanceSheet(workbook: Workbook): void {
  const half = [21, 4.5, 14.5, 14.5]
  const sheet = addSheet(workbook, '资产负债表', { widths: [...half, ...half], rowHeight: 26, lastRow: 36 })
  for (const [index, [caption, range]] of WIDE_IDENTITY.entries()) {
    put(sheet, caption, IDENTITY_CAPTIONS[index], CAPTION)
    // As a number, an id of 18 digits would lose its last three.
    put(sheet, range, null, { ...IDENTITY, numFmt: '@' })
  }
  // Has to follow `addSheet`, which gives this row the common height.
  sheet.getRow(5).height = 6
  putHeads(sheet, { B6: '资产', C6: '行次', D6: '年初数', E6: '期末数' })
  putHeads(sheet, { F6: '负债和净资产', G6: '行次', H6: '年初数', I6: '期末数' })
  putLines(sheet, ASSET_LINES, { label: ['B'], number: 'C', amounts: ['D', 'E'] })
  putLines(sheet, LIABILITY_LINES, { label: ['F'], number: 'G', amounts: ['H', 'I'] })
  // Row 35 is written out, so both lists must end there. A difference between the opening totals
  // is reported first and hides one between the closing totals.
  const formula = `IF(D35<>H35,"${OPENING_UNBALANCED}",IF(E35<>I35,"${CLOSING_UNBALANCED}",""))`
  put(sheet, 'B36:I36', { formula }, WARNING)
}

function addActivitySheet(workbook: Workbook): void {
  const widths = [38, 5, 17, 17, 17, 17, 17, 17]
  const sheet = addSheet(workbook, '业务活动表', { widths, rowHeight: 20, lastRow: 27, landscape: true })
  putIdentityCopy(sheet, WIDE_IDENTITY)
  putHeads(sheet, { 'B5:B6': '项目', 'C5:C6': '行次', 'D5:F5': '本期数', 'G5:I5': '本年累计数' })
  putHeads(sheet, { D6: '非限定性', E6: '限定性', F6: '合计', G6: '非限定性', H6: '限定性', I6: '合计' })
  putLines(sheet, ACTIVITY_LINES, {
    label: ['B'],
    number: 'C',
    amounts: ['D', 'E', 'G', 'H'],
    crossSums: { F: ['D', 'E'], I: ['G', 'H'] },
  })
}

function addCashflowSheet(workbook: Workbook): void {
  const sheet = addSheet(workbook, '现金流量表', { widths: [16, 38, 11, 22], rowHeight: 18, lastRow: 43 })
  putIdentityCopy(sheet, NARROW_IDENTITY)
  putHeads(sheet, { 'B6:C6': '项目', D6: '行次', E6: '本期金额' })
  putLines(sheet, CASHFLOW_LINES, { label: ['B', 'C'], number: 'D', amounts: ['E'] })
}

/** Shows what the balance sheet's head holds; an empty cell there as nothing, not as 0. */
function putIdentityCopy(sheet: Worksheet, places: typeof WIDE_IDENTITY | typeof NARROW_IDENTITY): void {
  for (const [index, [caption, range]] of places.entries()) {
    // The source is the balance sheet's place, whichever layout is being filled: the third caption
    // reads C4, also where the narrow layout shows it in C5.
    const source = WIDE_IDENTITY[index]![1].split(':')[0]
    put(sheet, caption, IDENTITY_CAPTIONS[index], CAPTION)
    put(sheet, range, { formula: `资产负债表!${source}&""` }, IDENTITY)
  }
}

function putHeads(sheet: Worksheet, heads: Record<string, string>): void {
  for (const [range, text] of Object.entries(heads)) put(sheet, range, text, HEAD)
}

function putLines(sheet: Worksheet, lines: FormLine[], columns: Columns): void {
  const rowOf = (number: string) =>
    FIRST_AMOUNT_ROW + lines.findIndex((line) => line.number === Number(number))
  const round = (expression: string) => ({ formula: `ROUND(${expression},2)`, result: 0 })
  for (const [index, line] of lines.entries()) {
    const row = FIRST_AMOUNT_ROW + index
    const styles = getLineStyles(line)
    const hasAmounts = line.number !== undefined
    // Two label columns give a range such as B7:C7, which `put` merges; one gives a single cell.
    put(sheet, columns.label.map((column) => column + row).join(':'), line.label || null, styles.label)
    put(sheet, columns.number + row, line.number ?? null, styles.number)
    for (const column of columns.amounts) {
      // In column D, "14-15" of the assets becomes D22-D23. Signs stay as they are, since only the
      // digits are replaced.
      const sum = line.sum?.replace(/\d+/g, (number) => column + rowOf(number))
      // A heading's amount stays empty, a sum line gets its formula, and any other line starts at
      // 0.
      put(sheet, column + row, hasAmounts ? (sum ? round(sum) : 0) : null, styles.amount)
    }
    for (const [column, added] of Object.entries(columns.crossSums ?? {})) {
      const sum = added.map((other) => other + row).join('+')
      put(sheet, column + row, hasAmounts ? round(sum) : null, styles.amount)
    }
  }
}
