/*
 * Presents small statement tables and checks what changes for the reader: headings fitted to the
 * months covered, a previous-amount column that can be left out, and cents turned into yuan. The
 * cases share one table builder, whose second row is shorter than its columns. It makes a new
 * table at every call, so expected values share no objects with the input.
 */
import { expect, test } from 'vitest'
import type { ReportTable, ReportType } from '../contracts/statement.ts'
import { buildPresentedReportTables } from './reportTablePresentation.ts'

function tableOf(current: string, previous: string): ReportTable {
  return {
    key: 'table',
    columns: [
      { key: 'item', label: '项目' },
      { key: 'current', label: current },
      { key: 'previous', label: previous },
    ],
    rows: [
      { key: 'a', cells: [{ value: 7 }, { value: 123456, isAmount: true }, { value: '', isAmount: true }] },
      { key: 'b', cells: [{ value: '短行' }] },
    ],
  }
}

const ACTIVITY = ['本月数\n（合计）', '本年累计数\n（合计）']

// An activity range names its last month, and for the running total also the year when it began in
// an earlier one. In a cash-flow statement 本年金额 stays for a full calendar year, but becomes 本期金额
// for six months or for two years.
test.each<[ReportType, string, string, string[], string[]]>([
  ['activity_statement', '2024-03', '2024-03', ACTIVITY, ACTIVITY],
  ['activity_statement', '2024-01', '2024-03', ACTIVITY, ['2024年3月数\n（合计）', '本年累计数\n（合计）']],
  ['activity_statement', '2023-11', '2024-02', ACTIVITY, ['2024年2月数\n（合计）', '2024年累计数\n（合计）']],
  ['cashflow_statement', '2024-01', '2024-12', ['本期金额', '上期金额'], ['本期金额', '上年同期金额']],
  ['cashflow_statement', '2024-01', '2024-12', ['本年金额', '上年金额'], ['本年金额', '上年金额']],
  ['cashflow_statement', '2024-01', '2024-06', ['本年金额', '上年金额'], ['本期金额', '上年同期金额']],
  ['cashflow_statement', '2023-01', '2024-12', ['本年金额', '上年金额'], ['本期金额', '上年同期金额']],
  ['income_statement', '2024-01', '2024-06', ['本期金额', '上期金额'], ['本期金额', '上期金额']],
])(
  'the headings of %s from %s to %s, however often presented',
  (type, startPeriod, endPeriod, before, after) => {
    const present = (tables?: ReportTable[]) =>
      buildPresentedReportTables(type, tables, undefined, 'cents', { startPeriod, endPeriod })
    const once = present([tableOf(before[0]!, before[1]!)])
    expect(once).toEqual([tableOf(after[0]!, after[1]!)])
    // The answer may be presented again: a heading already rewritten must stay as it is.
    expect(present(once)).toEqual(once)
  },
)

test.each<[ReportType, boolean | undefined, number]>([
  ['cashflow_statement', false, 2],
  ['cashflow_statement', undefined, 3],
  ['income_statement', false, 3],
])('%s with the prior year set to %s has %i columns', (type, showCashflowPreviousAmount, count) => {
  const [table] = buildPresentedReportTables(type, [tableOf('', '')], { showCashflowPreviousAmount })!
  // The column count comes first, then that of each row: the short row keeps its single cell and
  // is not filled up.
  expect([table!.columns.length, ...table!.rows.map(({ cells }) => cells.length)]).toEqual([count, count, 1])
})

test('only amounts become yuan, and only in the answer', () => {
  const tables = [tableOf('本期金额', '上期金额')]
  const [table] = buildPresentedReportTables('cashflow_statement', tables, undefined, 'yuan')!
  expect(table!.rows[0]!.cells.map(({ value }) => value)).toEqual([7, 1234.56, ''])
  // No scope is passed here, so 上期金额 stays as it is.
  expect(table!.columns).toEqual(tables[0]!.columns)
  expect(tables).toEqual([tableOf('本期金额', '上期金额')])
})
