/*
 * Writes a taxpayer, a period and three statements into the blank form. The workbook's structure
 * is checked first, then the identity goes in, then the amounts, line by line, matched by label
 * and not by row number. Cells with formulas keep them, and the results stored with them are
 * brought up to date, so that a reader who doesn't recalculate sees the right texts and sums.
 */
import type { Cell, Workbook, Worksheet } from '@cj-tech-master/excelts'
import type { LedgerRow } from '../../../../shared/contracts/requests/ledger.ts'
import type { ReportSnapshotContent } from '../../../../shared/contracts/statement.ts'
import type { TableRow } from '../../../../shared/contracts/table.ts'
import { refreshAmountFormulaCaches } from './amountFormulas.ts'
import type { NpoTaxTemplatePeriod } from './declarationPeriod.ts'
import { cellHasFormula, describeCell, getCellText, setFormulaResult } from './templateCells.ts'
import { buildLabelAliases, getMappedRow, type LabelAliases, tableRowsByLabel } from './templateLabels.ts'

type Taxpayer = Pick<LedgerRow, 'name' | 'taxpayer_identification_number'>
type Dates = Pick<NpoTaxTemplatePeriod, 'startDate' | 'endDate'>
type Statement = Pick<ReportSnapshotContent, 'tables'>

/** All that goes into the form. */
export interface TaxDeclaration {
  ledger: Taxpayer
  period: Dates
  balanceSheet: Statement
  activityStatement: Statement
  cashflowStatement: Statement
}

/**
 * validateTemplate takes the sheets apart in this order, so the two must change together.
 */
const REQUIRED_SHEETS = ['资产负债表', '业务活动表', '现金流量表']
/**
 * Statements count in cents, the form in yuan.
 */
const MONEY_SCALE = 100

/** Writes a declaration into the blank form. Its look and its formulas stay. */
export function fillTaxTemplate(workbook: Workbook, declaration: TaxDeclaration): void {
  const { ledger, period } = declaration
  // Comes before the first write, so a workbook that doesn't match is refused unchanged.
  const { balance, activity, cashflow } = validateTemplate(workbook)
  const aliases = buildLabelAliases()
  fillIdentity(balance, ledger, period)
  refreshIdentityFormulaCaches(activity, cashflow, ledger, period)
  fillBalanceSheet(balance, declaration.balanceSheet, aliases)
  fillActivitySheet(activity, declaration.activityStatement, aliases)
  fillCashflowSheet(cashflow, declaration.cashflowStatement, aliases)
  // Has to come last, since the sums depend on the amounts written above.
  refreshAmountFormulaCaches(workbook)
}

function validateTemplate(workbook: Workbook) {
  const [balance, activity, cashflow] = REQUIRED_SHEETS.map((name) => {
    const sheet = workbook.getWorksheet(name)
    if (!sheet) throw new Error(`税务模板结构不匹配：缺少 ${name}`)
    return sheet
  }) as [Worksheet, Worksheet, Worksheet]
  // These four labels belong to the cells that fillIdentity writes. The two B10 labels below show
  // that the other sheets have their lines where they are expected.
  assertSheetText(balance, 'B3', '纳税人识别号')
  assertSheetText(balance, 'F3', '纳税人名称')
  assertSheetText(balance, 'B4', '所属期起')
  assertSheetText(balance, 'F4', '所属期止')
  assertSheetText(activity, 'B10', '提供服务收入')
  assertSheetText(cashflow, 'B10', '提供服务收到的现金')
  return { balance, activity, cashflow }
}

function assertSheetText(sheet: Worksheet, address: string, marker: string): void {
  const cell = sheet.getCell(address)
  // The marker may stand anywhere in the text, so added signs or blanks around it do no harm.
  if (!getCellText(cell).includes(marker)) throw new Error(`税务模板结构不匹配：${describeCell(cell)}`)
}

function fillIdentity(balance: Worksheet, ledger: Taxpayer, period: Dates): void {
  // Stays a text: as a number, a long one would lose its last digits.
  balance.getCell('C3').value = ledger.taxpayer_identification_number
  balance.getCell('G3').value = ledger.name
  balance.getCell('C4').value = period.startDate
  balance.getCell('G4').value = period.endDate
}

/** The other two sheets take the identity from the first by formulas. */
function refreshIdentityFormulaCaches(
  activity: Worksheet,
  cashflow: Worksheet,
  ledger: Taxpayer,
  period: Dates,
): void {
  // The addresses given to refresh must follow this order: number, name, first day, last day.
  const texts = [ledger.taxpayer_identification_number, ledger.name, period.startDate, period.endDate]
  const refresh = (sheet: Worksheet, addresses: string[]) => {
    for (const [index, address] of addresses.entries())
      setFormulaResult(sheet.getCell(address), texts[index]!)
  }
  refresh(activity, ['C3', 'G3', 'C4', 'G4'])
  // This sheet has the same four texts at other addresses.
  refresh(cashflow, ['C3', 'C4', 'C5', 'E5'])
}

function fillBalanceSheet(sheet: Worksheet, statement: Statement, aliases: LabelAliases): void {
  // The sheet shows two lines side by side, and so does each row of the statement. Labels in B
  // take cells 1 and 2, labels in F take cells 4 and 5; cells 0 and 3 are the labels themselves.
  fillLines(sheet, statement, aliases, 'B', { D: 1, E: 2 })
  fillLines(sheet, statement, aliases, 'F', { H: 4, I: 5 })
}

function fillActivitySheet(sheet: Worksheet, statement: Statement, aliases: LabelAliases): void {
  fillLines(sheet, statement, aliases, 'B', { D: 1, E: 2, G: 4, H: 5 })
}

function fillCashflowSheet(sheet: Worksheet, statement: Statement, aliases: LabelAliases): void {
  fillLines(sheet, statement, aliases, 'B', { E: 1 })
}

/** `positions`: for each column of the form, which cell of the statement's row it takes. */
function fillLines(
  sheet: Worksheet,
  statement: Statement,
  aliases: LabelAliases,
  labelColumn: string,
  positions: Record<string, number>,
): void {
  // A balance sheet row is found under the labels of both its halves, and `positions` then picks
  // the right half.
  const lines = tableRowsByLabel(statement)
  sheet.eachRow((row) => {
    const line = getMappedRow(lines, aliases, getCellText(row.getCell(labelColumn)))
    // A row of the form without a counterpart stays as it is, with whatever it already holds.
    if (!line) return
    for (const [column, position] of Object.entries(positions)) {
      setAmountCell(row.getCell(column), getAmount(line, position))
    }
  })
}

/** In cents. A heading has empty texts where its amounts would stand. */
function getAmount({ cells }: TableRow, position: number): number {
  // A position beyond the row's last cell gives 0 too, so a matched line shows 0 and doesn't keep
  // an old amount.
  const value = cells[position]?.value
  return typeof value === 'number' ? value : 0
}

function setAmountCell(cell: Cell, cents: number): void {
  // A total with a formula is skipped even if the statement has a row for it, so that it goes on
  // following its lines. Elsewhere 123 cents become 1.23.
  if (!cellHasFormula(cell)) cell.value = cents / MONEY_SCALE
}
