/*
 * Answers what state an accounting month is in and refuses what that state forbids. The summary
 * and both assertions read the state through one lookup, in which a month without a row is open,
 * so callers need not create rows first. Nothing is written here; the assertions throw a message
 * for the user and otherwise return nothing. They hold for the moment of the check, so they belong
 * in the transaction that does the writing.
 */
import type { DatabaseSync } from 'node:sqlite'
import type { PendingVoucher, PeriodStatusSummary } from '../../../shared/contracts/periodStatus.ts'
import { parsePeriod, toPeriod } from '../../../shared/periods.ts'
import { toVoucherLabel } from '../../../shared/vouchers/voucherLabel.ts'
import { AUDITED, UNAUDITED } from '../../../shared/vouchers/voucherStatus.ts'
import { prepareOnce } from '../../database/prepareOnce.ts'

/**
 * Text that is no YYYY-MM period is refused by the parsing. 2024-09 gives 2024-10, 2024-12 gives
 * 2025-01.
 */
export function getNextPeriod(period: string): string {
  const { year, month } = parsePeriod(period)
  if (month < 12) return toPeriod(year, month + 1)
  // A fifth digit in the year would break the fixed-width form on which comparing periods as text
  // relies.
  if (year === 9999) throw new Error('会计期间不能晚于 9999-12')
  return toPeriod(year + 1, 1)
}

export function getPeriodStatusSummary(
  db: DatabaseSync,
  ledgerId: number,
  period: string,
): PeriodStatusSummary {
  // One query serves both lists; filtering keeps its order by date and number in each.
  const pending = listPendingVouchers(db, ledgerId, period)
  return {
    period,
    ...findPeriodState(db, ledgerId, period),
    pending_audit_vouchers: pending.filter((voucher) => voucher.status === UNAUDITED),
    pending_bookkeep_vouchers: pending.filter((voucher) => voucher.status === AUDITED),
  }
}

/** Refuses a closed period: its vouchers are settled. Whether it is the ledger's current one is not looked at. */
export function assertPeriodWritable(db: DatabaseSync, ledgerId: number, period: string): void {
  if (findPeriodState(db, ledgerId, period).is_closed === 1) {
    throw new Error(buildClosedPeriodVoucherEditMessage(period))
  }
}

function buildClosedPeriodVoucherEditMessage(period: string): string {
  return `当前会计期间（${period}）已结账，本期凭证不能新增或编辑；未审核、未记账凭证仅可删除，如需继续编辑请先反结账。`
}

/** Only the latest closed period can be opened again: the later ones build on its balances. */
export function assertPeriodReopenAllowed(db: DatabaseSync, ledgerId: number, period: string): void {
  // This comes before the search for later closings, so an open month with closed ones after it is
  // reported as not closed.
  if (findPeriodState(db, ledgerId, period).is_closed !== 1) {
    throw new Error('当前期间尚未结账，不能反结账')
  }
  // Periods compare correctly as text because year and month have fixed widths. Ascending order
  // with LIMIT 1 yields the nearest later closing: for 2024-03 with 05 and 06 closed, 2024-05.
  const later = db
    .prepare(
      'SELECT period FROM periods WHERE ledger_id = ? AND period > ? AND is_closed = 1 ORDER BY period LIMIT 1',
    )
    .get(ledgerId, period)
  if (later) throw new Error(`存在后续已结账期间（${later.period}），请先反结账后续期间。`)
}

function findPeriodState(
  db: DatabaseSync,
  ledgerId: number,
  period: string,
): Pick<PeriodStatusSummary, 'is_closed' | 'closed_at'> {
  const query = prepareOnce(db, 'SELECT is_closed, closed_at FROM periods WHERE ledger_id = ? AND period = ?')
  const row = query.get(ledgerId, period)
  return (row as ReturnType<typeof findPeriodState> | undefined) ?? { is_closed: 0, closed_at: null }
}

function listPendingVouchers(db: DatabaseSync, ledgerId: number, period: string): PendingVoucher[] {
  // Vouchers in other states, such as deleted ones, are left out. The id settles ties, since
  // different voucher words can share a date and number.
  const rows = db
    .prepare(
      `SELECT id, voucher_number, voucher_word, status FROM vouchers
       WHERE ledger_id = ? AND period = ? AND status IN (${UNAUDITED}, ${AUDITED})
       ORDER BY voucher_date, voucher_number, id`,
    )
    .all(ledgerId, period) as unknown as Omit<PendingVoucher, 'voucher_label'>[]
  return rows.map((row) => ({ ...row, voucher_label: toVoucherLabel(row.voucher_word, row.voucher_number) }))
}
