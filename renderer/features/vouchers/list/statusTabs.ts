import type { VoucherStatus, VoucherSummaryRow } from '../../../../shared/contracts/requests/voucher.ts'
import { STATUS_TEXT } from '../voucherStatus.ts'

export type StatusTab = 'all' | 'pending' | 'audited' | 'posted' | 'deleted'

export const TAB_CONFIG: readonly { id: StatusTab; label: string; status?: VoucherStatus }[] = [
  { id: 'all', label: '全部' },
  { id: 'pending', label: STATUS_TEXT[0], status: 0 },
  { id: 'audited', label: STATUS_TEXT[1], status: 1 },
  { id: 'posted', label: STATUS_TEXT[2], status: 2 },
  { id: 'deleted', label: STATUS_TEXT[3], status: 3 },
]

export function filterRowsByTab<Row extends Pick<VoucherSummaryRow, 'status'>>(
  rows: Row[],
  tab: StatusTab,
): Row[] {
  const status = TAB_CONFIG.find(({ id }) => id === tab)?.status
  return status === undefined ? rows : rows.filter((row) => row.status === status)
}

export function buildStatusCounter(
  rows: Iterable<Pick<VoucherSummaryRow, 'status'>>,
): Record<VoucherStatus, number> {
  const counter = { 0: 0, 1: 0, 2: 0, 3: 0 }
  for (const { status } of rows) counter[status]++
  return counter
}
