import { useLayoutEffect, useRef, useState } from 'react'
import { getAuxiliaryLabel } from '../../../shared/auxiliaryCategories.ts'
import type { AuxiliaryItemRow } from '../../../shared/contracts/requests/auxiliary.ts'
import { Button, type Column, DataTable } from '../../ui/index.ts'

export interface AuxiliaryTableProps {
  items: AuxiliaryItemRow[]
  isLoading: boolean
  onEdit: (item: AuxiliaryItemRow) => void
  onDelete: (item: AuxiliaryItemRow) => void
}

/** The items of a category. The arrow keys pick one, Enter edits it, and the Tab key leads to its buttons. */
export function AuxiliaryTable({ items, isLoading, onEdit, onDelete }: AuxiliaryTableProps) {
  const frame = useRef<HTMLDivElement>(null)
  const [pickedId, setPickedId] = useState<number | null>(null)
  const leaving = useRef<{ id: number; neighbourId: number | null } | null>(null)

  // A deleted row takes the focus along: it goes on in the table, at the row that has moved up.
  useLayoutEffect(() => {
    const left = leaving.current
    if (!left || items.some(({ id }) => id === left.id)) return
    leaving.current = null
    setPickedId(left.neighbourId)
    if (document.activeElement === document.body) frame.current?.querySelector('table')?.focus()
  }, [items])

  function remove(item: AuxiliaryItemRow) {
    const index = items.indexOf(item)
    const neighbour = items[index + 1] ?? items[index - 1]
    leaving.current = { id: item.id, neighbourId: neighbour?.id ?? null }
    onDelete(item)
  }

  const tabbableId = pickedId ?? items[0]?.id
  const columns: Column<AuxiliaryItemRow>[] = [
    ...TEXT_COLUMNS,
    {
      key: 'actions',
      title: '操作',
      width: 130,
      render: (item) => {
        const button = { className: 'h-6! px-2!', tabIndex: item.id === tabbableId ? 0 : -1 }
        return (
          <span className="-ml-2 flex items-center">
            <Button kind="quiet" {...button} onClick={() => onEdit(item)}>
              编辑
            </Button>
            <Button kind="quiet" {...button} onClick={() => remove(item)}>
              删除
            </Button>
          </span>
        )
      },
    },
  ]

  return (
    <div ref={frame} className="flex min-h-0 flex-1 flex-col">
      <DataTable
        aria-label="辅助账档案"
        columns={columns}
        rows={items}
        rowKey={({ id }) => id}
        pickedKey={pickedId}
        onPick={({ id }) => setPickedId(id)}
        onOpen={onEdit}
        loading={isLoading}
        empty="当前分类暂无辅助账档案"
      />
    </div>
  )
}

const TEXT_COLUMNS: Column<AuxiliaryItemRow>[] = [
  { key: 'code', title: '编码', width: 180, render: ({ code }) => code, fullText: ({ code }) => code },
  { key: 'name', title: '名称', render: ({ name }) => name, fullText: ({ name }) => name },
  { key: 'category', title: '分类', width: 120, render: ({ category }) => getAuxiliaryLabel(category) },
]
