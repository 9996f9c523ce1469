/*
 * Fills small workbooks in memory, refreshes them and checks the results stored beside the
 * formulas, the refusals and the warning in B36.
 */
import { type CellValue, Workbook } from '@cj-tech-master/excelts'
import { expect, test } from 'vitest'
import { refreshAmountFormulaCaches } from './amountFormulas.ts'

/** A balance sheet with these cells, refreshed. A text that begins with "=" is a formula. */
function refresh(cells: Record<string, CellValue>) {
  const workbook = new Workbook()
  const sheet = workbook.addWorksheet('资产负债表')
  workbook.addWorksheet('附表').getCell('A1').value = 7
  for (const [address, value] of Object.entries(cells)) {
    const isFormula = typeof value === 'string' && value.startsWith('=')
    // The stored 999 is wrong on purpose, so a right result can only come from the refresh.
    sheet.getCell(address).value = isFormula ? { formula: value.slice(1), result: 999 } : value
  }
  refreshAmountFormulaCaches(workbook)
  return sheet
}

/**
 * D12 is a formula itself, so using it needs a nested evaluation. D10 tests decimal rounding: as a
 * binary fraction 1.005 lies just below the half and would give 1.00.
 */
const CELLS = { D8: 0.1, D9: 0.2, D10: 1.005, D11: '文字', D12: '=ROUND(D8+D9,2)', D13: '' }

test.each([
  ['ROUND(D8+D9-D12,2)', 0],
  ['round(D8-(D9-D12)+D13+D99,2)', 0.2],
  ['ROUND(D10,2)', 1.01],
  ['ROUND(D99-D10,2)', -1.01],
  ['ROUND(附表!A1+D12,2)', 7.3],
])('%s is %d, and stays a formula', (formula, result) => {
  const cell = refresh({ ...CELLS, D7: `=${formula}` }).getCell('D7')
  expect([cell.formula, cell.result]).toEqual([formula, result])
})

/**
 * The name ROUND may be in small letters, but a reference may not, and spaces, signs in front and
 * other functions are refused.
 */
const UNSUPPORTED = [
  'ROUND(D8, 2)',
  'ROUND(d8,2)',
  'ROUND($D$8,2)',
  'ROUND(SUM(D8:D10),2)',
  'ROUND(-D8,2)',
  'ROUND(D8*2,2)',
  'D8',
]

test.each([
  ...UNSUPPORTED.map((formula) => [formula, '税务模板金额公式不受支持：资产负债表!D7']),
  ['ROUND((D8+D9,2)', '税务模板公式括号不匹配'],
  ['ROUND(其他表!D8,2)', '税务模板公式引用的工作表不存在：其他表'],
  ['ROUND(D11,2)', '税务模板金额单元格不是数值：资产负债表!D11'],
  ['ROUND(E7,2)', '税务模板公式循环引用：资产负债表!D7'],
])('%s is refused', (formula, message) => {
  expect(() => refresh({ ...CELLS, D7: `=${formula}`, E7: '=ROUND(D7,2)' })).toThrow(message)
})

test.each([
  [0.3, 5, ''],
  [0.3, 5.01, '提示：资产总计期末数与负债和净资产总计期末数不等'],
  [0.31, 5.01, '提示：资产总计年初数与负债和资产总计年初数不等'],
])('assets of 0.30 and 5.00 against %d and %d', (H35, I35, warning) => {
  // The IF in B36 would be refused as an amount formula, so this also shows that the cell is left
  // out. If both columns differ, the opening one is reported.
  const sheet = refresh({ ...CELLS, D35: '=ROUND(D12,2)', E35: 5, H35, I35, B36: '=IF(D35=H35,"","…")' })
  expect(sheet.getCell('B36').result).toBe(warning)
})
