/*
 * Runs one set of books through 2025 into January 2026 and compares the balance sheet, the
 * activity statement and the cash flows with fixed figures. The books are kept once, in beforeAll,
 * and shared by the tests, which only build statements from them. Vouchers follow the calendar: a
 * month is entered before its vouchers are posted, and a carry-forward comes before the close of
 * the same month. Amounts are in yuan, with debits positive and credits negative.
 */
import { beforeAll, expect, test } from 'vitest'
import {
  openStatementBooks,
  readFigures,
  readTotals,
  type StatementTestBooks,
} from '../../../../../test/support/features/statementBooks.ts'

// An association's year 2025 and the January after it. Every expected figure was worked out by hand.

let books: StatementTestBooks

beforeAll(async () => {
  books = await openStatementBooks({ standard: 'npo', startPeriod: '2025-01' })
  const { post, carryForward, close, enter } = books
  // The openings add up to zero: assets of 50000 against 5000 owed and 45000 of net assets.
  await books.saveOpening('2025-01', {
    1002: 40000,
    1501: 12000,
    1502: -2000,
    2209: -5000,
    3101: -30000,
    3102: -15000,
  })
  await post(['1002', 20000], ['410101', -8000], ['410102', -12000])
  await post(['1002', 3000], ['420101', -3000])
  await post(['5101', 9000], ['1002', -9000])
  // Leaves 30000 + 8000 + 3000 - 9000 = 32000 unrestricted and 15000 + 12000 = 27000 restricted.
  await carryForward('2025-01')
  await close('2025-01')

  // June is never carried forward: its result goes into the next year on the subjects themselves.
  await enter('2025-06')
  await post(['3102', 7000], ['3101', -7000])
  // The counterpart 410101 outweighs the item CF07: the refund lowers the donations received to
  // 20000 - 500 = 19500.
  await post(['410101', 500], ['1002', -500, 'CF07'])
  await post(['1501', 6000], ['1002', -6000])
  await post(['1002', 10000], ['2101', -10000])
  await post(['1401', 5000], ['1002', -5000])
  // No cash moves, but the long-term investment of 5000 falls to 4400 on the sheet.
  await post(['5501', 600], ['1421', -600])
  await post(['2209', 800], ['320101', -800])

  await enter('2025-12')
  await post(['1002', 1130, 'CF03'], ['2206', -130], ['430101', -1000])
  await post(['5301', 1500], ['1502', -1500])
  await post(['3101', 400], ['3102', -400])
  // Moving 2000 between two cash subjects is no cash flow; only the 10 of expense is an outflow.
  await post(['1001', 2000], ['5301', 10], ['1002', -2010])
  // The correction counted in June, so closing it must not count it a second time.
  await post(['320101', 800], ['3101', -800])
  await carryForward('2025-12')
  await close('2025-12')

  // No month is entered: with December closed, this falls in January 2026, as the figures of the
  // next year show.
  await post(['1002', 2500], ['440102', -2500])
})

test('the balance sheet', () => {
  const sheet = books.build('balance_sheet', '2025-12')
  // Each pair is the opening and the closing amount. From the 32000 of January, the unrestricted
  // class comes to 32000 + 7000 - 500 - 600 + 800 + 1000 - 1510 - 400 = 37790, and the restricted
  // one to 27000 - 7000 + 400 = 20400.
  expect(readFigures(sheet)).toEqual({
    货币资金: [40000, 53620],
    流动资产合计: [40000, 53620],
    长期股权投资: [0, 4400],
    长期投资合计: [0, 4400],
    固定资产原价: [12000, 18000],
    '减：累计折旧': [2000, 3500],
    固定资产净值: [10000, 14500],
    固定资产合计: [10000, 14500],
    非流动资产合计: [10000, 18900],
    资产总计: [50000, 72520],
    短期借款: [0, 10000],
    应付款项: [5000, 4200],
    应交税费: [0, 130],
    流动负债合计: [5000, 14330],
    负债合计: [5000, 14330],
    非限定性净资产: [30000, 37790],
    限定性净资产: [15000, 20400],
    净资产合计: [45000, 58190],
    负债和净资产总计: [50000, 72520],
  })
  expect(readTotals(sheet)).toEqual({ assets: 72520, liabilities: 14330, net_assets: 58190 })
  expect(sheet.sections[1]!.rows.at(-1)).toEqual({
    key: 'liability_and_net_assets_total',
    label: '负债和净资产总计',
    lineNo: '80',
    amountCents: 72520_00,
    cells: { opening: 50000_00, closing: 72520_00 },
  })
})

test('a correction of earlier years is in the net assets before it is closed into them', () => {
  // 32000 + 7000 - 500 - 600 + 800 = 38700, where the 800 still stands on 320101.
  expect(readFigures(books.build('balance_sheet', '2025-06')).非限定性净资产).toEqual([30000, 38700])
})

test('the activity statement shows the last month beside the year', () => {
  const statement = books.build('activity_statement', '2025-01..2025-12')
  // The first three columns are December and the last three the year, each as unrestricted,
  // restricted and total.
  expect(readFigures(statement)).toEqual({
    'income-4101': [0, 0, 0, 7500, 12000, 19500],
    'income-4201': [0, 0, 0, 3000, 0, 3000],
    'income-4301': [1000, 0, 1000, 1000, 0, 1000],
    'income-total': [1000, 0, 1000, 11500, 12000, 23500],
    'expense-5101': [0, 0, 0, 9000, 0, 9000],
    'expense-5301': [1510, 0, 1510, 1510, 0, 1510],
    'expense-5501': [0, 0, 0, 600, 0, 600],
    'expense-total': [1510, 0, 1510, 11110, 0, 11110],
    'restricted-to-unrestricted': [0, 0, 0, 7000, -7000, 0],
    'unrestricted-to-restricted': [-400, 400, 0, -400, 400, 0],
    'prior-adjustment': [0, 0, 0, 800, 0, 800],
    'net-assets-change': [-910, 400, -510, 7790, 5400, 13190],
  })
  expect(readTotals(statement)).toEqual({
    income_total: 23500,
    expense_total: 11110,
    net_assets_change: 13190,
  })
})

// Without a choice the current columns show the last month of the range, and null makes them cover
// the whole range: 6700 of June less 910 of December is 5790. A month outside the range, such as
// January 2025, shows zeros.
test.each([
  [undefined, '本月数', [0, 2500, 2500]],
  [null, '本期数', [5790, -4100, 1690]],
  ['2025-06', '2025年6月数', [6700, -7000, -300]],
  ['2025-01', '2025年1月数', [0, 0, 0]],
])('from June to January, the current columns for %s', (activityCurrentPeriod, label, current) => {
  const statement = books.build('activity_statement', '2025-06..2026-01', { activityCurrentPeriod })
  expect(statement.tables[0].columns[1]!.label).toBe(`${label}\n（非限定性）`)
  // The last three columns start again with the year of the range's end, so they hold January 2026
  // alone.
  expect(readFigures(statement)['net-assets-change']).toEqual([...current, 0, 2500, 2500])
})

test('the cash flows go by the counterparts, else by the item', () => {
  const statement = books.build('cashflow_statement', '2025-01..2025-12')
  expect(readFigures(statement)).toEqual({
    接受捐赠收到的现金: [19500, 0],
    收取会费收到的现金: [3000, 0],
    提供服务收到的现金: [1130, 0],
    现金流入小计: [23630, 0],
    提供捐赠或者资助支付的现金: [9000, 0],
    支付的其他与业务活动有关的现金: [10, 0],
    现金流出小计: [9010, 0],
    业务活动产生的现金流量净额: [14620, 0],
    '购建固定资产、无形资产和其他非流动资产支付的现金': [6000, 0],
    对外投资所支付的现金: [5000, 0],
    '现金流出小计 2': [11000, 0],
    投资活动产生的现金流量净额: [-11000, 0],
    借款所收到的现金: [10000, 0],
    '现金流入小计 3': [10000, 0],
    筹资活动产生的现金流量净额: [10000, 0],
    '五、现金及现金等价物净增加额': [13620, 0],
  })
  expect(readTotals(statement)).toEqual({ net_cash_flow: 13620 })
})

test('the next year opens where this one closed', () => {
  expect(readFigures(books.build('balance_sheet', '2026-01'))).toMatchObject({
    货币资金: [53620, 56120],
    非限定性净资产: [37790, 37790],
    限定性净资产: [20400, 22900],
    资产总计: [72520, 75020],
    负债和净资产总计: [72520, 75020],
  })
  // The second column is the same month a year earlier: 20000 + 3000 - 9000 = 14000.
  expect(readFigures(books.build('cashflow_statement', '2026-01'))).toMatchObject({
    政府补助收到的现金: [2500, 0],
    '五、现金及现金等价物净增加额': [2500, 14000],
  })
})
