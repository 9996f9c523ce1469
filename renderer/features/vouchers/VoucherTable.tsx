import { type FocusEvent, type KeyboardEvent, useState } from 'react'
import type { VoucherStatus, VoucherSummaryRow } from '../../../shared/contracts/requests/voucher.ts'
import { toVoucherLabel } from '../../../shared/vouchers/voucherLabel.ts'
import { AUDITED, DELETED, POSTED, STATUS_TEXT, UNAUDITED } from '../../../shared/vouchers/voucherStatus.ts'
import { amountColumn, Badge, type BadgeTone, type Column, DataTable } from '../../ui/index.ts'

export interface VoucherTableProps {
  'aria-label': string
  columns: readonly Column<VoucherSummaryRow>[]
  rows: readonly VoucherSummaryRow[]
  loading: boolean
  empty: string | undefined
  /** Enter or a double click on a voucher. */
  onOpen: (voucherId: number) => void
  /** The space bar ticks the picked voucher. */
  onTick?: (voucherId: number) => void
  className?: string
}

/** Vouchers to walk through with the arrow keys. */
export function VoucherTable({ rows, onOpen, onTick, ...rest }: VoucherTableProps) {
  const [picked, setPicked] = useState<{ id: number; index: number } | null>(null)
  const pickedRow = picked && (rows.find(({ id }) => id === picked.id) ?? rows[picked.index] ?? rows.at(-1))
  const pick = (row: VoucherSummaryRow) => setPicked({ id: row.id, index: rows.indexOf(row) })

  /** Whoever comes by keyboard stands on a voucher at once. */
  function enter({ target }: FocusEvent) {
    const [first] = rows
    if (!pickedRow && first && target.matches('table:focus-visible')) pick(first)
  }

  function tick(event: KeyboardEvent) {
    if (event.key !== ' ' || !onTick || !(event.target as Element).matches('table')) return
    event.preventDefault()
    if (pickedRow) onTick(pickedRow.id)
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys come from the table inside
    <div className="flex min-h-0 flex-1 flex-col" onFocus={enter} onKeyDown={tick}>
      <DataTable
        {...rest}
        rows={rows}
        rowKey={({ id }) => id}
        rowTone={({ status }) => (status === DELETED ? 'deleted' : 'plain')}
        pickedKey={pickedRow?.id}
        onPick={pick}
        onOpen={({ id }) => onOpen(id)}
      />
    </div>
  )
}

const STATUS_BADGE_STYLE: Record<VoucherStatus, BadgeTone> = {
  [UNAUDITED]: 'waiting',
  [AUDITED]: 'current',
  [POSTED]: 'good',
  [DELETED]: 'bad',
}

type ColumnName = 'date' | 'label' | 'status' | 'debit' | 'credit'

/** The columns that every list of vouchers has, under its own titles and widths. */
export function voucherColumn(name: ColumnName, title: string, width: number): Column<VoucherSummaryRow> {
  const column = { key: name, title, width }
  switch (name) {
    case 'date':
      return { ...column, render: (row) => row.voucher_date }
    case 'label':
      return {
        ...column,
        render: (row) => toVoucherLabel(row.voucher_word, row.voucher_number),
        // An electronic voucher is linked by the id, which no column shows.
        fullText: (row) => `凭证 ID：${row.id}`,
      }
    case 'status':
      return {
        ...column,
        render: ({ status }) => <Badge tone={STATUS_BADGE_STYLE[status]}>{STATUS_TEXT[status]}</Badge>,
      }
    case 'debit':
      return amountColumn(name, title, (row) => row.total_debit, { width, grouped: false })
    case 'credit':
      return amountColumn(name, title, (row) => row.total_credit, { width, grouped: false })
  }
}
