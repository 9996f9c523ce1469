/*
 * Checks how the months of a request become the scope of a statement, which requests are refused,
 * which statements a standard lacks and how the time of generation is chosen. Everything works on
 * plain values, without any books.
 */
import { expect, test } from 'vitest'
import { normalizeTimestamp } from './generationTime.ts'
import { buildScope } from './reportScope.ts'
import { getReportTitle } from './reportTitle.ts'

test.each([
  [' 2024-02 ', '2023-01', '2023-05'],
  ['', '2024-02', undefined],
  [undefined, undefined, '2024-02'],
  [undefined, '2024-02', '2024-02'],
])('a balance sheet of the month %j, from %j to %j', (month, start, end) => {
  // Each row comes down to February 2024, a leap year, hence the 29th. In the first, the month
  // wins over a range that would be refused without it.
  expect(buildScope('balance_sheet', month, start, end, true)).toEqual({
    mode: 'month',
    startPeriod: '2024-02',
    endPeriod: '2024-02',
    periodLabel: '2024.02',
    startDate: '2024-02-01',
    endDate: '2024-02-29',
    asOfDate: '2024-02-29',
    includeUnpostedVouchers: true,
  })
})

test('any other statement covers a range, even of one month', () => {
  // The month of 1999 is ignored, and the space before the end is trimmed.
  expect(buildScope('income_statement', '1999-01', '2025-02', ' 2025-02', false)).toEqual({
    mode: 'range',
    startPeriod: '2025-02',
    endPeriod: '2025-02',
    periodLabel: '2025.02-2025.02',
    startDate: '2025-02-01',
    endDate: '2025-02-28',
    asOfDate: null,
    includeUnpostedVouchers: false,
  })
})

// biome-ignore format: one case a line
test.each([
  ['balance_sheet', '', '2024-01', '2024-02', '资产负债表只能按单月生成，起始月份和结束月份必须一致'],
  ['balance_sheet', ' ', '', '', '资产负债表需要指定会计期间 month，或传入 startPeriod/endPeriod 中的一个 YYYY-MM 期间'],
  ['balance_sheet', '2024-13', '', '', '会计期间格式应为 YYYY-MM'],
  ['cashflow_statement', '2024-01', '2024-01', '', '会计期间格式应为 YYYY-MM'],
  ['cashflow_statement', '', '2024-3', '2024-02', '会计期间格式应为 YYYY-MM'],
  ['cashflow_statement', '', '2024-03', '2024-02', '起始月份不能晚于结束月份'],
] as const)('%s of the month %j, from %j to %j is refused', (type, month, start, end, message) => {
  // A range needs both its ends, so a start alone fails as a wrong format. 2024-3 fails for its
  // format too, before the order of the months is looked at.
  expect(() => buildScope(type, month, start, end, false)).toThrow(message)
})

test.each([
  ['income_statement', 'npo', '当前账套不支持生成利润表'],
  ['equity_statement', 'npo', '当前账套不支持生成所有者权益变动表'],
  ['activity_statement', 'enterprise', '当前账套不支持生成业务活动表'],
] as const)('there is no %s under the %s standard', (type, standard, message) => {
  expect(() => getReportTitle(type, standard)).toThrow(message)
})

test('the time of generation is the given one, else now', () => {
  // A given text is kept as it is, spaces included; only a blank one counts as missing.
  expect(normalizeTimestamp(' 2024-01-01 ')).toBe(' 2024-01-01 ')
  expect(normalizeTimestamp(new Date(0))).toBe('1970-01-01T00:00:00.000Z')
  const before = Date.now()
  expect(Date.parse(normalizeTimestamp(' '))).toBeGreaterThanOrEqual(before)
})
