/*
 * Lays out the enterprise balance sheet: assets on the left, liabilities and equity on the right,
 * each at the end of the scope and at the end of the year before. Both moments come from one
 * reading of the books, are turned into balance points, and feed the rows, the sections and the
 * totals alike.
 */
import type { DatabaseSync } from 'node:sqlite'
import type { ReportScope, StatementContent } from '../../../../../shared/contracts/statement.ts'
import { buildPairedRows, buildSection, getShownAmount } from '../basis/balanceSheetForm.ts'
import { assertHasYearBefore, getYearToDate } from '../basis/monthRange.ts'
import type { StatementLedger } from '../basis/statementChart.ts'
import { createColumns, createStatementHead, createTotal } from '../basis/statementContent.ts'
import { listClosingBalances, listOpeningBalances, readStatementBooks } from '../basis/subjectBalances.ts'
import { BALANCE_SHEET_TITLE } from '../reportTitle.ts'
import { buildEnterpriseBalancePoint } from './balancePoint.ts'
import { ASSETS, LIABILITIES_AND_EQUITY } from './balanceSheetLines.ts'

const FORM = { title: BALANCE_SHEET_TITLE, reportType: 'balance_sheet', formCode: '会企01表' } as const

const COLUMNS = {
  left_label: '资产',
  left_ending: '期末余额',
  left_prior: '上年年末余额',
  right_label: '负债和所有者权益（或股东权益）',
  right_ending: '期末余额',
  right_prior: '上年年末余额',
}

export function buildEnterpriseBalanceSheetSnapshot(
  db: DatabaseSync,
  ledger: StatementLedger,
  scope: ReportScope,
  generatedAt: string,
): StatementContent {
  assertHasYearBefore(scope.endPeriod)
  // The scope's start plays no part in the balances: for 2026-01..2026-03 the year to date runs up
  // to 2026-03, and its opening balances are those of the end of 2025.
  const year = getYearToDate(scope.endPeriod)
  const books = readStatementBooks(db, ledger, year)
  const ending = buildEnterpriseBalancePoint(listClosingBalances(books, year, scope.includeUnpostedVouchers))
  const prior = buildEnterpriseBalancePoint(listOpeningBalances(books, year, scope.includeUnpostedVouchers))
  const sides = [ASSETS, LIABILITIES_AND_EQUITY]
  // Ending goes before prior, in the order of COLUMNS; swapping the points would put each year
  // under the other's heading.
  const rows = buildPairedRows(sides, [ending, prior], 'bs')
  // The totals and the last argument of buildSection take the ending point; the prior one appears
  // just in cells.
  return {
    ...createStatementHead(FORM, ledger, scope, generatedAt),
    tables: [{ key: 'enterprise-balance-sheet', columns: createColumns(COLUMNS), rows }],
    sections: sides.map((side) => buildSection(side, { prior_year_end: prior, ending }, ending)),
    totals: [
      createTotal('assets', '资产总计', getShownAmount(ASSETS, 'total_assets', ending)),
      createTotal(
        'liabilities',
        '负债合计',
        getShownAmount(LIABILITIES_AND_EQUITY, 'total_liabilities', ending),
      ),
      createTotal('equity', '所有者权益合计', getShownAmount(LIABILITIES_AND_EQUITY, 'total_equity', ending)),
    ],
  }
}
