/*
 * Draws a table of which only the rows in and near sight are in the document; a spacer row above
 * and one below stand in for the others. The caller owns the rows and the pick: mouse, keys and
 * context menu work out which row is meant and report it through `onPick` or `onOpen`, and the
 * highlight moves once a new `pickedKey` comes back. The focus stays on the table itself, which
 * names the picked row by its id.
 */
import { useVirtualizer } from '@tanstack/react-virtual'
import { type KeyboardEvent, type MouseEvent, type ReactNode, useEffect, useId, useRef } from 'react'
import { classes } from '../classes.ts'
import { ContextMenuArea, type MenuItem } from '../Menu.tsx'
import { BusyState, EmptyState } from '../page/states.tsx'
import { useLate } from '../useLate.ts'
import { Amount } from './Amount.tsx'
import { COMPACT_CLASSES, type ColumnWidth, fitColumns, useRoom } from './columnFit.ts'
import {
  ALIGN_CLASSES,
  type Align,
  CELL_CLASSES,
  HEAD_CELL_CLASSES,
  type RowTone,
  rowClasses,
  TABLE_CLASSES,
  TABLE_FRAME_CLASSES,
} from './Table.tsx'

export interface Column<RowData> {
  key: string
  title: ReactNode
  width?: ColumnWidth
  align?: Align
  render: (row: RowData, index: number) => ReactNode
  /** The whole text, shown as a tooltip, where a cell may be too narrow for it. */
  fullText?: (row: RowData) => string
}

export interface DataTableProps<RowData, Key extends string | number> {
  'aria-label': string
  columns: readonly Column<RowData>[]
  rows: readonly RowData[]
  /**
   * Must be unique: it is the React key and part of the row's id. It is compared with `===`, so a
   * picked '1' does not find a row with the key 1.
   */
  rowKey: (row: RowData) => Key
  rowTone?: (row: RowData) => RowTone
  /** The picked row. With `onPick` the table takes the focus, and the arrow keys move the pick. */
  pickedKey?: Key | null
  onPick?: (row: RowData) => void
  /** A row that is brought into sight, once, as soon as it is there. */
  shownKey?: Key
  /** A double click or Enter on a row. */
  onOpen?: (row: RowData) => void
  /** The menu of a right click; the row is picked first. */
  rowMenu?: (row: RowData) => readonly MenuItem[]
  loading?: boolean
  /** What would fill the table. */
  empty?: ReactNode
  /**
   * In pixels. Rows are not measured, so this one height places them all, and a cell that needs
   * more would put the scroll positions out.
   */
  rowHeight?: number
  /** For tables of plain text: drawn in smaller type where the columns would not fit otherwise. */
  shrinks?: boolean
  className?: string
}

/**
 * Counts in the scroll padding, the page step and the height of the empty place, so it has to
 * agree with the header as drawn.
 */
const HEAD_HEIGHT = 32

/** A column of amounts in cents. */
export function amountColumn<RowData>(
  key: string,
  title: string,
  cents: (row: RowData) => number,
  { width = 130, grouped = true }: { width?: number; grouped?: boolean } = {},
): Column<RowData> {
  return {
    key,
    title,
    width,
    align: 'right',
    render: (row) => <Amount cents={cents(row)} grouped={grouped} />,
  }
}

/** A table that draws only the rows in sight, so that two hundred thousand scroll like twenty. */
export function DataTable<RowData, Key extends string | number>({
  'aria-label': label,
  columns,
  rows,
  rowKey,
  rowTone,
  pickedKey = null,
  onPick,
  shownKey,
  onOpen,
  rowMenu,
  loading = false,
  empty,
  rowHeight = 32,
  shrinks = false,
  className,
}: DataTableProps<RowData, Key>) {
  const frame = useRef<HTMLDivElement>(null)
  const id = useId()
  // Only old rows that stay during a reload are dimmed; an empty table shows its busy state
  // instead.
  const dimmed = useLate(loading && rows.length > 0)
  // The virtualizer counts from the first row and knows nothing of the header above it. With rows
  // of 32 it takes row 9 to end at 320, while it ends at 352 in the frame; the padding at the end
  // makes up for that.
  const virtualizer = useVirtualizer({
    count: rows.length,
    getScrollElement: () => frame.current,
    estimateSize: () => rowHeight,
    overscan: 12,
    scrollPaddingEnd: HEAD_HEIGHT,
  })
  const visible = virtualizer.getVirtualItems()
  // Heights of the two spacers. With 10 000 rows of 32 and rows 100 to 129 drawn, 3200 goes before
  // and 320 000 - 4160 = 315 840 after, so the scrollbar fits the whole list.
  const before = visible[0]?.start ?? 0
  const after = virtualizer.getTotalSize() - (visible.at(-1)?.end ?? 0)
  const canPick = Boolean(onPick)
  const { widths, minWidth, isCompact } = fitColumns(
    columns.map(({ width }) => width),
    useRoom(frame, shrinks),
  )

  const lastShownKey = useRef<Key>(undefined)
  // Runs after every render, since the row may arrive later than its key. The key is noted only
  // when its row is found; from then on new rows or another order don't scroll the user back.
  useEffect(() => {
    if (shownKey === undefined || shownKey === lastShownKey.current) return
    const index = rows.findIndex((row) => rowKey(row) === shownKey)
    if (index < 0) return
    lastShownKey.current = shownKey
    virtualizer.scrollToIndex(index)
  })

  // Finds the row around whatever was hit inside a cell. Header and spacers have no `data-index`
  // and give undefined. The index counts in `rows`, not among the drawn ones.
  function rowAt(target: EventTarget | null): RowData | undefined {
    const index = (target as Element | null)?.closest<HTMLElement>('tr[data-index]')?.dataset.index
    return index === undefined ? undefined : rows[Number(index)]
  }

  function move(event: KeyboardEvent) {
    // Keys pressed in a field or button inside a cell bubble up to here and belong to that
    // control.
    if (event.target !== event.currentTarget) return
    // -1 when nothing is picked or the picked row is no longer in `rows`; `picked` is undefined
    // then.
    const pickedIndex = rows.findIndex((row) => rowKey(row) === pickedKey)
    const picked = rows[pickedIndex]
    if (event.key === 'Enter' && picked && onOpen) {
      event.preventDefault()
      onOpen(picked)
      return
    }
    // One row less than fits, so that a row of the last view stays in sight: a frame of 352 holds
    // 10 rows of 32 and moves by 9. A very low frame still moves by 1.
    const page = Math.max(1, Math.floor(((frame.current?.clientHeight ?? 0) - HEAD_HEIGHT) / rowHeight) - 1)
    const target = nextIndex(event.key, { index: pickedIndex, count: rows.length, page })
    const row = target === undefined ? undefined : rows[target]
    // Other keys keep what the browser does with them.
    if (target === undefined || !row) return
    event.preventDefault()
    onPick?.(row)
    // The target may not be drawn yet, so the virtualizer has to scroll by index.
    virtualizer.scrollToIndex(target)
  }

  /** The empty space below the rows belongs to the table too. */
  function pressFrame(event: MouseEvent) {
    const table = frame.current?.querySelector('table')
    if (table?.contains(event.target as Node) || isControl(event.target)) return
    // Otherwise the browser would move the focus away from the table after this handler.
    event.preventDefault()
    table?.focus({ preventScroll: true })
  }

  function press(event: MouseEvent) {
    if (isControl(event.target)) return
    const row = rowAt(event.target)
    if (row) onPick?.(row)
  }

  /** The second press of a double click would mark the word below it; to copy a text one draws over it. */
  function pressTable(event: MouseEvent) {
    // The first press has a detail of 1 and is left alone, so drawing over a text still marks it.
    const isRow = (onPick || onOpen) && rowAt(event.target) && !isControl(event.target)
    if (isRow && event.detail > 1) event.preventDefault()
  }

  const table = (
    <>
      {/* biome-ignore lint/a11y/useAriaPropsSupportedByRole: with a pick it is a grid */}
      <table
        aria-label={label}
        aria-rowcount={rows.length + 1}
        aria-busy={loading || undefined}
        role={canPick ? 'grid' : undefined}
        tabIndex={canPick ? 0 : undefined}
        aria-activedescendant={pickedKey === null ? undefined : `${id}-${pickedKey}`}
        onKeyDown={canPick ? move : undefined}
        onMouseDown={pressTable}
        onClick={canPick ? press : undefined}
        onDoubleClick={(event) => {
          const row = rowAt(event.target)
          if (row && !isControl(event.target)) onOpen?.(row)
        }}
        className={classes(
          TABLE_CLASSES,
          'table-fixed',
          isCompact && COMPACT_CLASSES,
          dimmed && 'opacity-60',
        )}
        style={{ minWidth }}
      >
        <colgroup>
          {columns.map((column, index) => (
            <col key={column.key} style={{ width: widths[index] }} />
          ))}
        </colgroup>
        <thead>
          <tr aria-rowindex={1}>
            {columns.map((column) => (
              <th
                key={column.key}
                scope="col"
                className={classes(HEAD_CELL_CLASSES, ALIGN_CLASSES[column.align ?? 'left'])}
              >
                {column.title}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {before > 0 && <tr aria-hidden style={{ height: before }} />}
          {visible.map(({ index }) => {
            const row = rows[index]
            if (!row) return null
            const key = rowKey(row)
            const picked = key === pickedKey
            // Called for each drawn row at every render, so `rowMenu` should be quick and change
            // nothing.
            const hasMenu = rowMenu?.(row).some(({ disabled }) => !disabled)
            // The header is row 1 for a screen reader, so index 0 is row 2, whichever rows are
            // drawn.
            return (
              <tr
                key={key}
                id={`${id}-${key}`}
                data-index={index}
                aria-rowindex={index + 2}
                aria-selected={canPick ? picked : undefined}
                className={classes(
                  rowClasses(rowTone?.(row) ?? 'plain', picked),
                  hasMenu && 'cursor-context-menu',
                )}
                style={{ height: rowHeight }}
              >
                {columns.map((column) => (
                  <td
                    key={column.key}
                    title={column.fullText?.(row)}
                    className={classes(CELL_CLASSES, 'truncate', ALIGN_CLASSES[column.align ?? 'left'])}
                  >
                    {column.render(row, index)}
                  </td>
                ))}
              </tr>
            )
          })}
          {after > 0 && <tr aria-hidden style={{ height: after }} />}
        </tbody>
      </table>
      {rows.length === 0 && (
        <div
          className="sticky left-0 flex min-h-40 items-center justify-center"
          style={{ height: `calc(100% - ${HEAD_HEIGHT}px)` }}
        >
          {loading ? <BusyState /> : <EmptyState>{empty}</EmptyState>}
        </div>
      )}
    </>
  )
  const frameProps = {
    ref: frame,
    onMouseDown: canPick ? pressFrame : undefined,
    className: classes(
      TABLE_FRAME_CLASSES,
      'flex-1 has-[table:focus-visible]:border-accent has-[table:focus-visible]:shadow-[0_0_0_3px_var(--color-ring)]',
      className,
    ),
  }
  if (!rowMenu) return <div {...frameProps}>{table}</div>
  return (
    <ContextMenuArea
      render={<div {...frameProps} />}
      itemsAt={(target) => {
        // Off the rows, the menu is that of the picked row, if there is one.
        const row = rowAt(target) ?? rows.find((other) => rowKey(other) === pickedKey)
        if (!row) return []
        const items = rowMenu(row)
        // A row without a menu leaves the pick where it is.
        if (items.length > 0) onPick?.(row)
        return items
      }}
    >
      {table}
    </ContextMenuArea>
  )
}

/** Where a key moves the pick; nothing for a key that does not move it. */
export function nextIndex(
  key: string,
  { index, count, page }: { index: number; count: number; page: number },
): number | undefined {
  // Without a pick the index is -1: ArrowDown and ArrowUp both lead to row 0, and PageDown counts
  // from row 0. Targets may lie outside the table here; they are clamped below, so ArrowDown on
  // the last of 5 rows gives 5 and then 4.
  const steps: Record<string, number> = {
    ArrowDown: index + 1,
    ArrowUp: index < 0 ? 0 : index - 1,
    PageDown: Math.max(0, index) + page,
    PageUp: index - page,
    Home: 0,
    End: count - 1,
  }
  const target = steps[key]
  // With no rows the clamp would give -1.
  if (target === undefined || count === 0) return undefined
  return Math.min(count - 1, Math.max(0, target))
}

/**
 * A click on a control inside a cell is for that control alone: it neither picks nor opens the
 * row.
 */
function isControl(target: EventTarget): boolean {
  return (target as Element).closest('button, input, select, textarea, a, label') !== null
}
