/*
 * Builds statements from small test ledgers and compares their figures: the empty forms, which
 * vouchers count and where, opening rows, cash flows less transfers, and very large sums. Entries
 * are pairs of subject code and signed amount, debit positive, with a cash-flow item where needed.
 * The books' own `post` and `draft` take yuan, while `storeVoucher` and `storeOpeningRows` take
 * cents.
 */
import { describe, expect, test } from 'vitest'
import { createTestLedger } from '../../../../test/support/books.ts'
import {
  openStatementBooks,
  readFigures,
  readTotals,
} from '../../../../test/support/features/statementBooks.ts'
import { storeOpeningRows, storeVoucher } from '../../../../test/support/features/storedVouchers.ts'

// biome-ignore format: one form a line
test.each([
  ['enterprise', 'balance_sheet', '资产负债表 会企01表 enterprise-balance-sheet', 41, ''],
  ['enterprise', 'income_statement', '利润表 会企02表 enterprise-income-statement', 33, 0],
  ['enterprise', 'cashflow_statement', '现金流量表 会企03表 enterprise-cashflow-statement', 38, 0],
  ['enterprise', 'equity_statement', '所有者权益变动表 会企04表 enterprise-equity-statement', 52, ''],
  ['npo', 'balance_sheet', '资产负债表 会民非01表 ngo-balance-sheet', 33, ''],
  ['npo', 'activity_statement', '业务活动表 会民非02表 ngo-activity-statement', 23, ''],
  ['npo', 'cashflow_statement', '现金流量表 会民非03表 ngo-cashflow-statement', 37, 0],
] as const)('empty books give the whole form: %s %s', async (standard, type, names, rowCount, besideHeading) => {
  const statement = (await openStatementBooks({ standard })).build(type, '2026-01')
  const [{ key, columns, rows }] = statement.tables
  expect(`${statement.title} ${statement.formCode} ${key}`).toBe(names)
  expect(rows.map(({ cells }) => cells.length)).toEqual(Array(rowCount).fill(columns.length))
  // Cell 0 is the label. A strict comparison also fails if a text cell carries `isAmount:
  // undefined`.
  expect(rows[0]!.cells[1]).toStrictEqual(besideHeading === 0 ? { value: 0, isAmount: true } : { value: '' })
  // The rows are there, as counted above, but `readFigures` leaves out those without amounts other
  // than 0.
  expect(readFigures(statement)).toEqual({})
})

test.each(['balance_sheet', 'income_statement'] as const)(
  '%s: the year 0000 has none to compare with',
  async (type) => {
    const { build } = await openStatementBooks()
    expect(() => build(type, '0000-05')).toThrow('会计期间格式应为 YYYY-MM')
  },
)

describe('the vouchers that count', () => {
  // Debits 1122 and credits 6001 alike, so one voucher shows both in assets and in net profit.
  const sale = (yuan: number): [string, number][] => [
    ['1122', yuan * 100],
    ['6001', -yuan * 100],
  ]

  test('never deleted ones or those of another ledger, unposted ones on request', async () => {
    const books = await openStatementBooks()
    // Each status gets its own power of two, so a sum tells which vouchers are in it: 4 is status
    // 2 alone, and 7 is 1 + 2 + 4, the statuses 0 to 2. Status 3 would add 8, and the other ledger
    // 16.
    for (const status of [0, 1, 2, 3])
      storeVoucher(books.db, books.ledgerId, '2026-01-31', sale(2 ** status), { status })
    storeVoucher(books.db, await createTestLedger(books.admin), '2026-01-31', sale(16))
    const figures = (unposted: boolean) => [
      readTotals(books.build('income_statement', '2026-01', { unposted })).net_profit,
      readTotals(books.build('balance_sheet', '2026-01', { unposted })).assets,
    ]
    expect([figures(false), figures(true)]).toEqual([
      [4, 4],
      [7, 7],
    ])
  })

  test("the date places a voucher; the activity statement's current columns ask for its period too", async () => {
    const books = await openStatementBooks({ standard: 'npo' })
    storeVoucher(books.db, books.ledgerId, '2026-04-01', [
      ['1121', 100],
      ['420101', -100],
    ])
    // Date and period now disagree, April against March, so the figures show which of them was
    // asked.
    books.db.exec(`UPDATE vouchers SET period = '2026-03'`)
    expect(readFigures(books.build('activity_statement', '2026-03'))).toEqual({})
    // April has the date but not the period: the first three amounts, the current columns, stay 0,
    // and the voucher appears in the last three.
    expect(readFigures(books.build('activity_statement', '2026-04'))['income-total']).toEqual([
      0, 0, 0, 1, 0, 1,
    ])
  })

  test.each([
    ['enterprise', [1, 1]],
    ['npo', [0, 1]],
  ] as const)(
    "%s: last year's unposted voucher, while December is open and once it is closed",
    async (standard, open) => {
      const books = await openStatementBooks({ standard, startPeriod: '2025-12' })
      // The posted voucher touches no cash, so the cash row shows the draft's 1 or nothing.
      await books.post(['1121', 5], ['2201', -5])
      await books.draft(['1002', 1, 'CF03'], ['2202', -1])
      const readCash = () => readFigures(books.build('balance_sheet', '2026-01', { unposted: true })).货币资金
      expect(readCash()).toEqual(open)
      await books.close('2025-12')
      // The draft drops out of both columns although unposted vouchers are still asked for. For
      // months before the carried period, `listBalances` counts posted vouchers only.
      expect(readCash()).toBeUndefined()
    },
  )
})

test("a parent counts with its own row, and a row of zeros ends a subject's older balance", async () => {
  const { db, ledgerId, build } = await openStatementBooks({ startPeriod: '2025-01' })
  db.exec(
    `INSERT INTO subjects (ledger_id, code, name, parent_code, category) VALUES (1, '100201', '工行', '1002', 'asset')`,
  )
  // The parent's 200 is its own and not a sum of its children, so cash is 200 + 300 = 500.
  storeOpeningRows(db, ledgerId, '2025-01', [
    ['1002', 200_00],
    ['100201', 300_00],
  ])
  // If the row of zeros were passed over, the parent's old 200 would still stand and January 2026
  // would show 700.
  storeOpeningRows(db, ledgerId, '2026-01', [
    ['1002', 0],
    ['100201', 500_00],
  ])
  for (const month of ['2025-01', '2026-01'])
    expect(readFigures(build('balance_sheet', month)).货币资金).toEqual([500, 500])
})

describe('cash flows', () => {
  test('a transfer is taken off the entries with an item in their order, on either side', async () => {
    const books = await openStatementBooks()
    // The 120 put into 1001 is taken off in row order: all 100 of CF04, which leaves that line
    // empty, then 20 of the 50 under CF07, which leaves 30. That is the cash that really went out:
    // 120 - 100 - 50 = -30.
    await books.post(['1001', 120], ['6602', 30], ['1002', -100, 'CF04'], ['1012', -50, 'CF07'])
    // The other side: the 60 that left 1001 lowers the receipt under CF01 from 100 to 40.
    await books.post(['1002', 100, 'CF01'], ['1001', -60], ['6001', -40])
    expect(readFigures(books.build('cashflow_statement', '2026-01'))).toEqual({
      cf01: [40, 0],
      operating_in: [40, 0],
      cf07: [30, 0],
      operating_out: [30, 0],
      operating_net: [10, 0],
      net_cash: [10, 0],
      ending_cash: [10, 0],
    })
  })

  test("a non-profit's transfer is taken off the line that the counterparts chose, not off the item's", async () => {
    const books = await openStatementBooks({ standard: 'npo' })
    // The flow of 100 and its offset of -60 carry the same counterparts, so both land on the
    // donations line. Sorted by the item, the offset would leave 100 there and put -60 on another
    // line.
    await books.post(['1002', 100, 'CF03'], ['1001', -60], ['410101', -40])
    expect(readFigures(books.build('cashflow_statement', '2026-01'))).toEqual({
      接受捐赠收到的现金: [40, 0],
      现金流入小计: [40, 0],
      业务活动产生的现金流量净额: [40, 0],
      '五、现金及现金等价物净增加额': [40, 0],
    })
  })

  test('a range of more than a year overlaps the one it compares with, and a flow there is in both', async () => {
    const books = await openStatementBooks()
    await books.post(['1002', 1, 'CF01'], ['6001', -1])
    // The range is compared with 2025-01..2026-01. January 2026 lies in both, so its flow must be
    // added to each side and not to the first that fits.
    expect(readFigures(books.build('cashflow_statement', '2026-01..2027-01')).cf01).toEqual([1, 1])
  })

  // The counterpart can outweigh the item: CF01 is service income against 1121, but against 2206
  // it lowers the taxes paid, so a receipt of 1 shows there as -1.
  test.each([
    ['CF01', '1121', '提供服务收到的现金', 1],
    ['CF02', '1121', '收到的其他与业务活动有关的现金', 1],
    ['CF15', '3101', '收到的其他与筹资活动有关的现金', 1],
    ['CF09', '460102', '收到的其他与业务活动有关的现金', 1],
    ['CF01', '2206', '各项税费支付的现金', -1],
    ['CF03', '1141', '购买商品、接受服务支付的现金', -1],
    ['X1', '1121', '借款所收到的现金', 1],
  ])("a non-profit's receipt under %s against %s is on %s", async (item, counterpart, line, yuan) => {
    const books = await openStatementBooks({ standard: 'npo' })
    // Ledger 1 is written out, so the opened books must have that id for the item to be found.
    books.db.exec(
      `INSERT INTO cash_flow_items (ledger_id, code, name, category) VALUES (1, 'X1', '取得借款收到的现金', 'financing')`,
    )
    await books.post(['1002', 1, item], [counterpart, -1])
    expect(readFigures(books.build('cashflow_statement', '2026-01'))[line]).toEqual([yuan, 0])
  })
})

test('amounts are exact, however large the sums on the way, or refused', async () => {
  const { db, ledgerId, build } = await openStatementBooks()
  const most = Number.MAX_SAFE_INTEGER
  // January adds up to twice the largest safe integer plus 1, which a Number cannot hold exactly;
  // February takes all but that 1 cent back. Summed as Numbers, the cent could be lost on the way.
  for (const [month, cents] of [
    ['01', most],
    ['01', most],
    ['01', 1],
    ['02', -most],
    ['02', -most],
  ] as const) {
    storeVoucher(db, ledgerId, `2026-${month}-01`, [
      ['1122', cents],
      ['6001', -cents],
    ])
  }
  expect(readTotals(build('balance_sheet', '2026-02')).assets).toBe(0.01)
  expect(readTotals(build('income_statement', '2026-01..2026-02')).net_profit).toBe(0.01)
  // January alone ends on the oversized sum, so the statement must throw and not show a rounded
  // amount.
  expect(() => build('balance_sheet', '2026-01')).toThrow('金额合计超出可精确计算的范围')
})
