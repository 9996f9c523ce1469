/*
 * Builds the activity statement of a non-profit from its entry sums and the vouchers that touch
 * the net assets. readColumnGroups reads both once, for a range wide enough for all columns, and
 * derives two lists of lines from them by filtering. The snapshot then joins the current and the
 * cumulative list row by row and takes its totals from the cumulative one.
 */
import type { DatabaseSync } from 'node:sqlite'
import type { ReportScope, StatementContent } from '../../../../../shared/contracts/statement.ts'
import type { TableColumn, TableRow } from '../../../../../shared/contracts/table.ts'
import { parsePeriod } from '../../../../../shared/periods.ts'
import { listEntrySums, sumMovements } from '../basis/entrySums.ts'
import { getYearToDate, isInRange, spanRanges } from '../basis/monthRange.ts'
import { readStatementChart, type StatementLedger } from '../basis/statementChart.ts'
import {
  createAmountRow,
  createColumns,
  createHeadingRow,
  createStatementHead,
  createTotal,
} from '../basis/statementContent.ts'
import { ACTIVITY_STATEMENT_TITLE } from '../reportTitle.ts'
import { type ActivityLine, listActivityLines, sumResultsByLine } from './activityLines.ts'
import { getPairTotal } from './amountPair.ts'
import { listNetAssetVouchers, sumNetAssetMovements } from './netAssetMovements.ts'
import { createNgoRestrictionResolver } from './ngoRestriction.ts'

const FORM = {
  title: ACTIVITY_STATEMENT_TITLE,
  reportType: 'activity_statement',
  formCode: '会民非02表',
} as const

/**
 * The current columns hold the vouchers of the scope that belong to `currentPeriod`, or all of them when it is null.
 * The cumulative ones run from January to the scope's end, wherever the scope starts.
 */
export function buildNgoActivityStatementSnapshot(
  db: DatabaseSync,
  ledger: StatementLedger,
  scope: ReportScope,
  generatedAt: string,
  currentPeriod: string | null = scope.endPeriod,
): StatementContent {
  const { current, cumulative } = readColumnGroups(db, ledger, scope, currentPeriod)
  const columns = listColumns(getCurrentLabel(scope, currentPeriod))
  // Both lists come from listActivityLines, so the same index is the same line of the form.
  const rows = current.map((line, index) => createRow(line, cumulative[index]!))
  const getTotal = (key: string) => getPairTotal(cumulative.find((line) => line.key === key)!.amounts!)
  return {
    ...createStatementHead(FORM, ledger, scope, generatedAt),
    tables: [{ key: 'ngo-activity-statement', columns, rows }],
    sections: [],
    totals: [
      createTotal('income_total', '收入合计', getTotal('income-total')),
      createTotal('expense_total', '费用合计', getTotal('expense-total')),
      createTotal('net_assets_change', '净资产变动额', getTotal('net-assets-change')),
    ],
  }
}

function readColumnGroups(
  db: DatabaseSync,
  ledger: StatementLedger,
  scope: ReportScope,
  currentPeriod: string | null,
): { current: ActivityLine[]; cumulative: ActivityLine[] } {
  const { includeUnpostedVouchers } = scope
  const year = getYearToDate(scope.endPeriod)
  // The scope may start before January of its last year, so the range read has to cover both it
  // and the year to date.
  const range = spanRanges(year, scope)
  const chart = readStatementChart(db, ledger)
  const isRestricted = createNgoRestrictionResolver(db, ledger.id)
  // These sums are read without a choice about unposted vouchers; sumMovements makes it below,
  // while the voucher query is given the flag directly.
  const sums = listEntrySums(db, ledger.id, range)
  const vouchers = listNetAssetVouchers(db, { ledgerId: ledger.id, range, includeUnpostedVouchers })
  // One predicate filters both sources, so the results and the transfers of a column group always
  // cover the same months and periods.
  const listLines = (belongs: (placed: { month: string; period: string }) => boolean) => {
    const movements = sumMovements(sums.filter(belongs), range, includeUnpostedVouchers)
    const results = sumResultsByLine(movements, chart, isRestricted)
    return listActivityLines(results, sumNetAssetMovements(vouchers.filter(belongs), isRestricted))
  }
  // The month places an entry within the scope, the period says which period it belongs to. With
  // currentPeriod null the period is compared with itself and every entry passes. Only an omitted
  // argument defaults to the scope's last period; null is kept.
  return {
    current: listLines(
      ({ month, period }) => isInRange(month, scope) && period === (currentPeriod ?? period),
    ),
    cumulative: listLines(({ month }) => isInRange(month, year)),
  }
}

function createRow(current: ActivityLine, cumulative: ActivityLine): TableRow {
  const { key, label } = current
  // The six empty cells match the two groups of three amounts below.
  if (!current.amounts || !cumulative.amounts) return createHeadingRow(key, label, 6)
  const pairs = [current.amounts, cumulative.amounts]
  return createAmountRow(
    key,
    label,
    pairs.flatMap((pair) => [pair.unrestricted, pair.restricted, getPairTotal(pair)]),
  )
}

/**
 * Three cases: the whole scope, its last month, or a month within it that has to be named by year
 * and month.
 */
function getCurrentLabel(scope: ReportScope, currentPeriod: string | null): string {
  if (currentPeriod === null) return '本期数'
  if (currentPeriod === scope.endPeriod) return '本月数'
  return `${currentPeriod.slice(0, 4)}年${parsePeriod(currentPeriod).month}月数`
}

/**
 * The columns must keep the order in which createRow lists the amounts: unrestricted, restricted,
 * total, with the current group before the cumulative one.
 */
function listColumns(currentLabel: string): TableColumn[] {
  return createColumns({
    item: '项目',
    current_unrestricted: `${currentLabel}\n（非限定性）`,
    current_restricted: `${currentLabel}\n（限定性）`,
    current_total: `${currentLabel}\n（合计）`,
    cumulative_unrestricted: '本年累计数\n（非限定性）',
    cumulative_restricted: '本年累计数\n（限定性）',
    cumulative_total: '本年累计数\n（合计）',
  })
}
