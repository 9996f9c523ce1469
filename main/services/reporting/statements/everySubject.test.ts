/*
 * Books amounts on subjects of the enterprise and the non-profit chart, builds the statements from
 * them and checks where the amounts come out. Each case opens its own books, and each voucher is
 * balanced against cash, 1001. The first test fills all other leaves at once and compares totals
 * between statements. The later ones go through openBooksWith to book a few chosen subjects, or
 * all but a few, and look at single lines. Amounts are debit less credit, in yuan in the cases and
 * in cents in the vouchers.
 */
import { expect, test } from 'vitest'
import type { StandardType } from '../../../../shared/accountingStandards.ts'
import {
  openStatementBooks,
  readFigures,
  readTotals,
} from '../../../../test/support/features/statementBooks.ts'
import { type StoredEntry, storeVoucher } from '../../../../test/support/features/storedVouchers.ts'
import { getStandardSubjects } from '../../../database/seed/index.ts'

// Whatever is booked, each subject is on exactly one line.

test.each([
  ['enterprise', 1],
  ['enterprise', -1],
  ['npo', 1],
  ['npo', -1],
] as const)(
  '%s: an amount on every leaf, on the side %i, and the statements agree',
  async (standard, side) => {
    const books = await openStatementBooks({ standard })
    const leaves = listLeaves(standard)
    // The code itself serves as the amount, so a single subject that is lost or counted twice
    // leaves a difference equal to its code. With side -1, 6602 is booked as -6602 yuan, which is
    // -660200 cents.
    const yuanOf = (code: string) => side * Number(code)
    for (const { code } of leaves) {
      storeVoucher(books.db, books.ledgerId, '2026-01-31', [
        [code, yuanOf(code) * 100],
        ['1001', -yuanOf(code) * 100],
      ])
    }
    // Debits are positive, so what the chosen leaves add to the equity is their negated sum: 6602
    // yuan of expense give -6602.
    const gainOf = (isTaken: (subject: (typeof leaves)[number]) => boolean) =>
      leaves.filter(isTaken).reduce((sum, { code }) => sum - yuanOf(code), 0)

    const { assets, liabilities, equity, net_assets } = readTotals(books.build('balance_sheet', '2026-01'))
    // Each standard has its own key for this total; the non-profit sheet creates net_assets and no
    // equity.
    const owned = equity ?? net_assets!
    expect(assets).toBe(liabilities! + owned)
    // Nothing is carried forward in these books, so income and expenses that are still open have
    // to count towards the equity already.
    expect(owned).toBe(gainOf(({ category }) => !['asset', 'liability', 'common', 'cost'].includes(category)))
    if (standard === 'enterprise') {
      // Net profit and equity differ by two subjects. 5301 lowers the profit although the balance
      // sheet shows it as an asset, and 6901 reaches the undistributed profit of the sheet without
      // passing through net_profit.
      expect(readTotals(books.build('income_statement', '2026-01')).net_profit).toBe(
        gainOf(({ code, category }) => code === '5301' || (category === 'profit_loss' && code !== '6901')),
      )
      expect(readTotals(books.build('equity_statement', '2026-01')).current_total_equity).toBe(owned)
    } else {
      // Subjects under 3201 change the net assets without being a line of income or expense, so
      // they are added to the expected change.
      expect(readTotals(books.build('activity_statement', '2026-01')).net_assets_change).toBe(
        gainOf(
          ({ code, category }) => category === 'income' || category === 'expense' || code.startsWith('3201'),
        ),
      )
    }
  },
)

/** All but the cash, against which they are booked. */
function listLeaves(standard: StandardType) {
  const chart = getStandardSubjects(standard)
  // A subject that another one names as its parent is no leaf. 1001 is left out because it takes
  // the other side of each voucher.
  return chart.filter(({ code }) => code !== '1001' && !chart.some((other) => other.parent_code === code))
}

/** Books with these amounts in yuan, balanced in cash. A code followed by a category and a side is added to the chart. */
async function openBooksWith(standard: StandardType, amounts: Record<string, number>) {
  const books = await openStatementBooks({ standard })
  // REPLACE lets a case overwrite a subject that the chart already has, as '1602 asset debit' does
  // to turn 1602 around.
  const addSubject = books.db.prepare(
    `INSERT OR REPLACE INTO subjects (ledger_id, code, name, category, balance_direction) VALUES (?, ?, '自定义', ?, ?)`,
  )
  for (const [subject, yuan] of Object.entries(amounts)) {
    // '1602 asset debit' splits into code, category and side. A bare code has no category and
    // leaves the chart as it is; a category without a side counts as debit.
    const [code = '', category, side] = subject.split(' ')
    if (category) addSubject.run(books.ledgerId, code, category, side === 'credit' ? -1 : 1)
    const entries: StoredEntry[] = [
      [code, yuan * 100],
      ['1001', -yuan * 100],
    ]
    storeVoucher(books.db, books.ledgerId, '2026-01-01', entries)
  }
  return books
}

// biome-ignore format: one case a line
test.each<[StandardType, Record<string, number>, Record<string, number>]>([
  ['enterprise', { 1461: 1, 5001: 2, 5101: 4, 5201: 8, 5403: 16, 1471: -32 }, { 存货: -1 }],
  ['enterprise', { 5301: 1, 1605: 2, 1606: 4, 1623: 8 }, { 开发支出: 1, 在建工程: 2, 固定资产: 4, 其他非流动资产: 8 }],
  ['enterprise', { 1003: 1, 1011: 2, 3001: 4, 3002: -8, 3202: -16, 2111: -32 }, { 其他流动资产: 7, 其他流动负债: 56 }],
  ['enterprise', { '310101 common': 1, '310102 common': -2, 3201: -4 }, { 衍生金融资产: 1, 衍生金融负债: 6 }],
  ['enterprise', { 5401: 5, 5402: -3 }, { 存货: 2 }],
  ['enterprise', { 5401: 5, 5402: -8 }, { 预收款项: 3 }],
  ['enterprise', { 4201: 1, 4102: -2, 6901: 4 }, { '减：库存股': 1, 未分配利润: -4 }],
  ['enterprise', { '1999 asset credit': -1, '199901 asset credit': -2, '5999 cost': 8, '2999 liability': 16 }, { 其他流动资产: 5, 其他流动负债: -16 }],
  ['enterprise', { '3998 common': 1, '3999 common': -2, '4999 equity': 4, '6999 profit_loss': 8 }, { 其他流动资产: 1, 其他流动负债: 2, 资本公积: -4, 未分配利润: -8 }],
  // A template may also turn a subject of the chart around, or have it carried forward.
  ['enterprise', { '1602 asset debit': -1, '5301 profit_loss': 2 }, { 固定资产: -1, 未分配利润: -2 }],
  ['npo', { 1421: -1, 1602: -2, 320101: -4, 320102: -8 }, { 长期股权投资: -1, '减：累计摊销': 2, 无形资产净值: -2, 非限定性净资产: 4, 限定性净资产: 8 }],
  ['npo', { '1999 asset': 1, '2999 liability credit': -2, '3998 net_assets credit': -4, '3999 equity credit': -8 }, { 其他流动资产: 1, 其他流动负债: 2, 非限定性净资产: 12 }],
])('%s: %j stand on the lines %j', async (standard, amounts, lines) => {
  // Amounts such as 1, 2, 4, 8, 16 and -32 have a different sum for each selection, so a wrong
  // figure tells which subject went astray: together they give -1, without the 16 on 5403 they
  // would give -17.
  const books = await openBooksWith(standard, amounts)
  // The non-profit sheet puts the opening amount before the closing one, so its closing amount has
  // index 1, that of the enterprise index 0. Cash and the totals are dropped, since they merely
  // follow from the other lines.
  const shown = Object.entries(readFigures(books.build('balance_sheet', '2026-01')))
    .filter(([label]) => !/货币资金|合计|总计/.test(label))
    .map(([label, columns]) => [label, columns[standard === 'npo' ? 1 : 0]])
  // The whole set is compared, so an amount on an unexpected line fails just as a missing one
  // does.
  expect(Object.fromEntries(shown)).toEqual(lines)
})

// A subject missing from its own line would be taken for a template's, and the sheet would balance all the same.
// biome-ignore format: one case a line
test.each([
  ['enterprise', 'balance_sheet', '其他流动资产', '1003 1011 1021 1031 1111 1201 1211 1212 1301 1302 1303 1304 1311 1321 1901 3001 3002 3202'],
  ['enterprise', 'balance_sheet', '其他流动负债', '2002 2003 2004 2011 2012 2021 2111 2251 2261 2311 2312 2313 2314'],
  ['enterprise', 'balance_sheet', '资本公积', '4002'],
  ['enterprise', 'income_statement', 'administrative_expenses', '6602 6604'],
  ['enterprise', 'income_statement', 'other_income', ''],
  ['npo', 'balance_sheet', '其他流动资产', ''],
  ['npo', 'balance_sheet', '其他流动负债', ''],
] as const)('%s %s: no further subject of the chart strays onto %s', async (standard, type, line, roots) => {
  // This searches a text, not a list. Four digits can match only a whole code in it, because
  // blanks separate the codes.
  const others = listLeaves(standard).filter(({ code }) => !roots.includes(code.slice(0, 4)))
  // All these amounts are positive, so several strays on one line cannot cancel each other out and
  // go unnoticed.
  const books = await openBooksWith(standard, Object.fromEntries(others.map(({ code }) => [code, Number(code)])))
  expect(readFigures(books.build(type, '2026-01'))).not.toHaveProperty(line)
})

test('profit and loss without a line of its own joins the nearest', async () => {
  const books = await openBooksWith('enterprise', {
    6061: -1,
    6201: -2,
    6542: 8,
    6604: 16,
    '6998 profit_loss credit': -32,
    '6999 profit_loss debit': 64,
  })
  // Operating cost is -2 + 8 = 6 and administrative expenses are 16 + 64 = 80. An added subject
  // goes by its side: the credit one becomes other income, the debit one an administrative
  // expense. Net profit is 32 + 1 - 6 - 80 = -53.
  expect(readFigures(books.build('income_statement', '2026-01'))).toMatchObject({
    finance_expenses: [-1, 0],
    operating_cost: [6, 0],
    administrative_expenses: [80, 0],
    other_income: [32, 0],
    net_profit: [-53, 0],
  })
})

test('the lines of the income statement that the worked year leaves empty', async () => {
  const books = await openBooksWith('enterprise', {
    6403: 1,
    6601: 2,
    5301: 4,
    6111: -8,
    6101: -16,
    6701: 32,
    6301: -64,
  })
  // Operating profit is 8 + 16 - 1 - 2 - 4 - 32 = -15; the non-operating 64 comes in only after it
  // and gives 49.
  expect(readFigures(books.build('income_statement', '2026-01'))).toMatchObject({
    taxes_and_surcharges: [1, 0],
    selling_expenses: [2, 0],
    research_expenses: [4, 0],
    investment_income: [8, 0],
    fair_value_gain: [16, 0],
    asset_impairment_loss: [32, 0],
    operating_profit: [-15, 0],
    non_operating_income: [64, 0],
    total_profit: [49, 0],
  })
})

test("a non-profit's own income and expenses are the others, also with the categories of older books", async () => {
  const books = await openBooksWith('npo', {
    '4801 income credit': -1,
    '4802 profit_loss credit': -2,
    '5801 expense': 4,
    '5802 profit_loss debit': 8,
  })
  // 1 + 2 make the income and 4 + 8 the expenses. Each group of three columns is unrestricted,
  // restricted and total, first for the current month, then for the year.
  expect(readFigures(books.build('activity_statement', '2026-01'))).toMatchObject({
    'income-4901': [3, 0, 3, 3, 0, 3],
    'expense-5901': [12, 0, 12, 12, 0, 12],
  })
  expect(readTotals(books.build('balance_sheet', '2026-01')).net_assets).toBe(-9)
})

test('treasury stock lowers the equity, and the risk reserve has a column of its own', async () => {
  const books = await openBooksWith('enterprise', { 4201: 5, 4102: -2 })
  // Treasury stock stands in its column as a positive 5 but counts as -5 in the last one, the
  // total. With the 2 of the risk reserve the ending equity is 2 - 5 = -3.
  expect(readFigures(books.build('equity_statement', '2026-01'))).toMatchObject({
    'current-capital-other': [0, 0, 0, 0, 0, 0, 5, 0, 0, 0, 0, 0, -5],
    'current-risk-reserve': [0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 2, 0, 2],
    'current-ending': [0, 0, 0, 0, 0, 0, 5, 0, 0, 0, 2, 0, -3],
  })
})
