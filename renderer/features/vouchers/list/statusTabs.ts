/*
 * Holds the status tabs of the voucher list, picks the rows that belong to a tab and counts rows
 * by status. Labels come from the shared status texts, which the refresh summary uses as well.
 */
import type { VoucherStatus, VoucherSummaryRow } from '../../../../shared/contracts/requests/voucher.ts'
import {
  AUDITED,
  DELETED,
  POSTED,
  STATUS_TEXT,
  UNAUDITED,
} from '../../../../shared/vouchers/voucherStatus.ts'

export type StatusTab = 'all' | 'pending' | 'audited' | 'posted' | 'deleted'

interface TabConfig {
  id: StatusTab
  label: string
  /** A tab without a status shows the vouchers of every status. */
  status?: VoucherStatus
  /** Stands in the place of the vouchers when there are none. */
  empty: string
}

export const TAB_CONFIG: readonly TabConfig[] = [
  { id: 'all', label: '全部', empty: '当前期间暂无凭证' },
  { id: 'pending', label: STATUS_TEXT[UNAUDITED], status: UNAUDITED, empty: '当前期间暂无未审核凭证' },
  { id: 'audited', label: STATUS_TEXT[AUDITED], status: AUDITED, empty: '当前期间暂无已审核凭证' },
  { id: 'posted', label: STATUS_TEXT[POSTED], status: POSTED, empty: '当前期间暂无已记账凭证' },
  { id: 'deleted', label: STATUS_TEXT[DELETED], status: DELETED, empty: '当前期间暂无已删除凭证' },
]

export function filterRowsByTab<Row extends Pick<VoucherSummaryRow, 'status'>>(
  rows: Row[],
  tab: StatusTab,
): Row[] {
  const status = TAB_CONFIG.find(({ id }) => id === tab)?.status
  // Compared with undefined because the unaudited status is 0: a test for truth would make that
  // tab show everything. Without a status the caller gets its own array back, not a copy.
  return status === undefined ? rows : rows.filter((row) => row.status === status)
}

export function buildStatusCounter(
  rows: Iterable<Pick<VoucherSummaryRow, 'status'>>,
): Record<VoucherStatus, number> {
  // Starting all four at 0 keeps `++` off undefined and lets a status without rows read 0.
  const counter = { [UNAUDITED]: 0, [AUDITED]: 0, [POSTED]: 0, [DELETED]: 0 }
  for (const { status } of rows) counter[status]++
  return counter
}
