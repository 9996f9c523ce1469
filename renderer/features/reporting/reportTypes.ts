/*
 * Ties each statement type to its label and to the page on which it is made out, so that other
 * code can look up either.
 */
import type { ReportType } from '../../../shared/contracts/statement.ts'
import type { PageType } from '../../state/workspace/tabs.ts'

/**
 * As a `Record` over `ReportType` it doesn't compile while a type lacks its label.
 */
const REPORT_TYPE_LABELS: Record<ReportType, string> = {
  balance_sheet: '资产负债表',
  income_statement: '利润表',
  activity_statement: '业务活动表',
  cashflow_statement: '现金流量表',
  equity_statement: '所有者权益变动表',
}

const COMPONENT_TYPE_TO_REPORT_TYPE = new Map<PageType, ReportType>([
  ['BalanceSheet', 'balance_sheet'],
  ['IncomeStatement', 'income_statement'],
  ['ActivityStatement', 'activity_statement'],
  ['CashFlowStatement', 'cashflow_statement'],
  ['EquityStatement', 'equity_statement'],
])

export function getReportTypeLabel(reportType: ReportType): string {
  return REPORT_TYPE_LABELS[reportType]
}

/**
 * Answers null for a page that belongs to no statement type.
 */
export function getReportTypeByComponent(componentType: PageType): ReportType | null {
  return COMPONENT_TYPE_TO_REPORT_TYPE.get(componentType) ?? null
}
