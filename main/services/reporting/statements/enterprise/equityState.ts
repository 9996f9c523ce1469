import { sumAmounts } from '../../../../../shared/money.ts'
import { getShownAmount } from '../basis/balanceSheetForm.ts'
import type { EnterpriseBalancePoint } from './balancePoint.ts'
import { LIABILITIES_AND_EQUITY } from './balanceSheetLines.ts'

/** The parts of equity that the chart has subjects for, named as the lines of the balance sheet. */
const EQUITY_PARTS = [
  'paid_in_capital',
  'capital_reserve',
  'treasury_stock',
  'surplus_reserve',
  'general_risk_reserve',
  'undistributed_profit',
] as const

export type EquityPart = (typeof EQUITY_PARTS)[number]

/** Equity, or a change of it, in cents. An absent part is 0; treasury stock is positive and lowers the total. */
export type EnterpriseEquityState = Partial<Record<EquityPart, bigint>>

export function buildEnterpriseEquityState(point: EnterpriseBalancePoint): EnterpriseEquityState {
  return mapParts(EQUITY_PARTS, (part) => getShownAmount(LIABILITIES_AND_EQUITY, part, point))
}

export function subtractEquityStates(
  left: EnterpriseEquityState,
  right: EnterpriseEquityState,
): EnterpriseEquityState {
  return mapParts(EQUITY_PARTS, (part) => (left[part] ?? 0n) - (right[part] ?? 0n))
}

export function pickEquityParts(state: EnterpriseEquityState, ...parts: EquityPart[]): EnterpriseEquityState {
  return mapParts(parts, (part) => state[part] ?? 0n)
}

export function sumEquity({ treasury_stock = 0n, ...others }: EnterpriseEquityState): bigint {
  return sumAmounts(Object.values(others)) - treasury_stock
}

function mapParts(
  parts: readonly EquityPart[],
  getCents: (part: EquityPart) => bigint,
): EnterpriseEquityState {
  return Object.fromEntries(parts.map((part) => [part, getCents(part)]))
}
