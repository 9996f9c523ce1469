import { useLayoutEffect, useRef, useState } from 'react'
import { Button } from '../Button.tsx'
import { rescueFocus } from '../page/useFocusReturn.ts'
import { type Column, DataTable } from './DataTable.tsx'

export interface RecordTableProps<RowData extends { id: number }> {
  'aria-label': string
  /** All but the last one, which holds the buttons. */
  columns: readonly Column<RowData>[]
  rows: readonly RowData[]
  loading: boolean
  empty: string
  onEdit: (row: RowData) => void
  onDelete: (row: RowData) => void
}

/** Records to change and delete. The arrow keys pick one, Enter edits it, and the Tab key leads to its buttons. */
export function RecordTable<RowData extends { id: number }>({
  columns,
  rows,
  onEdit,
  onDelete,
  ...rest
}: RecordTableProps<RowData>) {
  const frame = useRef<HTMLDivElement>(null)
  const [pickedId, setPickedId] = useState<number | null>(null)
  const lastRows = useRef(rows)

  // A deleted row takes the focus along: it goes on in the table, at the row that has moved up.
  useLayoutEffect(() => {
    const index = lastRows.current.findIndex(({ id }) => id === pickedId)
    lastRows.current = rows
    if (index < 0 || rows.some(({ id }) => id === pickedId)) return
    setPickedId((rows[index] ?? rows.at(-1))?.id ?? null)
    rescueFocus(frame.current?.querySelector('table'))
  }, [rows, pickedId])

  function pickFor(action: (row: RowData) => void, row: RowData) {
    setPickedId(row.id)
    action(row)
  }

  const tabbableId = pickedId ?? rows[0]?.id
  const actions: Column<RowData> = {
    key: 'actions',
    title: '操作',
    width: 110,
    render: (row) => {
      const button = { className: 'h-6! px-2!', tabIndex: row.id === tabbableId ? 0 : -1 }
      return (
        <span className="-ml-2 flex items-center">
          <Button kind="quiet" {...button} onClick={() => pickFor(onEdit, row)}>
            编辑
          </Button>
          <Button kind="quiet" {...button} onClick={() => pickFor(onDelete, row)}>
            删除
          </Button>
        </span>
      )
    },
  }

  return (
    <div ref={frame} className="flex min-h-0 flex-1 flex-col">
      <DataTable
        {...rest}
        columns={[...columns, actions]}
        rows={rows}
        rowKey={({ id }) => id}
        pickedKey={pickedId}
        onPick={({ id }) => setPickedId(id)}
        onOpen={onEdit}
      />
    </div>
  )
}
