/*
 * Works out the amount formulas of a workbook and writes each result into its cell.
 * refreshAmountFormulaCaches walks the sheets; the evaluator computes a cell once, following its
 * references first, and computeFormula reads the text piece by piece. Sums stay Decimal until they
 * are stored, which avoids binary fractions. What can't be understood throws, and results stored
 * before that stay in the workbook.
 */
import type { Cell, Workbook, Worksheet } from '@cj-tech-master/excelts'
import { Decimal } from 'decimal.js'
import { cellHasFormula, describeCell, setFormulaResult } from './templateCells.ts'

// Previews and readers that don't recalculate show the results stored beside the formulas. So they are worked out
// here, for the one kind of formula that the form has: ROUND(cells added and subtracted,2).

export const FIRST_AMOUNT_ROW = 7

export const OPENING_UNBALANCED = '提示：资产总计年初数与负债和资产总计年初数不等'
export const CLOSING_UNBALANCED = '提示：资产总计期末数与负债和净资产总计期末数不等'

const FORMULA = /^ROUND\((.*),2\)$/is
/**
 * An optional sheet name before "!", then the address. It matches only at the start of the text,
 * and only capital column letters.
 */
const REFERENCE = /^(?:([^!()+,-]+)!)?([A-Z]+\d+)/

type Evaluate = (cell: Cell) => Decimal

/** Stores the result of every amount formula, and whether the two sides of the balance sheet agree. */
export function refreshAmountFormulaCaches(workbook: Workbook): void {
  const balanceSheet = workbook.getWorksheet('资产负债表')!
  const balanceCheck = balanceSheet.getCell('B36')
  const evaluate = createEvaluator()
  for (const sheet of workbook.worksheets) {
    sheet.eachRow((row, rowNumber) => {
      if (rowNumber < FIRST_AMOUNT_ROW) return
      row.eachCell((cell) => {
        // The balance check is no ROUND formula and would be refused. The result needs no use
        // here, as evaluate stores it.
        if (cellHasFormula(cell) && cell !== balanceCheck) evaluate(cell)
      })
    })
  }
  setFormulaResult(balanceCheck, checkBalance(balanceSheet, evaluate))
}

function checkBalance(sheet: Worksheet, evaluate: Evaluate): string {
  // The comparison is exact, with no tolerance for a cent.
  const agree = (left: string, right: string) =>
    evaluate(sheet.getCell(left)).eq(evaluate(sheet.getCell(right)))
  const [openingAgrees, closingAgrees] = [agree('D35', 'H35'), agree('E35', 'I35')]
  if (!openingAgrees) return OPENING_UNBALANCED
  return closingAgrees ? '' : CLOSING_UNBALANCED
}

function createEvaluator(): Evaluate {
  const results = new Map<Cell, Decimal>()
  // A cell that has begun but has no result is still being worked out, so meeting it again means
  // that it depends on itself, as when D7 uses E7 and E7 uses D7.
  const begun = new Set<Cell>()
  return function evaluate(cell) {
    if (!cellHasFormula(cell)) return readNumber(cell)
    const known = results.get(cell)
    if (known) return known
    if (begun.has(cell)) throw new Error(`税务模板公式循环引用：${describeCell(cell)}`)
    begun.add(cell)
    const result = computeFormula(cell, evaluate)
    setFormulaResult(cell, result.toNumber())
    results.set(cell, result)
    return result
  }
}

function readNumber(cell: Cell): Decimal {
  const { value } = cell
  // Blank cells count as zero, while any other text is refused.
  if (value == null || value === '') return new Decimal(0)
  if (typeof value !== 'number') throw new Error(`税务模板金额单元格不是数值：${describeCell(cell)}`)
  return new Decimal(value)
}

function computeFormula(cell: Cell, evaluate: Evaluate): Decimal {
  const unsupported = () => new Error(`税务模板金额公式不受支持：${describeCell(cell)}`)
  const formula = FORMULA.exec(cell.formula!.replace(/^=/, ''))
  if (!formula) throw unsupported()
  // The part not read yet; take cuts from its front, and the two readers below advance through it
  // by calling take.
  let rest = formula[1]!

  function take(sign: string): boolean {
    const isNext = rest.startsWith(sign)
    if (isNext) rest = rest.slice(sign.length)
    return isNext
  }

  // Goes from left to right, so 5-2+1 is 4; brackets come back here through readTerm.
  function readExpression(): Decimal {
    let sum = readTerm()
    for (;;) {
      if (take('+')) sum = sum.plus(readTerm())
      else if (take('-')) sum = sum.minus(readTerm())
      else return sum
    }
  }

  function readTerm(): Decimal {
    if (take('(')) {
      const inner = readExpression()
      if (!take(')')) throw new Error('税务模板公式括号不匹配')
      return inner
    }
    const [reference, sheetName, address] = REFERENCE.exec(rest) ?? []
    if (!reference) throw unsupported()
    take(reference)
    const sheet = sheetName ? cell.workbook.getWorksheet(sheetName) : cell.worksheet
    if (!sheet) throw new Error(`税务模板公式引用的工作表不存在：${sheetName}`)
    // A referenced formula arrives already rounded to two places, so sums build on the rounded
    // amounts.
    return evaluate(sheet.getCell(address!))
  }

  const value = readExpression()
  // Leftover text, such as the *2 of D8*2, means that the formula holds more than sums.
  if (rest) throw unsupported()
  // Halves go away from zero: 1.005 becomes 1.01 and -1.005 becomes -1.01.
  return value.toDecimalPlaces(2, Decimal.ROUND_HALF_UP)
}
