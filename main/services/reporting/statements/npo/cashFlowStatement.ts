/*
 * Builds the cash flow statement of a non-profit for the scope and the year before. sumCashFlows
 * assigns the entries to lines with the rules of cashFlowLines, and the sections of the same
 * module lay out the rows.
 */
import type { DatabaseSync } from 'node:sqlite'
import type { ReportScope, StatementContent } from '../../../../../shared/contracts/statement.ts'
import { buildSectionRows, sumNetFlow } from '../basis/cashFlowForm.ts'
import { sumCashFlows } from '../basis/cashFlows.ts'
import type { StatementLedger } from '../basis/statementChart.ts'
import {
  createAmountRow,
  createColumns,
  createStatementHead,
  createTotal,
} from '../basis/statementContent.ts'
import { CASHFLOW_STATEMENT_TITLE } from '../reportTitle.ts'
import { findNgoCashFlowLine, SECTIONS } from './cashFlowLines.ts'

const FORM = {
  title: CASHFLOW_STATEMENT_TITLE,
  reportType: 'cashflow_statement',
  formCode: '会民非03表',
} as const
const COLUMNS = { item: '项目', current: '本年金额', previous: '上年金额' }
const EXCHANGE_EFFECT = '四、汇率变动对现金的影响额'
/**
 * This label and the one above serve as row keys too.
 */
const NET_INCREASE = '五、现金及现金等价物净增加额'

export function buildNgoCashFlowStatementSnapshot(
  db: DatabaseSync,
  ledger: StatementLedger,
  scope: ReportScope,
  generatedAt: string,
): StatementContent {
  // Counterparts are needed because the rules try them before the item: CF01 against 4201 is dues,
  // while CF01 with no matching counterpart falls to the first line that lists it, services.
  const { current, previous } = sumCashFlows(db, ledger.id, scope, {
    needsCounterparts: true,
    findLine: findNgoCashFlowLine,
  })
  // Kept in a variable so that the last row and the total show the same figure.
  const netFlow = sumNetFlow(SECTIONS, current)
  const rows = [
    ...SECTIONS.flatMap((section) => buildSectionRows(section, [current, previous])),
    createAmountRow(EXCHANGE_EFFECT, EXCHANGE_EFFECT, [0n, 0n]),
    createAmountRow(NET_INCREASE, NET_INCREASE, [netFlow, sumNetFlow(SECTIONS, previous)]),
  ]
  return {
    ...createStatementHead(FORM, ledger, scope, generatedAt),
    tables: [{ key: 'ngo-cashflow-statement', columns: createColumns(COLUMNS), rows }],
    sections: [],
    totals: [createTotal('net_cash_flow', '现金及现金等价物净增加额', netFlow)],
  }
}
