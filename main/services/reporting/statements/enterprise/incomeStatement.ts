/*
 * Builds the enterprise income statement for the scope and for the same months a year earlier. The
 * entry sums are read once over a span that holds both ranges, then narrowed to each range and
 * turned into profit amounts. A fixed list of lines picks its figures from those amounts by name,
 * so no arithmetic is done here.
 */
import type { DatabaseSync } from 'node:sqlite'
import type { ReportScope, StatementContent } from '../../../../../shared/contracts/statement.ts'
import { listEntrySums, sumMovements } from '../basis/entrySums.ts'
import { getPriorYearRange, type MonthRange, spanRanges } from '../basis/monthRange.ts'
import { readStatementChart, type StatementLedger } from '../basis/statementChart.ts'
import {
  createAmountRow,
  createColumns,
  createStatementHead,
  createTotal,
} from '../basis/statementContent.ts'
import { buildEnterpriseProfitAmounts, type EnterpriseProfitAmounts } from './profitAmounts.ts'

const COLUMNS = { item: '项目', current: '本期金额', previous: '上期金额' }

/** The chart has no subject for the lines without an amount; they show 0. */
const LINES: readonly [key: string, label: string, amount?: keyof EnterpriseProfitAmounts][] = [
  ['operating_revenue', '一、营业收入', 'operatingRevenue'],
  ['operating_cost', '减：营业成本', 'operatingCost'],
  ['taxes_and_surcharges', '税金及附加', 'taxesAndSurcharges'],
  ['selling_expenses', '销售费用', 'sellingExpenses'],
  ['administrative_expenses', '管理费用', 'administrativeExpenses'],
  ['research_expenses', '研发费用', 'researchExpenses'],
  ['finance_expenses', '财务费用', 'financeExpenses'],
  ['interest_expenses', '  其中：利息费用', 'interestExpenses'],
  ['interest_income', '  利息收入', 'interestIncome'],
  ['other_income', '加：其他收益', 'otherIncome'],
  ['investment_income', '投资收益（损失以“-”号填列）', 'investmentIncome'],
  ['associate_investment_income', '  其中：对联营企业和合营企业的投资收益'],
  ['derecognition_gain', '以摊余成本计量的金融资产终止确认收益'],
  ['hedge_gain', '净敞口套期收益'],
  ['fair_value_gain', '公允价值变动收益', 'fairValueChangeGain'],
  ['credit_impairment_loss', '信用减值损失'],
  ['asset_impairment_loss', '资产减值损失', 'assetImpairmentLoss'],
  ['asset_disposal_gain', '资产处置收益'],
  ['operating_profit', '二、营业利润（亏损以“-”号填列）', 'operatingProfit'],
  ['non_operating_income', '加：营业外收入', 'nonOperatingIncome'],
  ['non_operating_expense', '减：营业外支出', 'nonOperatingExpense'],
  ['total_profit', '三、利润总额（亏损总额以“-”号填列）', 'totalProfit'],
  ['income_tax', '减：所得税费用', 'incomeTaxExpense'],
  ['net_profit', '四、净利润（净亏损以“-”号填列）', 'netProfit'],
  ['going_concern_profit', '  （一）持续经营净利润', 'netProfit'],
  ['discontinued_profit', '  （二）终止经营净利润'],
  ['other_comprehensive_income', '五、其他综合收益的税后净额'],
  ['other_comprehensive_nonreclass', '  （一）不能重分类进损益的其他综合收益'],
  ['other_comprehensive_reclass', '  （二）将重分类进损益的其他综合收益'],
  ['comprehensive_income_total', '六、综合收益总额', 'netProfit'],
  ['earnings_per_share_header', '七、每股收益：'],
  ['basic_eps', '  （一）基本每股收益'],
  ['diluted_eps', '  （二）稀释每股收益'],
]

/**
 * The title comes from the caller. The form code and the lines are those of an enterprise whatever
 * the ledger's standard is.
 */
export function buildProfitLossSnapshot(
  db: DatabaseSync,
  ledger: StatementLedger,
  scope: ReportScope,
  generatedAt: string,
  title: string,
): StatementContent {
  const priorRange = getPriorYearRange(scope)
  const chart = readStatementChart(db, ledger)
  // Opening balances are not needed, as profit comes from movements alone.
  const sums = listEntrySums(db, ledger.id, spanRanges(priorRange, scope))
  // Both columns use the same chart and the same choice about unposted vouchers, which keeps them
  // comparable.
  const sumProfit = (range: MonthRange) =>
    buildEnterpriseProfitAmounts(sumMovements(sums, range, scope.includeUnpostedVouchers), chart)
  const [current, previous] = [sumProfit(scope), sumProfit(priorRange)]
  // The condition tests the name of the amount, not its value, so a real 0 is still read from the
  // amounts. Several lines may name the same amount: net profit also fills the going-concern and
  // comprehensive income lines. Interest expenses and interest income are shown again beneath
  // finance expenses, which already contain them, so adding up the rows would count them twice.
  const rows = LINES.map(([key, label, amount]) =>
    createAmountRow(key, label, amount ? [current[amount], previous[amount]] : [0n, 0n]),
  )
  const form = { title, reportType: 'income_statement', formCode: '会企02表' } as const
  // The totals repeat three figures of the current range; the prior range appears in the table
  // alone.
  return {
    ...createStatementHead(form, ledger, scope, generatedAt),
    tables: [{ key: 'enterprise-income-statement', columns: createColumns(COLUMNS), rows }],
    sections: [],
    totals: [
      createTotal('operating_revenue', '营业收入', current.operatingRevenue),
      createTotal('operating_cost', '营业成本', current.operatingCost),
      createTotal('net_profit', '净利润', current.netProfit),
    ],
  }
}
