/*
 * Shows vouchers in a table with a tick column in front and the debit and credit sums below. The
 * selection belongs to the parent: a tick, by mouse or keyboard, only calls back with the
 * voucher's id, and the new selection returns through the props. Columns and sums are memoized, so
 * a changed selection rebuilds the columns but doesn't add up the amounts again.
 */
import { useMemo } from 'react'
import type { VoucherSummaryRow } from '../../../../shared/contracts/requests/voucher.ts'
import { amountText, Checkbox, type Column } from '../../../ui/index.ts'
import { VoucherTable, voucherColumn } from '../VoucherTable.tsx'
import { formatVoucherTag } from './refreshSummary.ts'

export interface ListTableProps {
  rows: VoucherSummaryRow[]
  selected: readonly number[]
  loading: boolean
  empty: string | undefined
  onOpen: (voucherId: number) => void
  onToggle: (voucherId: number) => void
  onToggleAll: () => void
}

/** The vouchers of one status with their sums. The space bar ticks the voucher at which the arrow keys stand. */
export function ListTable({ rows, selected, onToggle, onToggleAll, ...rest }: ListTableProps) {
  // The ids become a Set here once, so that each row's checkbox needs a lookup and not a search
  // through the list.
  const columns = useMemo(
    () => [
      tickColumn({ count: rows.length, selected: new Set(selected), onToggle, onToggleAll }),
      ...COLUMNS,
    ],
    [rows, selected, onToggle, onToggleAll],
  )
  const totals = useMemo(() => sumAmounts(rows), [rows])
  return (
    <div className="flex min-h-0 flex-1 flex-col">
      <VoucherTable
        {...rest}
        aria-label="凭证列表"
        columns={columns}
        rows={rows}
        onTick={onToggle}
        className="rounded-b-none!"
      />
      <p className="flex h-9 shrink-0 items-center justify-end gap-6 rounded-b-panel border border-t-0 border-edge bg-ground px-2.5 text-muted">
        <span>
          借方合计：<b className="font-semibold text-ink">{totals.debit}</b>
        </span>
        <span>
          贷方合计：<b className="font-semibold text-ink">{totals.credit}</b>
        </span>
      </p>
    </div>
  )
}

/**
 * Sums the rows passed in, not just those scrolled into view. With no rows the sum starts and ends
 * at 0.
 */
function sumAmounts(rows: VoucherSummaryRow[]) {
  const sum = (field: 'total_debit' | 'total_credit') =>
    amountText(
      rows.reduce((total, row) => total + row[field], 0),
      { grouped: false },
    )
  return { debit: sum('total_debit'), credit: sum('total_credit') }
}

const COLUMNS: Column<VoucherSummaryRow>[] = [
  voucherColumn('date', '日期', 98),
  voucherColumn('label', '凭证号', 84),
  voucherColumn('status', '状态', 84),
  {
    key: 'summary',
    title: '摘要',
    // An empty summary counts as missing too, hence || and not ??. The cell shows a dash, the full
    // text says it in words.
    render: (row) => row.first_summary || '-',
    fullText: (row) => row.first_summary || '无摘要',
  },
  voucherColumn('debit', '借方合计', 122),
  voucherColumn('credit', '贷方合计', 122),
  { key: 'period', title: '期间', width: 76, align: 'right', render: (row) => row.period },
]

interface Ticks {
  /** How many vouchers are on show. */
  count: number
  selected: ReadonlySet<number>
  onToggle: (voucherId: number) => void
  onToggleAll: () => void
}

function tickColumn({ count, selected, onToggle, onToggleAll }: Ticks): Column<VoucherSummaryRow> {
  // Compares counts only, so the selection must hold no voucher outside the rows on show. Of three
  // rows, three ticked give a full tick, two the mixed state; an empty list is never ticked.
  const isAll = count > 0 && selected.size === count
  return {
    key: 'tick',
    title: (
      <Checkbox
        aria-label="全选当前列表凭证"
        checked={isAll}
        mixed={!isAll && selected.size > 0}
        disabled={count === 0}
        onCheckedChange={onToggleAll}
      >
        选择
      </Checkbox>
    ),
    width: 72,
    // A click hands the focus on to the table, so the arrow keys and the space bar go on working
    // there; preventScroll keeps the list from jumping.
    render: (row) => (
      <Checkbox
        aria-label={`选择凭证 ${formatVoucherTag(row)}`}
        // The keyboard ticks with the space bar, without a stop at every row.
        tabIndex={-1}
        className="align-middle"
        checked={selected.has(row.id)}
        onCheckedChange={() => onToggle(row.id)}
        onClick={({ currentTarget }) => currentTarget.closest('table')?.focus({ preventScroll: true })}
      />
    ),
  }
}
