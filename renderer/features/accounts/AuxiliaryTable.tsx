/*
 * Lays out the items it is given as a table of code, name and category, and hands edit and delete
 * requests straight to the caller. It holds no state and does no filtering, so choosing rows that
 * fit the current category is the caller's job.
 */
import type { AuxiliaryItemRow } from '../../../shared/contracts/requests/auxiliary.ts'
import { getAuxiliaryLabel } from '../../../shared/subjects/auxiliaryCategories.ts'
import { type Column, RecordTable } from '../../ui/index.ts'

export interface AuxiliaryTableProps {
  items: AuxiliaryItemRow[]
  isLoading: boolean
  onEdit: (item: AuxiliaryItemRow) => void
  onDelete: (item: AuxiliaryItemRow) => void
}

/** The items of a category. */
export function AuxiliaryTable({ items, isLoading, onEdit, onDelete }: AuxiliaryTableProps) {
  return (
    <RecordTable
      aria-label="辅助账档案"
      columns={COLUMNS}
      rows={items}
      loading={isLoading}
      empty="当前分类暂无辅助账档案"
      onEdit={onEdit}
      onDelete={onDelete}
    />
  )
}

/**
 * Read when the component renders, after the module has run to its end, so it may stand below its
 * use. The array stays the same object from render to render.
 */
const COLUMNS: Column<AuxiliaryItemRow>[] = [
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
