/*
 * Builds the balance sheet of a non-profit from the opening and closing balances of the year in
 * which the scope ends. placeBalances asks chooseLine for the line of each subject and adds up the
 * balances per line. Rows, sections and totals are all derived from these two maps and the form in
 * balanceSheetLines. Income and expenses go straight to the net assets, so the two sides agree
 * before any carry-forward.
 */
import type { DatabaseSync } from 'node:sqlite'
import type { ReportScope, StatementContent } from '../../../../../shared/contracts/statement.ts'
import { isCarryForwardSourceCategory } from '../../../../../shared/subjects/subjectCategoryRules.ts'
import { getRootCode } from '../../../../../shared/subjects/subjectParents.ts'
import {
  buildPairedRows,
  buildSection,
  getShownAmount,
  type LineNets,
  listLineRoots,
} from '../basis/balanceSheetForm.ts'
import { addAmount } from '../basis/entrySums.ts'
import { getYearToDate } from '../basis/monthRange.ts'
import { indexByRoot, type StatementLedger } from '../basis/statementChart.ts'
import { createColumns, createStatementHead, createTotal } from '../basis/statementContent.ts'
import {
  listClosingBalances,
  listOpeningBalances,
  readStatementBooks,
  type SubjectBalance,
} from '../basis/subjectBalances.ts'
import { BALANCE_SHEET_TITLE } from '../reportTitle.ts'
import { ASSETS, LIABILITIES_AND_NET_ASSETS } from './balanceSheetLines.ts'
import {
  ADJUSTMENT_ROOT,
  createNgoRestrictionResolver,
  type NgoRestrictionResolver,
} from './ngoRestriction.ts'

const FORM = { title: BALANCE_SHEET_TITLE, reportType: 'balance_sheet', formCode: '会民非01表' } as const

const COLUMNS = {
  left_label: '项目',
  left_opening: '年初余额',
  left_closing: '期末余额',
  right_label: '项目',
  right_opening: '年初余额',
  right_closing: '期末余额',
}

/**
 * The first side fills the left half of the paired rows, the second the right half.
 */
const SIDES = [ASSETS, LIABILITIES_AND_NET_ASSETS]
/**
 * Derived from the form itself, so a root added to a line there is placed here without further
 * change.
 */
const LINE_BY_ROOT = indexByRoot(listLineRoots(SIDES))

export function buildNgoBalanceSheetSnapshot(
  db: DatabaseSync,
  ledger: StatementLedger,
  scope: ReportScope,
  generatedAt: string,
): StatementContent {
  const year = getYearToDate(scope.endPeriod)
  const books = readStatementBooks(db, ledger, year)
  const isRestricted = createNgoRestrictionResolver(db, ledger.id)
  const closing = placeBalances(listClosingBalances(books, year, scope.includeUnpostedVouchers), isRestricted)
  // Unposted vouchers never change the figures with which the year began.
  const opening = placeBalances(listOpeningBalances(books, year, false), isRestricted)
  // Opening comes before closing, in the order of COLUMNS.
  const rows = buildPairedRows(SIDES, [opening, closing], 'row')
  return {
    ...createStatementHead(FORM, ledger, scope, generatedAt),
    tableColumns: createColumns({ opening: '年初数', closing: '期末数' }),
    tables: [{ key: 'ngo-balance-sheet', columns: createColumns(COLUMNS), rows }],
    sections: SIDES.map((side) => buildSection(side, { opening, closing }, closing)),
    totals: [
      createTotal('assets', '资产总计', getShownAmount(ASSETS, 'asset_total', closing)),
      createTotal(
        'liabilities',
        '负债合计',
        getShownAmount(LIABILITIES_AND_NET_ASSETS, 'liability_total', closing),
      ),
      createTotal(
        'net_assets',
        '净资产合计',
        getShownAmount(LIABILITIES_AND_NET_ASSETS, 'net_assets_total', closing),
      ),
    ],
  }
}

/** Puts every balance on exactly one line. */
function placeBalances(balances: readonly SubjectBalance[], isRestricted: NgoRestrictionResolver): LineNets {
  // Balances stay debit less credit here. The sign of each side turns them when they are shown, so
  // -2 on a liability line appears as 2.
  const nets = new Map<string, bigint>()
  for (const balance of balances) addAmount(nets, chooseLine(balance, isRestricted), balance.netCents)
  return nets
}

function chooseLine(
  { code, category, netCents }: SubjectBalance,
  isRestricted: NgoRestrictionResolver,
): string {
  // This check must precede the lookup by root: income and expense subjects are on no line of the
  // form and would otherwise fall through to the other current assets.
  const root = getRootCode(code)
  // Carried forward or not, these belong to the net assets already.
  if (isCarryForwardSourceCategory('npo', category) || root === ADJUSTMENT_ROOT) {
    return isRestricted(code) ? 'restricted_net_assets' : 'unrestricted_net_assets'
  }
  // The form's own roots win over the category, so a balance under 3102 is restricted whatever the
  // resolver says.
  const named = LINE_BY_ROOT.get(root)
  if (named) return named
  // A subject that a template added.
  if (category === 'net_assets') return 'unrestricted_net_assets'
  // A common subject changes sides with its balance: -2 is a liability, 1 an asset, and zero
  // counts as an asset.
  const isLiability = category === 'liability' || (category === 'common' && netCents < 0n)
  return isLiability ? 'other_current_liability' : 'other_current_assets'
}
