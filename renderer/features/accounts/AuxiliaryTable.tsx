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
  const lastItems = useRef(items)

  // A deleted item takes the focus along: it goes on in the table, at the item that has moved up.
  useLayoutEffect(() => {
    const index = lastItems.current.findIndex(({ id }) => id === pickedId)
    lastItems.current = items
    if (index < 0 || items.some(({ id }) => id === pickedId)) return
    setPickedId((items[index] ?? items.at(-1))?.id ?? null)
    if (document.activeElement === document.body) frame.current?.querySelector('table')?.focus()
  }, [items, pickedId])

  function pickFor(action: (item: AuxiliaryItemRow) => void, item: AuxiliaryItemRow) {
    setPickedId(item.id)
    action(item)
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
            <Button kind="quiet" {...button} onClick={() => pickFor(onEdit, item)}>
              编辑
            </Button>
            <Button kind="quiet" {...button} onClick={() => pickFor(onDelete, item)}>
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
  {
    key: 'code',
    title: '编码',
    width: 160,
    render: ({ code }) => <span className="text-muted">{code}</span>,
    fullText: ({ code }) => code,
  },
  { key: 'name', title: '名称', render: ({ name }) => name, fullText: ({ name }) => name },
  { key: 'category', title: '分类', width: 120, render: ({ category }) => getAuxiliaryLabel(category) },
]
