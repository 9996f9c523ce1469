import { isCarryForwardSourceCategory } from '../../../../../shared/subjects/subjectCategoryRules.ts'
import { getRootCode } from '../../../../../shared/subjects/subjectParents.ts'
import { type LineNets, listLineRoots } from '../basis/balanceSheetForm.ts'
import { addAmount } from '../basis/entrySums.ts'
import { indexByRoot } from '../basis/statementChart.ts'
import type { SubjectBalance } from '../basis/subjectBalances.ts'
import { ASSETS, LIABILITIES_AND_EQUITY } from './balanceSheetLines.ts'

/** The balances of one moment by the lines of the balance sheet, from which the other statements take theirs. */
export type EnterpriseBalancePoint = LineNets

interface LinesBySide {
  debit: string
  credit: string
}

const DERIVATIVES: LinesBySide = { debit: 'derivative_asset', credit: 'derivative_liabilities' }
const OTHER_CURRENT: LinesBySide = { debit: 'other_current_assets', credit: 'other_current_liabilities' }
const CONTRACT_WORK: LinesBySide = { debit: 'inventory', credit: 'advance_receipts' }

const LINE_BY_ROOT = indexByRoot(listLineRoots([ASSETS, LIABILITIES_AND_EQUITY]))
const SIDES_BY_ROOT = indexByRoot([
  [DERIVATIVES, ['3101', '3201']],
  [OTHER_CURRENT, ['3001', '3002', '3202']],
])
/** Work done and work billed: only what one exceeds the other by is an asset or a debt. */
const CONTRACT_WORK_ROOTS = ['5401', '5402']

/** Puts every balance on exactly one line. */
export function buildEnterpriseBalancePoint(balances: readonly SubjectBalance[]): EnterpriseBalancePoint {
  const nets = new Map<string, bigint>()
  let contractWorkCents = 0n
  for (const balance of balances) {
    if (isCarryForwardSourceCategory('enterprise', balance.category)) {
      // Carried forward or not, it is profit already.
      addAmount(nets, 'undistributed_profit', balance.netCents)
    } else if (CONTRACT_WORK_ROOTS.includes(getRootCode(balance.code))) {
      contractWorkCents += balance.netCents
    } else {
      addAmount(nets, chooseLine(balance), balance.netCents)
    }
  }
  addAmount(nets, chooseSide(CONTRACT_WORK, contractWorkCents), contractWorkCents)
  return nets
}

function chooseLine({ code, category, netCents }: SubjectBalance): string {
  const root = getRootCode(code)
  const sides = SIDES_BY_ROOT.get(root)
  if (sides) return chooseSide(sides, netCents)
  const named = LINE_BY_ROOT.get(root)
  if (named) return named
  // A subject that a template added.
  if (category === 'asset' || category === 'cost') return OTHER_CURRENT.debit
  if (category === 'liability') return OTHER_CURRENT.credit
  return category === 'equity' ? 'capital_reserve' : chooseSide(OTHER_CURRENT, netCents)
}

function chooseSide({ debit, credit }: LinesBySide, netCents: bigint): string {
  return netCents > 0n ? debit : credit
}
