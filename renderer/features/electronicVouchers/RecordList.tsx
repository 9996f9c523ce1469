import type {
  ElectronicVoucherListRow,
  ElectronicVoucherStatus,
} from '../../../shared/contracts/requests/electronicVoucher.ts'
import { Badge, type BadgeTone, type Column, DataTable } from '../../ui/index.ts'

const statusLabels: Record<ElectronicVoucherStatus, string> = {
  imported: '待核验',
  verified: '人工核验通过',
  parsed: '结构化已复核',
  converted: '已关联凭证',
  rejected: '已拒绝',
}

const STATUS_TONES: Record<ElectronicVoucherStatus, BadgeTone> = {
  imported: 'waiting',
  verified: 'current',
  parsed: 'current',
  converted: 'good',
  rejected: 'bad',
}

const STATE_COLUMNS: Column<ElectronicVoucherListRow>[] = [
  {
    key: 'status',
    title: '状态',
    width: 112,
    render: ({ status, linked_voucher_id: voucherId }) => (
      <>
        <Badge tone={STATUS_TONES[status]}>{statusLabels[status]}</Badge>
        {voucherId !== null && <p className="text-note text-muted">凭证 #{voucherId}</p>}
      </>
    ),
  },
  {
    key: 'number',
    title: '来源号码',
    width: 112,
    // The twenty digits of invoices differ at their end: they take both lines and are not cut off.
    render: ({ source_number: number }) =>
      number ? (
        <p className="line-clamp-2 break-all whitespace-normal">{number}</p>
      ) : (
        <span className="text-muted">待摘录</span>
      ),
    fullText: (row) => row.source_number ?? '',
  },
]

interface RecordListProps {
  /** Null until the records have been read. */
  records: ElectronicVoucherListRow[] | null
  selectedId: number | null
  disabled: boolean
  onSelect(record: ElectronicVoucherListRow): void
}

export function RecordList({ records, selectedId, disabled, onSelect }: RecordListProps) {
  const nameColumn: Column<ElectronicVoucherListRow> = {
    key: 'name',
    title: '原件',
    fullText: (row) => row.original_name,
    render: (row) => (
      <>
        {/* The arrow keys walk the list, so that one Tab leads from a record to its details. */}
        <button
          type="button"
          tabIndex={-1}
          disabled={disabled}
          onClick={(event) => {
            onSelect(row)
            event.currentTarget.closest('table')?.focus({ preventScroll: true })
          }}
          className="block max-w-full truncate text-accent outline-none enabled:cursor-pointer enabled:hover:underline"
        >
          {row.original_name}
        </button>
        <p className="text-note text-muted">#{row.id}</p>
      </>
    ),
  }
  return (
    <DataTable
      aria-label="电子凭证列表"
      columns={[nameColumn, ...STATE_COLUMNS]}
      rows={records ?? []}
      rowKey={(row) => row.id}
      rowHeight={48}
      pickedKey={selectedId}
      // Only its name selects a record anew: a stray click on its row must not discard what was typed.
      onPick={(row) => !disabled && row.id !== selectedId && onSelect(row)}
      loading={records === null}
      empty="暂无电子凭证"
    />
  )
}
