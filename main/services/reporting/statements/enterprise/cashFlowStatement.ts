/*
 * Builds the enterprise cash flow statement for the scope and for the same months a year earlier.
 * The flows come from sumCashFlows, sorted by cash-flow item, while the opening and closing cash
 * come from the subject balances. The two sources meet only in the rows, where opening cash plus
 * the net flow should lead to closing cash.
 */
import type { DatabaseSync } from 'node:sqlite'
import type { ReportScope, StatementContent } from '../../../../../shared/contracts/statement.ts'
import { getShownAmount } from '../basis/balanceSheetForm.ts'
import { buildSectionRows, sumNetFlow } from '../basis/cashFlowForm.ts'
import { sumCashFlows } from '../basis/cashFlows.ts'
import { getPriorYearRange, spanRanges } from '../basis/monthRange.ts'
import type { StatementLedger } from '../basis/statementChart.ts'
import {
  createAmountRow,
  createColumns,
  createStatementHead,
  createTotal,
} from '../basis/statementContent.ts'
import { listClosingBalances, listOpeningBalances, readStatementBooks } from '../basis/subjectBalances.ts'
import { CASHFLOW_STATEMENT_TITLE } from '../reportTitle.ts'
import { buildEnterpriseBalancePoint } from './balancePoint.ts'
import { ASSETS } from './balanceSheetLines.ts'
import { FINANCING, INVESTING, OPERATING } from './cashFlowLines.ts'

const FORM = {
  title: CASHFLOW_STATEMENT_TITLE,
  reportType: 'cashflow_statement',
  formCode: '会企03表',
} as const
const COLUMNS = { item: '项目', current: '本期金额', previous: '上期金额' }
const SECTIONS = [OPERATING, INVESTING, FINANCING]

export function buildCashFlowSnapshot(
  db: DatabaseSync,
  ledger: StatementLedger,
  scope: ReportScope,
  generatedAt: string,
): StatementContent {
  const { current, previous } = sumCashFlows(db, ledger.id, scope, {
    needsCounterparts: false,
    // Turns an item code such as CF01 into the line key cf01.
    findLine: (item) => item.code.toLowerCase(),
  })
  const priorRange = getPriorYearRange(scope)
  // One reading spans both ranges, so the four cash figures below rest on the same books.
  const books = readStatementBooks(db, ledger, spanRanges(priorRange, scope))
  // Takes either the opening or the closing balances and returns the scope's cash before the prior
  // range's, in the order of the columns.
  const listCash = (listBalances: typeof listOpeningBalances) =>
    [scope, priorRange].map((range) => {
      const point = buildEnterpriseBalancePoint(listBalances(books, range, scope.includeUnpostedVouchers))
      return getShownAmount(ASSETS, 'cash', point)
    })
  const netFlow = sumNetFlow(SECTIONS, current)
  // The exchange effect is a fixed 0, and closing cash is read, not added up: an opening 50,000
  // and a net flow of 34,400 agree with a closing 84,400 because the flows explain the whole
  // change.
  const rows = [
    ...SECTIONS.flatMap((section) => buildSectionRows(section, [current, previous])),
    createAmountRow('exchange_effect', '四、汇率变动对现金及现金等价物的影响', [0n, 0n]),
    createAmountRow('net_cash', '五、现金及现金等价物净增加额', [netFlow, sumNetFlow(SECTIONS, previous)]),
    createAmountRow('beginning_cash', '加：期初现金及现金等价物余额', listCash(listOpeningBalances)),
    createAmountRow('ending_cash', '六、期末现金及现金等价物余额', listCash(listClosingBalances)),
  ]
  return {
    ...createStatementHead(FORM, ledger, scope, generatedAt),
    tables: [{ key: 'enterprise-cashflow-statement', columns: createColumns(COLUMNS), rows }],
    sections: [],
    totals: [
      createTotal('operating_net', '经营活动现金流量净额', sumNetFlow([OPERATING], current)),
      createTotal('investing_net', '投资活动现金流量净额', sumNetFlow([INVESTING], current)),
      createTotal('financing_net', '筹资活动现金流量净额', sumNetFlow([FINANCING], current)),
      createTotal('net_cash_flow', '现金及现金等价物净增加额', netFlow),
    ],
  }
}
