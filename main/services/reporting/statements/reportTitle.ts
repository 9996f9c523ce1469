/*
 * Holds the titles of the statements and picks one by report type and standard, so asking for a
 * title also checks that the ledger can have the statement.
 */
import type { StandardType } from '../../../../shared/accountingStandards.ts'
import type { ReportType } from '../../../../shared/contracts/statement.ts'

export const BALANCE_SHEET_TITLE = '资产负债表'
export const CASHFLOW_STATEMENT_TITLE = '现金流量表'
export const EQUITY_STATEMENT_TITLE = '所有者权益变动表'
export const ACTIVITY_STATEMENT_TITLE = '业务活动表'
const INCOME_STATEMENT_TITLE = '利润表'

/** Refuses a statement that the ledger's standard does not have. */
export function getReportTitle(reportType: ReportType, standardType: StandardType): string {
  const onlyFor = (standard: StandardType, title: string): string => {
    if (standardType !== standard) throw new Error(`当前账套不支持生成${title}`)
    return title
  }
  // These two exist under both standards, so they skip the check.
  if (reportType === 'balance_sheet') return BALANCE_SHEET_TITLE
  if (reportType === 'cashflow_statement') return CASHFLOW_STATEMENT_TITLE
  if (reportType === 'equity_statement') return onlyFor('enterprise', EQUITY_STATEMENT_TITLE)
  if (reportType === 'income_statement') return onlyFor('enterprise', INCOME_STATEMENT_TITLE)
  // Takes whatever type is left: a new one needs its own line above, or it gets this title.
  return onlyFor('npo', ACTIVITY_STATEMENT_TITLE)
}
