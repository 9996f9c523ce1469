/*
 * Gives the two cash-flow directions their labels, for the dialog's choices and the table's
 * column.
 */
import type { CashFlowDirection } from '../../../shared/contracts/requests/cashFlow.ts'

export const DIRECTION_OPTIONS: { value: CashFlowDirection; label: string }[] = [
  { value: 'inflow', label: '流入（借方发生）' },
  { value: 'outflow', label: '流出（贷方发生）' },
]

/**
 * Relies on the order above: inflow must stay first, or the labels would swap.
 */
export function getDirectionLabel(direction: CashFlowDirection): string {
  return DIRECTION_OPTIONS[direction === 'inflow' ? 0 : 1]!.label
}
