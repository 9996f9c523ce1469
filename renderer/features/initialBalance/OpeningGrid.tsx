import { observeElementRect, useVirtualizer } from '@tanstack/react-virtual'
import {
  type KeyboardEvent,
  type ReactNode,
  type Ref,
  useImperativeHandle,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import { flushSync } from 'react-dom'
import { readOpeningCents } from '../../../shared/money.ts'
import { BusyState, classes, EmptyState, listDrawn } from '../../ui/index.ts'
import { type AmountCell, type CellKey, findNextCell, getOwnSide } from './amountCells.ts'
import { GRID_COLUMNS } from './gridColumns.ts'
import { OpeningLine } from './OpeningLine.tsx'
import { type AmountSide, filterRows, findWantedRow, type OpeningRow } from './openingSheet.ts'

export interface OpeningGridHandle {
  /** Puts the cursor where the amount of a subject stands; without a code, that of the first one. */
  enter(code?: string): void
}

export interface OpeningGridProps {
  ref: Ref<OpeningGridHandle>
  rows: readonly OpeningRow[]
  keyword: string
  /** Stays drawn wherever the grid has been scrolled to, so that it can take the focus. */
  firstChange: OpeningRow | undefined
  isLoading: boolean
  isReadOnly: boolean
  onType: (code: string, side: AmountSide, text: string) => void
  /** Runs when Enter is pressed on the last line, or on the one whose code was searched for. */
  onEnd: () => void
  /** The line below the amounts, in the same columns. */
  totals: ReactNode
}

const LINE_HEIGHT = 32
const HEAD_HEIGHT = 32
const TOTALS_HEIGHT = 40

/** Every subject with two cells for its amount. Only the lines in sight are drawn. */
export function OpeningGrid({
  ref,
  rows: allRows,
  keyword,
  firstChange,
  isLoading,
  isReadOnly,
  onType,
  onEnd,
  totals,
}: OpeningGridProps) {
  const frame = useRef<HTMLDivElement>(null)
  const [currentCode, setCurrentCode] = useState<string | null>(null)
  const rows = useMemo(() => filterRows(allRows, keyword), [allRows, keyword])

  const findIndex = (wanted: string | null | undefined) => rows.findIndex(({ code }) => code === wanted)

  const virtualizer = useVirtualizer({
    count: rows.length,
    getScrollElement: () => frame.current,
    estimateSize: () => LINE_HEIGHT,
    overscan: 12,
    rangeExtractor: (range) => listDrawn(range, findIndex(currentCode), findIndex(firstChange?.code)),
    initialRect: { width: 0, height: window.innerHeight },
    observeElementRect: observeShownRect,
  })

  function moveOn(event: KeyboardEvent) {
    const field = event.target as HTMLInputElement
    const room = frame.current!.clientHeight - HEAD_HEIGHT - TOTALS_HEIGHT
    const page = Math.max(1, Math.floor(room / LINE_HEIGHT) - 1)
    const cell = readCell(field)
    const next = findNextCell(readCellKey(event, field), cell, rows, page)
    if (!next) return
    event.preventDefault()
    // Searched for by its whole code, a subject is the only one meant, whatever else the search has found. But a parent
    // that holds nothing of its own was searched for the sake of its sub-accounts.
    const wanted = keyword.trim()
    const isParent = rows[cell.index + 1]?.code.startsWith(wanted)
    const isOnlyOne = rows[cell.index]?.code === wanted && !(isParent && readOpeningCents(field.value) === 0n)
    if (next === 'end' || (isOnlyOne && event.key === 'Enter' && !event.shiftKey)) onEnd()
    else enterCell(next)
  }

  function enterCell({ index, side }: AmountCell) {
    const find = () =>
      frame.current?.querySelector<HTMLInputElement>(`[data-index="${index}"] [name="${side}"]`)
    // A line out of sight must stand before the next key arrives.
    if (!find()) flushSync(() => setCurrentCode(rows[index]?.code ?? null))
    const field = find()
    field?.select()
    field?.focus({ preventScroll: true })
    field?.scrollIntoView({ block: 'nearest' })
  }

  useImperativeHandle(ref, () => ({
    enter(code) {
      const index = code === undefined ? findWantedRow(rows, keyword) : findIndex(code)
      const row = rows[index]
      if (row) enterCell({ index, side: getOwnSide(row) })
    },
  }))

  // biome-ignore lint/correctness/useExhaustiveDependencies: what another search finds is read from its top
  useLayoutEffect(() => {
    frame.current!.scrollTop = 0
  }, [keyword])

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys come from the cells inside
    <div
      ref={frame}
      onKeyDown={moveOn}
      className="min-h-0 flex-1 scroll-pt-8 scroll-pb-10 steady-columns overflow-y-auto rounded-panel border border-edge"
    >
      <div className="flex min-h-full flex-col">
        <Head />
        <div className="relative shrink-0" style={{ height: virtualizer.getTotalSize() }}>
          {virtualizer.getVirtualItems().map(({ index, start }) => {
            const row = rows[index]
            return (
              row && (
                <OpeningLine
                  key={row.code}
                  row={row}
                  index={index}
                  top={start}
                  isFirstChange={row === firstChange}
                  isReadOnly={isReadOnly}
                  onType={onType}
                  onEnter={setCurrentCode}
                />
              )
            )
          })}
        </div>
        {rows.length === 0 &&
          (isLoading ? (
            <BusyState className="flex-1" />
          ) : (
            <EmptyState className="flex-1">未找到匹配科目</EmptyState>
          ))}
        <div className="sticky bottom-0 z-10 mt-auto shrink-0">{totals}</div>
      </div>
    </div>
  )
}

/** A hidden page keeps its lines, and the cursor its cell, until it comes back. */
const observeShownRect: typeof observeElementRect = (virtualizer, tell) =>
  observeElementRect(virtualizer, (rect) => rect.height > 0 && tell(rect))

function Head() {
  return (
    <div
      className={classes(
        GRID_COLUMNS,
        'sticky top-0 z-10 h-8 shrink-0 items-center border-b border-edge bg-ground font-semibold text-muted *:px-2.5',
      )}
    >
      <span>科目编码</span>
      <span>科目名称</span>
      <span>方向</span>
      <span className="text-right">借方金额</span>
      <span className="text-right">贷方金额</span>
    </div>
  )
}

function readCell(field: HTMLInputElement): AmountCell {
  const line = field.closest<HTMLElement>('[data-index]')!
  return { index: Number(line.dataset.index), side: field.name as AmountSide }
}

function readCellKey(
  event: KeyboardEvent,
  { selectionStart, selectionEnd, value }: HTMLInputElement,
): CellKey {
  const isWhole = selectionStart === 0 && selectionEnd === value.length
  return {
    key: event.key,
    shiftKey: event.shiftKey,
    isCommand: event.ctrlKey || event.altKey || event.metaKey,
    isAtStart: isWhole || selectionEnd === 0,
    isAtEnd: isWhole || selectionStart === value.length,
  }
}
