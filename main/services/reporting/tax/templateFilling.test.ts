/*
 * Fills the real blank form with small made-up statements. The tests change a label or a sheet
 * first, to see how lines are matched and when a workbook is refused.
 */
import { Workbook, type Worksheet } from '@cj-tech-master/excelts'
import { beforeEach, expect, test } from 'vitest'
import { resolveTemplatePath } from './taxTemplatePaths.ts'
import { fillTaxTemplate } from './templateFilling.ts'

let workbook: Workbook
let balance: Worksheet

// Each test changes the form, so each gets a newly read one.
beforeEach(async () => {
  workbook = new Workbook()
  await workbook.xlsx.readFile(resolveTemplatePath())
  balance = workbook.getWorksheet('资产负债表')!
})

function fill(...balanceRows: (string | number)[][]) {
  const rows = balanceRows.map((values) => ({ key: '', cells: values.map((value) => ({ value })) }))
  fillTaxTemplate(workbook, {
    ledger: { name: '协会', taxpayer_identification_number: '1' },
    period: { startDate: '2024-01-01', endDate: '2024-01-31' },
    balanceSheet: { tables: [{ key: '', columns: [], rows }] },
    activityStatement: {},
    cashflowStatement: {},
  })
}

test.each([
  ['无形资产', 1.23],
  ['（一）其中： 无形（资产）净值：', 1.23],
  [{ richText: [{ text: '十一、文物' }, { text: '文化资产' }] }, 4.56],
  ['受托代理资产', 7.89],
  ['没有的项目', 5],
])('a form that calls a line %j gets %d there', (label, yuan) => {
  balance.getCell('B8').value = label
  // This 5 shows whether the cell was written: a label without a matching row must leave it.
  balance.getCell('D8').value = 5
  // Amounts are in cents, so 123 arrives as 1.23. The heading 五、受托代理资产： normalises to the same
  // label as the line below it, and the line's 789 must win.
  fill(
    ['无形资产：', ''],
    ['无形资产净值', 123],
    ['文物资源', 456],
    ['五、受托代理资产：', ''],
    ['受托代理资产', 789],
  )
  expect(balance.getCell('D8').value).toBe(yuan)
})

test('another workbook in the place of the form is refused', () => {
  workbook.getWorksheet('业务活动表')!.getCell('B10').value = '会费收入'
  expect(() => fill()).toThrow('税务模板结构不匹配：业务活动表!B10')
  // B10 is still wrong here, yet the missing sheet is reported: all sheets are looked up before
  // any text is compared.
  workbook.removeWorksheet('现金流量表')
  expect(() => fill()).toThrow('税务模板结构不匹配：缺少 现金流量表')
})
