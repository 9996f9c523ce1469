/*
 * Posts one worked year and the following March into a single set of books, then checks each
 * enterprise statement against figures in whole currency units. Positive amounts are debits and
 * negative ones credits, and each voucher adds up to 0. The tests share the books and only build
 * statements from them, so a changed voucher shifts the expected figures of several tests at once.
 */
import { beforeAll, expect, test } from 'vitest'
import {
  openStatementBooks,
  readFigures,
  readTotals,
  type StatementTestBooks,
} from '../../../../../test/support/features/statementBooks.ts'

// A trading company whose books start in March 2025. Every expected figure was worked out by hand.

let books: StatementTestBooks

beforeAll(async () => {
  books = await openStatementBooks({ startPeriod: '2025-03' })
  const { post, carryForward, close, enter } = books
  await books.saveOpening('2025-03', {
    1002: 50000,
    1601: 20000,
    1602: -4000,
    2202: -6000,
    4001: -50000,
    4104: -10000,
  })
  // A sale of 30,000 plus 3,900 of tax, which stays out of revenue.
  await post(['1122', 33900], ['6001', -30000], ['2221', -3900])
  await post(['1405', 15000], ['2202', -15000])
  await post(['6401', 12000], ['1405', -12000])
  await post(['1002', 30000], ['1122', -30000])
  await post(['2202', 16000], ['1002', -16000])
  // The 3,000 merely moves between two cash subjects, so the cash flow statement counts just the
  // 15 of fees, under cf07.
  await post(['1001', 3000], ['6603', 15], ['1002', -3015])
  await carryForward('2025-03')
  await close('2025-03')

  await enter('2025-09')
  // A refund to a customer, booked under the receipt item CF01: it lowers the year's 30,000 to
  // 29,000 instead of becoming a payment.
  await post(['1122', 1000], ['1002', -1000, 'CF01'])
  await post(['1002', 20000], ['2001', -20000])
  await post(['6411', 400], ['1002', -400, 'CF19'])
  await post(['1601', 8000], ['1002', -8000])
  await post(['1002', 10000], ['4001', -8000], ['4002', -2000])
  await post(['6602', 2400], ['1602', -2400])
  // Interest earned is an item of its own in finance expenses: 15 + 400 - 115 = 300.
  await post(['1002', 115, 'CF03'], ['6011', -115])
  await carryForward('2025-09')

  await enter('2025-12')
  await post(['6711', 300], ['1001', -300])
  await post(['6801', 3750], ['2221', -3750])
  // Leaves 3,125 of undistributed profit to be explained by no profit, capital or reserve line:
  // 1,125 goes to surplus reserve and 2,000 is owed to the owners.
  await post(['4104', 3125], ['4101', -1125], ['2232', -2000])
  await carryForward('2025-12')
  // Emptied, 4103 gets no row in January, just like the subjects that were carried into it.
  await post(['4103', 11250], ['4104', -11250])
  await close('2025-12')

  await enter('2026-03')
  // Not carried forward, so that the balance sheet has to count this revenue as undistributed
  // profit by itself.
  await post(['1002', 5000, 'CF01'], ['6001', -5000])
})

// The books start in March, yet the prior column shows their opening balances as the end of the
// year before. Rows that are 0 in both columns are absent from the figures, which lets toEqual
// prove that no other line holds an amount.
test('the balance sheet of the first year opens with the opening balances', () => {
  const sheet = books.build('balance_sheet', '2025-12')
  expect(readFigures(sheet)).toEqual({
    货币资金: [84400, 50000],
    应收账款: [4900, 0],
    存货: [3000, 0],
    流动资产合计: [92300, 50000],
    固定资产: [21600, 16000],
    非流动资产合计: [21600, 16000],
    资产总计: [113900, 66000],
    短期借款: [20000, 0],
    应付账款: [5000, 6000],
    应交税费: [7650, 0],
    其他应付款: [2000, 0],
    流动负债合计: [34650, 6000],
    负债合计: [34650, 6000],
    '实收资本（或股本）': [58000, 50000],
    资本公积: [2000, 0],
    盈余公积: [1125, 0],
    未分配利润: [18125, 10000],
    '所有者权益（或股东权益）合计': [79250, 60000],
    '负债和所有者权益（或股东权益）总计': [113900, 66000],
  })
  expect(readTotals(sheet)).toEqual({ assets: 113900, liabilities: 34650, equity: 79250 })
  // Here the amounts are in cents, hence the 84400_00.
  expect(sheet.sections[0]!.rows[0]).toEqual({
    key: 'cash',
    label: '货币资金',
    lineNo: '',
    amountCents: 84400_00,
    cells: { prior_year_end: 50000_00, ending: 84400_00 },
  })
})

// The vouchers that carried the profit forward must not cancel it: 17,985 of March less 2,685 of
// September and 4,050 of December is 11,250.
test('the income statement', () => {
  const statement = books.build('income_statement', '2025-01..2025-12')
  expect(readFigures(statement)).toEqual({
    operating_revenue: [30000, 0],
    operating_cost: [12000, 0],
    administrative_expenses: [2400, 0],
    finance_expenses: [300, 0],
    interest_expenses: [400, 0],
    interest_income: [115, 0],
    operating_profit: [15300, 0],
    non_operating_expense: [300, 0],
    total_profit: [15000, 0],
    income_tax: [3750, 0],
    net_profit: [11250, 0],
    going_concern_profit: [11250, 0],
    comprehensive_income_total: [11250, 0],
  })
  expect(readTotals(statement)).toEqual({
    operating_revenue: 30000,
    operating_cost: 12000,
    net_profit: 11250,
  })
})

// Vouchers without an item are placed by their other side: the machine bought for 8,000 lands in
// cf12, the loan in cf16 and the paid-in capital in cf15.
test('the cash flows lead from the opening cash to the closing cash', () => {
  const statement = books.build('cashflow_statement', '2025-01..2025-12')
  expect(readFigures(statement)).toEqual({
    cf01: [29000, 0],
    cf03: [115, 0],
    operating_in: [29115, 0],
    cf04: [16000, 0],
    cf07: [315, 0],
    operating_out: [16315, 0],
    operating_net: [12800, 0],
    cf12: [8000, 0],
    investing_out: [8000, 0],
    investing_net: [-8000, 0],
    cf15: [10000, 0],
    cf16: [20000, 0],
    financing_in: [30000, 0],
    cf19: [400, 0],
    financing_out: [400, 0],
    financing_net: [29600, 0],
    net_cash: [34400, 0],
    beginning_cash: [50000, 0],
    ending_cash: [84400, 0],
  })
  expect(readTotals(statement)).toEqual({
    operating_net: 12800,
    investing_net: -8000,
    financing_net: 29600,
    net_cash_flow: 34400,
  })
})

// March closed with 63,985 in cash, and September added 20,715, which makes 84,700.
test('a range inside the year opens with the end of the month before, and a refund turns its line negative', () => {
  expect(readFigures(books.build('cashflow_statement', '2025-04..2025-09'))).toMatchObject({
    cf01: [-1000, 0],
    beginning_cash: [63985, 0],
    ending_cash: [84700, 0],
  })
})

test('the equity statement', () => {
  // The zeros stand for the columns without movements here, in the order of the statement. The
  // total is given by hand and not summed, so that an error in the statement's own total shows.
  const row = ({ capital = 0, reserve = 0, surplus = 0, profit = 0 }, total: number) => [
    capital,
    0,
    0,
    0,
    0,
    reserve,
    0,
    0,
    0,
    surplus,
    0,
    profit,
    total,
  ]
  const statement = books.build('equity_statement', '2025-01..2025-12')
  expect(readFigures(statement)).toEqual({
    'current-last-year-end': row({ capital: 50000, profit: 10000 }, 60000),
    'current-beginning': row({ capital: 50000, profit: 10000 }, 60000),
    'current-total-change': row({ capital: 8000, reserve: 2000, surplus: 1125, profit: 8125 }, 19250),
    'current-comprehensive': row({ profit: 11250 }, 11250),
    'current-capital-change': row({ capital: 8000, reserve: 2000 }, 10000),
    'current-ordinary-share': row({ capital: 8000 }, 8000),
    'current-share-payment': row({ reserve: 2000 }, 2000),
    'current-profit-distribution': row({ surplus: 1125 }, 1125),
    'current-surplus': row({ surplus: 1125 }, 1125),
    'current-internal-carry': row({ profit: -3125 }, -3125),
    'current-oci-carry': row({ profit: -3125 }, -3125),
    'current-internal-other': row({ profit: -3125 }, -3125),
    'current-ending': row({ capital: 58000, reserve: 2000, surplus: 1125, profit: 18125 }, 79250),
  })
  // The year before lies wholly ahead of the books, so its closing equity is 0 although the
  // current year opens with 60,000.
  expect(readTotals(statement)).toEqual({ current_total_equity: 79250, prior_total_equity: 0 })
})

test("the next year holds last year's profit once, and compares with the same months", () => {
  expect(readFigures(books.build('balance_sheet', '2026-03'))).toMatchObject({
    货币资金: [89400, 84400],
    未分配利润: [23125, 18125],
    资产总计: [118900, 113900],
    '负债和所有者权益（或股东权益）总计': [118900, 113900],
  })
  const quarter = '2026-01..2026-03'
  // The prior column covers January to March 2025, of which March alone has vouchers: 30,000 -
  // 12,000 - 15 = 17,985.
  expect(readFigures(books.build('income_statement', quarter)).net_profit).toEqual([5000, 17985])
  expect(readFigures(books.build('cashflow_statement', quarter))).toMatchObject({
    net_cash: [5000, 13985],
    beginning_cash: [84400, 50000],
    ending_cash: [89400, 63985],
  })
  const equity = books.build('equity_statement', quarter)
  expect(readFigures(equity)['prior-beginning']!.at(-1)).toBe(60000)
  // 79,250 at the end of 2025 plus the 5,000 of March; a year earlier, 60,000 plus 17,985.
  expect(readTotals(equity)).toEqual({ current_total_equity: 84250, prior_total_equity: 77985 })
})

// The opening balances saved for March must not appear in a range that ends in February.
test('months before the start of the books show nothing', () => {
  for (const type of ['balance_sheet', 'cashflow_statement', 'equity_statement'] as const) {
    expect(readFigures(books.build(type, '2025-01..2025-02'))).toEqual({})
  }
})
