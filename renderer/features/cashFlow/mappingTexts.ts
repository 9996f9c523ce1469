import type { CashFlowDirection } from '../../../shared/contracts/requests/cashFlow.ts'
import { failureText } from '../../state/failureText.ts'

export const DIRECTION_OPTIONS: { value: CashFlowDirection; label: string }[] = [
  { value: 'inflow', label: '流入（借方发生）' },
  { value: 'outflow', label: '流出（贷方发生）' },
]

export function getDirectionLabel(direction: CashFlowDirection): string {
  return DIRECTION_OPTIONS[direction === 'inflow' ? 0 : 1]!.label
}

/** A subject or an item: "1002 银行存款". Of a deleted subject only the code is left. */
export function describeCoded(code: string, name: string | null): string {
  return name ? `${code} ${name}` : code
}

/** The database refuses a second rule for the same subjects and direction in its own words. */
export function describeFailure(failure: unknown, fallback: string): string {
  const text = failureText(failure, fallback)
  return text.includes('UNIQUE constraint failed') ? '该匹配规则已存在，请勿重复保存' : text
}
