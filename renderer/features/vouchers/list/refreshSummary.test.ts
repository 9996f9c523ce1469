import { expect, test } from 'vitest'
import type { VoucherStatus } from '../../../../shared/contracts/requests/voucher.ts'
import { buildRefreshSummary, formatClockTime } from './refreshSummary.ts'

function toRows(...vouchers: [number: number, status: VoucherStatus][]) {
  return vouchers.map(([number, status]) => ({
    id: number,
    voucher_word: '记',
    voucher_number: number,
    status,
  }))
}

test.each([
  ['a first load', null, toRows([1, 0], [2, 3]), '首次刷新：共 2 张，未审核 1，已审核 0，已记账 0，已删除 1'],
  [
    'one audited, one gone, one new',
    toRows([1, 0], [2, 1]),
    toRows([1, 1], [3, 0]),
    '刷新变动：新增 1 张，减少 1 张，状态变更 1 张（未审核 0，已审核 0，已记账 0，已删除 0）；新增：记-0003；减少：记-0002',
  ],
  [
    'a deletion is a change of status',
    toRows([1, 0]),
    toRows([1, 3]),
    '刷新变动：新增 0 张，减少 0 张，状态变更 1 张（未审核 -1，已审核 0，已记账 0，已删除 +1）',
  ],
  [
    'only three are named',
    [],
    toRows([1, 0], [2, 0], [3, 0], [12345, 0]),
    '刷新变动：新增 4 张，减少 0 张，状态变更 0 张（未审核 +4，已审核 0，已记账 0，已删除 0）；新增：记-0001、记-0002、记-0003',
  ],
])('%s', (_, previous, rows, text) => {
  expect(buildRefreshSummary(previous && new Map(previous.map((row) => [row.id, row])), rows)).toBe(text)
})

test('the time has two digits each', () => {
  expect(formatClockTime(new Date(2026, 2, 1, 9, 5, 30))).toBe('09:05:30')
})
