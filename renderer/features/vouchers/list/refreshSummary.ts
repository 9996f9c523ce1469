/*
 * Turns two loads of the voucher list into one line of text. Without a previous load it gives the
 * total and a count per status. Otherwise rows are matched by id, which yields the added, removed
 * and changed ones, and the figures per status become differences between two counts.
 */
import type { VoucherStatus, VoucherSummaryRow } from '../../../../shared/contracts/requests/voucher.ts'
import { toVoucherLabel } from '../../../../shared/vouchers/voucherLabel.ts'
import {
  AUDITED,
  DELETED,
  POSTED,
  STATUS_TEXT,
  UNAUDITED,
} from '../../../../shared/vouchers/voucherStatus.ts'
import { buildStatusCounter } from './statusTabs.ts'

type Row = Pick<VoucherSummaryRow, 'id' | 'status' | 'voucher_word' | 'voucher_number'>

const STATUS_ORDER: readonly VoucherStatus[] = [UNAUDITED, AUDITED, POSTED, DELETED]
/**
 * Limits the names only: with four new vouchers the text still says 新增 4 张 but names three.
 */
const MOST_NAMED = 3

/** What has changed between two loads. A deletion is a change of status: deleted vouchers are listed too. */
export function buildRefreshSummary(
  previousRows: ReadonlyMap<number, Row> | null,
  rows: readonly Row[],
): string {
  const counts = buildStatusCounter(rows)
  if (!previousRows) {
    const parts = STATUS_ORDER.map((status) => `${STATUS_TEXT[status]} ${counts[status]}`)
    return `首次刷新：共 ${rows.length} 张，${parts.join('，')}`
  }
  const ids = new Set(rows.map(({ id }) => id))
  const added = rows.filter(({ id }) => !previousRows.has(id))
  const removed = [...previousRows.values()].filter(({ id }) => !ids.has(id))
  // A new row falls back to its own status, so it counts as added and not as changed too.
  const changed = rows.filter(({ id, status }) => (previousRows.get(id)?.status ?? status) !== status)
  const previousCounts = buildStatusCounter(previousRows.values())
  // These are net figures: if 1 goes from unaudited to audited, an audited 2 leaves and an
  // unaudited 3 arrives, one row has changed but each figure is 0.
  const parts = STATUS_ORDER.map(
    (status) => `${STATUS_TEXT[status]} ${formatSignedDelta(counts[status] - previousCounts[status])}`,
  )
  return (
    `刷新变动：新增 ${added.length} 张，减少 ${removed.length} 张，` +
    `状态变更 ${changed.length} 张（${parts.join('，')}）${nameSome('新增', added)}${nameSome('减少', removed)}`
  )
}

function nameSome(title: string, rows: Row[]): string {
  if (rows.length === 0) return ''
  return `；${title}：${rows.slice(0, MOST_NAMED).map(formatVoucherTag).join('、')}`
}

export function formatVoucherTag(row: Pick<Row, 'voucher_word' | 'voucher_number'>): string {
  return toVoucherLabel(row.voucher_word, row.voucher_number)
}

/**
 * Only the plus has to be added: 1 gives "+1", -1 gives "-1" and 0 stays "0".
 */
function formatSignedDelta(delta: number): string {
  return delta > 0 ? `+${delta}` : String(delta)
}

/** "09:05:30", where the user sits. */
export function formatClockTime(moment: Date): string {
  return [moment.getHours(), moment.getMinutes(), moment.getSeconds()]
    .map((part) => String(part).padStart(2, '0'))
    .join(':')
}
