/*
 * Picks the builder for a statement by report type and accounting standard and runs it inside one
 * read transaction. The title lookup comes first, so a type that the standard lacks is refused
 * before anything is read. The builders share the database, ledger, scope and time of generation,
 * and hand back the finished content.
 */
import type { DatabaseSync } from 'node:sqlite'
import type { ReportScope, ReportType, StatementContent } from '../../../../shared/contracts/statement.ts'
import { readTransaction } from '../../../database/readTransaction.ts'
import type { StatementLedger } from './basis/statementChart.ts'
import { buildEnterpriseBalanceSheetSnapshot } from './enterprise/balanceSheet.ts'
import { buildCashFlowSnapshot } from './enterprise/cashFlowStatement.ts'
import { buildEnterpriseEquityStatementSnapshot } from './enterprise/equityStatement.ts'
import { buildProfitLossSnapshot } from './enterprise/incomeStatement.ts'
import { buildNgoActivityStatementSnapshot } from './npo/activityStatement.ts'
import { buildNgoBalanceSheetSnapshot } from './npo/balanceSheet.ts'
import { buildNgoCashFlowStatementSnapshot } from './npo/cashFlowStatement.ts'
import { getReportTitle } from './reportTitle.ts'

export interface StatementOptions {
  /** The month of the activity statement's current columns: the scope's last when absent, the whole scope when null. */
  activityCurrentPeriod?: string | null
}

/** Computes a statement from the books of one moment, and writes nothing. Refuses one that the standard lacks. */
export function buildStatement(
  db: DatabaseSync,
  ledger: StatementLedger,
  scope: ReportScope,
  reportType: ReportType,
  generatedAt: string,
  { activityCurrentPeriod }: StatementOptions = {},
): StatementContent {
  const title = getReportTitle(reportType, ledger.standard_type)
  const request = [db, ledger, scope, generatedAt] as const
  return readTransaction(db, () => {
    // The branches look at the type alone where getReportTitle has already settled the standard.
    // The equity and activity statements therefore have one builder each.
    if (reportType === 'balance_sheet') return buildBalanceSheetSnapshot(...request)
    if (reportType === 'equity_statement') return buildEnterpriseEquityStatementSnapshot(...request)
    if (reportType === 'activity_statement')
      return buildNgoActivityStatementSnapshot(...request, activityCurrentPeriod)
    // Whatever is none of the four types named here gets the profit and loss form, which takes its
    // title from outside.
    if (reportType !== 'cashflow_statement') return buildProfitLossSnapshot(...request, title)
    return ledger.standard_type === 'npo'
      ? buildNgoCashFlowStatementSnapshot(...request)
      : buildCashFlowSnapshot(...request)
  })
}

/**
 * Starts no transaction itself, unlike buildStatement. A standard other than 'npo' gets the
 * enterprise form.
 */
export function buildBalanceSheetSnapshot(
  db: DatabaseSync,
  ledger: StatementLedger,
  scope: ReportScope,
  generatedAt: string,
): StatementContent {
  const build =
    ledger.standard_type === 'npo' ? buildNgoBalanceSheetSnapshot : buildEnterpriseBalanceSheetSnapshot
  return build(db, ledger, scope, generatedAt)
}
