/*
 * Draws the visible part of the subject tree, in which categories and subjects are both rows. The
 * caller holds the selected subject and the expanded codes; the cursor on a category is kept here.
 * Picking a row moves one or the other, and toggling a branch goes up to the caller, whose new set
 * then changes the rows and the arrows.
 */
import { ChevronDown, ChevronRight } from 'lucide-react'
import { type KeyboardEvent, type MouseEvent, useMemo, useState } from 'react'
import { getSubjectCategoryLabel } from '../../../shared/accountingStandards.ts'
import type { SubjectTreeRow } from '../../state/subjects/subjectTreeRows.ts'
import { type Column, DataTable } from '../../ui/index.ts'
import { getBalanceDirectionLabel } from './subjectTexts.ts'
import { listVisibleRows } from './subjectTree.ts'
import type { SubjectChart } from './useSubjectChart.ts'

export interface SubjectTableProps {
  chart: SubjectChart
  isLoading: boolean
  expandedCodes: ReadonlySet<string>
  onToggle: (code: string) => void
  selectedSubjectId: number | null
  onSelect: (subjectId: number) => void
  /** Enter or a double click on the selected subject. */
  onOpen: () => void
  /** The subject made last, which is brought into sight. */
  latestCode: string
}

/**
 * Pixels for each level of the tree: a row at level 2 is moved in by 28.
 */
const INDENT = 14

/** The chart of subjects as a tree. The arrow keys walk through it, open and close its branches. */
export function SubjectTable({
  chart,
  isLoading,
  expandedCodes,
  onToggle,
  selectedSubjectId,
  onSelect,
  onOpen,
  latestCode,
}: SubjectTableProps) {
  // The arrow keys also reach the categories. Meanwhile the selected subject stays the one that buttons work on.
  const [categoryAtCursor, setCategoryAtCursor] = useState<string | null>(null)
  // Rows under a collapsed branch are left out of the list altogether, so the cursor can point at
  // a row that isn't there.
  const rows = useMemo(() => listVisibleRows(chart.tree, expandedCodes), [chart, expandedCodes])
  const columns = useMemo(
    () => buildColumns(chart, expandedCodes, onToggle),
    [chart, expandedCodes, onToggle],
  )
  // A category at the cursor goes before the selected subject. It is held by its code but compared
  // with row ids, so a category row must have its code as its id.
  const cursor = categoryAtCursor ?? selectedSubjectId

  // A row without a subject is a category: it takes the cursor and leaves the selection alone. A
  // subject clears the category first, or the cursor would stay there.
  function moveTo({ row, code }: SubjectTreeRow) {
    setCategoryAtCursor(row ? null : code)
    if (row) onSelect(row.id)
  }

  function openOrCloseBranch(event: KeyboardEvent) {
    const code = rows.find(({ id }) => id === cursor)?.code
    // Stops when no visible row is at the cursor, or when the row has nothing below it.
    if (code === undefined || !chart.tree.childrenByCode.has(code)) return
    // An open branch answers to the left arrow and a closed one to the right. Other keys return
    // before `preventDefault`, so they keep their usual effect.
    if (event.key !== (expandedCodes.has(code) ? 'ArrowLeft' : 'ArrowRight')) return
    event.preventDefault()
    onToggle(code)
  }

  // Key presses bubble up to this wrapper from the table. While the cursor is on a category, the
  // selected subject gets the tone 'total', so it can still be told which one the buttons work on.
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys come from the table inside
    <div className="flex min-h-0 flex-1 flex-col" onKeyDown={openOrCloseBranch}>
      <DataTable
        aria-label="会计科目"
        columns={columns}
        rows={rows}
        rowKey={({ id }) => id}
        rowTone={({ id }) => (id === selectedSubjectId && id !== cursor ? 'total' : 'plain')}
        pickedKey={cursor}
        shownKey={chart.subjectByCode.get(latestCode)?.id}
        onPick={moveTo}
        onOpen={({ row, code }) => (row ? onOpen() : onToggle(code))}
        loading={isLoading}
        className="steady-columns"
        empty="当前账套暂无科目"
      />
    </div>
  )
}

/**
 * Has to run again when the expanded codes change, because the name column draws each arrow from
 * them.
 */
function buildColumns(
  { tree, standard }: SubjectChart,
  expandedCodes: ReadonlySet<string>,
  onToggle: (code: string) => void,
): Column<SubjectTreeRow>[] {
  return [
    {
      key: 'code',
      title: '科目编码',
      width: 150,
      // A category has no subject in `row`, so this cell and those to the right of the name stay
      // empty for it.
      render: ({ row }) => <span className="text-muted">{row?.code}</span>,
    },
    {
      key: 'name',
      title: '科目名称',
      fullText: ({ name }) => name,
      render: ({ code, name, logicalLevel, kind }) => (
        <span className="flex items-center gap-1" style={{ paddingLeft: logicalLevel * INDENT }}>
          <span className="size-6 shrink-0">
            {tree.childrenByCode.has(code) && (
              <BranchToggle isExpanded={expandedCodes.has(code)} onToggle={() => onToggle(code)} />
            )}
          </span>
          {kind === 'category' ? (
            <button
              type="button"
              tabIndex={-1}
              // A double click opens it as well.
              onClick={(event) => event.detail < 2 && toggleBranch(event, () => onToggle(code))}
              className="font-semibold"
            >
              {name}
            </button>
          ) : (
            <span className="truncate">{name}</span>
          )}
        </span>
      ),
    },
    {
      key: 'category',
      title: '类别',
      width: 120,
      render: ({ row }) => row && getSubjectCategoryLabel(standard ?? '', row.category),
    },
    {
      key: 'direction',
      title: '方向',
      width: 80,
      render: ({ row }) => row && getBalanceDirectionLabel(row.balance_direction),
    },
    { key: 'cash', title: '现金流量', width: 100, render: ({ row }) => row?.is_cash_flow === 1 && '是' },
    {
      key: 'origin',
      title: '属性',
      width: 90,
      render: ({ row }) => row && (row.is_system === 1 ? '系统' : '自定义'),
    },
  ]
}

/**
 * Kept out of the Tab order, since the arrow keys on the table do the same work.
 */
function BranchToggle({ isExpanded, onToggle }: { isExpanded: boolean; onToggle: () => void }) {
  const Icon = isExpanded ? ChevronDown : ChevronRight
  return (
    <button
      type="button"
      tabIndex={-1}
      aria-label={isExpanded ? '折叠' : '展开'}
      onClick={(event) => toggleBranch(event, onToggle)}
      className="flex size-6 items-center justify-center rounded-control text-muted hover:bg-picked hover:text-ink"
    >
      <Icon size={16} aria-hidden />
    </button>
  )
}

/**
 * A click moves the focus to the button, where the table would miss the keys, so it is handed
 * back. `preventScroll` keeps the view where it was.
 */
function toggleBranch({ currentTarget }: MouseEvent, onToggle: () => void) {
  onToggle()
  // The arrow keys still belong to the table.
  currentTarget.closest('table')?.focus({ preventScroll: true })
}
