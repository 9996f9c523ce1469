/*
 * Shows how equity got from its opening to its ending state, in one block of rows for the scope
 * and one for the same months a year earlier. The states come from balance points, whereas net
 * profit is summed from the movements, because a balance point has already merged it into
 * undistributed profit. The change between the two states is then spread over the lines by part of
 * equity, and the remainder goes to internal carries.
 */
import type { DatabaseSync } from 'node:sqlite'
import type { ReportScope, StatementContent } from '../../../../../shared/contracts/statement.ts'
import type { TableRow } from '../../../../../shared/contracts/table.ts'
import { sumMovements } from '../basis/entrySums.ts'
import { getPriorYearRange, type MonthRange, spanRanges } from '../basis/monthRange.ts'
import type { StatementLedger } from '../basis/statementChart.ts'
import {
  createAmountRow,
  createColumns,
  createHeadingRow,
  createStatementHead,
  createTotal,
} from '../basis/statementContent.ts'
import {
  listClosingBalances,
  listOpeningBalances,
  readStatementBooks,
  type StatementBooks,
} from '../basis/subjectBalances.ts'
import { EQUITY_STATEMENT_TITLE } from '../reportTitle.ts'
import { buildEnterpriseBalancePoint } from './balancePoint.ts'
import {
  buildEnterpriseEquityState,
  type EnterpriseEquityState,
  pickEquityParts,
  subtractEquityStates,
  sumEquity,
} from './equityState.ts'
import { buildEnterpriseProfitAmounts } from './profitAmounts.ts'

const FORM = { title: EQUITY_STATEMENT_TITLE, reportType: 'equity_statement', formCode: '会企04表' } as const

/**
 * The order of the keys is the order of the cells in every row. The keys that are also parts of
 * equity must keep the names used in EnterpriseEquityState, or their column would silently show 0;
 * the other keys have no part behind them, except the total, which is computed per row.
 */
const AMOUNT_COLUMNS = {
  paid_in_capital: '实收资本（或股本）',
  other_equity_instruments: '其他权益工具',
  preferred_shares: '优先股',
  perpetual_bonds: '永续债',
  other_equity_instruments_other: '其他',
  capital_reserve: '资本公积',
  treasury_stock: '减：库存股',
  other_comprehensive_income: '其他综合收益',
  special_reserve: '专项储备',
  surplus_reserve: '盈余公积',
  general_risk_reserve: '一般风险准备',
  undistributed_profit: '未分配利润',
  total_equity: '所有者权益合计',
}

/** The statement's range, or the same months one year earlier. */
interface Block {
  opening: EnterpriseEquityState
  ending: EnterpriseEquityState
  netProfitCents: bigint
}

export function buildEnterpriseEquityStatementSnapshot(
  db: DatabaseSync,
  ledger: StatementLedger,
  scope: ReportScope,
  generatedAt: string,
): StatementContent {
  const priorRange = getPriorYearRange(scope)
  const books = readStatementBooks(db, ledger, spanRanges(priorRange, scope))
  const current = buildBlock(books, scope, scope.includeUnpostedVouchers)
  const prior = buildBlock(books, priorRange, scope.includeUnpostedVouchers)
  const columns = createColumns({ item: '项目', ...AMOUNT_COLUMNS })
  const rows = [
    ...buildBlockRows('current', '本年金额', current),
    ...buildBlockRows('prior', '上年金额', prior),
  ]
  return {
    ...createStatementHead(FORM, ledger, scope, generatedAt),
    tables: [{ key: 'enterprise-equity-statement', columns, rows }],
    sections: [],
    totals: [
      createTotal('current_total_equity', '本年年末所有者权益合计', sumEquity(current.ending)),
      createTotal('prior_total_equity', '上年年末所有者权益合计', sumEquity(prior.ending)),
    ],
  }
}

/**
 * Opening and ending go through the same steps and differ only in the function that lists the
 * balances. The flag for unposted vouchers must be the same for balances and movements, or the
 * profit would not fit the change it is meant to explain.
 */
function buildBlock(books: StatementBooks, range: MonthRange, includeUnpostedVouchers: boolean): Block {
  const getEquity = (listBalances: typeof listOpeningBalances) =>
    buildEnterpriseEquityState(
      buildEnterpriseBalancePoint(listBalances(books, range, includeUnpostedVouchers)),
    )
  const movements = sumMovements(books.sums, range, includeUnpostedVouchers)
  return {
    opening: getEquity(listOpeningBalances),
    ending: getEquity(listClosingBalances),
    netProfitCents: buildEnterpriseProfitAmounts(movements, books.chart).netProfit,
  }
}

/**
 * The prefix keeps the row keys of the two blocks apart, as in current-ending and prior-ending. A
 * line without a state gets 0 in each column.
 */
function buildBlockRows(prefix: string, heading: string, block: Block): TableRow[] {
  const columnKeys = Object.keys(AMOUNT_COLUMNS)
  return [
    createHeadingRow(`${prefix}-block-heading`, heading, columnKeys.length),
    ...listBlockLines(block).map(([suffix, label, state = {}]) => {
      // The total is worked out from the row's own parts, with treasury stock deducted: capital of
      // 8,000 and treasury stock of 500 give 7,500, though both cells are positive.
      const amounts: Record<string, bigint> = { ...state, total_equity: sumEquity(state) }
      return createAmountRow(
        `${prefix}-${suffix}`,
        label,
        columnKeys.map((key) => amounts[key] ?? 0n),
      )
    }),
  ]
}

/** Balances don't tell why they changed: what profit, capital and reserves don't explain is an internal carry. */
function listBlockLines({
  opening,
  ending,
  netProfitCents,
}: Block): [suffix: string, label: string, state?: EnterpriseEquityState][] {
  const changes = subtractEquityStates(ending, opening)
  // Profit touches undistributed profit alone, since no other part of the state takes
  // comprehensive income.
  const comprehensive = { undistributed_profit: netProfitCents }
  const contribution = pickEquityParts(changes, 'paid_in_capital', 'capital_reserve', 'treasury_stock')
  const distribution = pickEquityParts(changes, 'surplus_reserve', 'general_risk_reserve')
  // Subtracts the three explained states from the changes one after another. Capital and reserves
  // cancel out, as they were picked from the changes, so only undistributed profit can remain. If
  // it rose by 8,125 with a net profit of 11,250, the remainder is -3,125, which covers profit
  // moved to reserves or declared to owners.
  const residual = [comprehensive, contribution, distribution].reduce(subtractEquityStates, changes)
  return [
    ['last-year-end', '一、上年年末余额', opening],
    ['policy-change', '加：会计政策变更'],
    ['error-correction', '前期差错更正'],
    ['other-adjustments', '其他'],
    ['beginning', '二、本年年初余额', opening],
    ['total-change', '三、本年增减变动金额（减少以“-”号填列）', changes],
    ['comprehensive', '（一）综合收益总额', comprehensive],
    ['capital-change', '（二）所有者投入和减少资本', contribution],
    ['ordinary-share', '1．所有者投入的普通股', pickEquityParts(changes, 'paid_in_capital')],
    ['other-equity', '2．其他权益工具持有者投入资本'],
    ['share-payment', '3．股份支付计入所有者权益的金额', pickEquityParts(changes, 'capital_reserve')],
    ['capital-other', '4．其他', pickEquityParts(changes, 'treasury_stock')],
    ['profit-distribution', '（三）利润分配', distribution],
    ['surplus', '1．提取盈余公积', pickEquityParts(changes, 'surplus_reserve')],
    ['risk-reserve', '2．提取一般风险准备', pickEquityParts(changes, 'general_risk_reserve')],
    ['owner-distribution', '3．对所有者（或股东）的分配'],
    ['profit-other', '4．其他'],
    ['internal-carry', '（四）所有者权益内部结转', residual],
    ['capital-reserve-transfer', '1．资本公积转增资本（或股本）'],
    ['surplus-transfer', '2．盈余公积转增资本（或股本）'],
    ['surplus-offset', '3．盈余公积弥补亏损'],
    ['benefit-plan', '4．设定受益计划变动额结转留存收益'],
    ['oci-carry', '5．其他综合收益结转留存收益', pickEquityParts(residual, 'undistributed_profit')],
    ['internal-other', '6．其他', residual],
    ['ending', '四、本年年末余额', ending],
  ]
}
