/*
 * Draws a year's months or a month's days as a grid of buttons, to choose from by mouse or keys.
 * Both panels keep a cursor in their own state and derive the page from it, so a cursor that
 * crosses an edge turns the page. The shared grid turns keys and page buttons into cursor moves;
 * when the cursor has changed, an effect places the focus and tells the caller where keys have
 * led.
 */
import { ChevronLeft, ChevronRight } from 'lucide-react'
import { type KeyboardEvent, useEffect, useRef, useState } from 'react'
import { toPeriod } from '../../../shared/periods.ts'
import { Button, IconButton } from '../Button.tsx'
import { classes } from '../classes.ts'
import { addDays, addMonths, formatMonth, localDate, monthWeeks } from './calendarText.ts'

export interface CalendarPanelProps {
  /** The chosen month ("2026-03") or date ("2026-03-18"), or the empty text. */
  value: string
  /** The first and the last that can be chosen. */
  min?: string
  max?: string
  /**
   * Gets only values within the bounds: a cell checks before it calls, and the button for today or
   * this month is disabled outside them.
   */
  onChoose: (value: string) => void
  /** Hears to which value keys have led: the empty text where it can't be chosen, null after the mouse. */
  onPoint: (value: string | null) => void
}

/** Twelve months of a year to choose from. */
export function MonthPanel({ value, min, max, onChoose, onPoint }: CalendarPanelProps) {
  const thisMonth = localDate().slice(0, 7)
  // `value` is read only when the panel mounts. A later change of it moves the mark, but not the
  // page.
  const [cursor, setCursor] = useState(value || thisMonth)
  const year = cursor.slice(0, 4)
  const months = Array.from({ length: 12 }, (_, index) => toPeriod(Number(year), index + 1))
  return (
    <Calendar
      title={`${year}年`}
      unit="年"
      cells={months.map((month) => ({ value: month, text: `${Number(month.slice(5))}月`, isOutside: false }))}
      columns={3}
      cursor={cursor}
      chosen={value}
      min={min}
      max={max}
      now={{ value: thisMonth, text: '本月' }}
      moveCursor={(steps) => setCursor(addMonths(cursor, steps))}
      turnPage={(pages) => setCursor(addMonths(cursor, pages * 12))}
      onChoose={onChoose}
      onPoint={onPoint}
    />
  )
}

/** The days of a month to choose from. */
export function DatePanel({ value, min, max, onChoose, onPoint }: CalendarPanelProps) {
  const today = localDate()
  const [cursor, setCursor] = useState(value || today)
  const month = cursor.slice(0, 7)
  // Whole weeks, so days of the neighbouring months can appear, too. A step right from 2026-03-31
  // makes the cursor 2026-04-01; `month` becomes 2026-04 and the page follows.
  const days = monthWeeks(month).flat()
  return (
    <Calendar
      title={formatMonth(month)}
      unit="月"
      headings={['一', '二', '三', '四', '五', '六', '日']}
      cells={days.map((day) => ({
        value: day,
        text: String(Number(day.slice(8))),
        isOutside: !day.startsWith(month),
      }))}
      columns={7}
      cursor={cursor}
      chosen={value}
      min={min}
      max={max}
      now={{ value: today, text: '今天' }}
      moveCursor={(steps) => setCursor(addDays(cursor, steps))}
      turnPage={(pages) => setCursor(addMonths(cursor, pages))}
      onChoose={onChoose}
      onPoint={onPoint}
    />
  )
}

interface CalendarProps {
  title: string
  /** What one page shows: a year, or a month. */
  unit: string
  headings?: string[]
  cells: { value: string; text: string; isOutside: boolean }[]
  columns: 3 | 7
  cursor: string
  chosen: string
  min?: string
  max?: string
  now: { value: string; text: string }
  moveCursor: (steps: number) => void
  turnPage: (pages: number) => void
  onChoose: (value: string) => void
  onPoint: (value: string | null) => void
}

function Calendar(props: CalendarProps) {
  const { title, unit, headings, cells, columns, cursor, chosen, now, moveCursor, turnPage, onChoose } = props
  const grid = useRef<HTMLDivElement>(null)
  // Set before the cursor moves, and read by the effect after the render. It is undefined until
  // the first move, so opening focuses the cursor's cell but reports null.
  const movedBy = useRef<'keys' | 'buttons'>(undefined)
  // Compares as text, which works since year, month and day have fixed widths. Both bounds are
  // included. Without `min` the empty text lies below everything; without `max`, 2026-03-18 passes
  // because "2" sorts before "9".
  const isOffered = (value: string) => value >= (props.min ?? '') && value <= (props.max ?? '9999')

  // biome-ignore lint/correctness/useExhaustiveDependencies: the focus follows the cursor
  useEffect(() => {
    // After a page button the focus stays on that button, so it can be pressed again.
    if (movedBy.current !== 'buttons') grid.current?.querySelector<HTMLElement>('[tabindex="0"]')?.focus()
    // With `max` 2026-03-20, keys that lead to 2026-03-21 report the empty text.
    props.onPoint(movedBy.current === 'keys' ? (isOffered(cursor) ? cursor : '') : null)
  }, [cursor])

  function press(event: KeyboardEvent) {
    const moves: Record<string, () => void> = {
      ArrowLeft: () => moveCursor(-1),
      ArrowRight: () => moveCursor(1),
      // A row is as many steps as there are columns: seven days, or three months, so 2026-02 leads
      // up to 2025-11.
      ArrowUp: () => moveCursor(-columns),
      ArrowDown: () => moveCursor(columns),
      PageUp: () => turnPage(-1),
      PageDown: () => turnPage(1),
    }
    const move = moves[event.key]
    if (!move) return
    event.preventDefault()
    movedBy.current = 'keys'
    move()
  }

  function turnByPointer(pages: number) {
    movedBy.current = 'buttons'
    turnPage(pages)
  }

  // Cells out of range have `aria-disabled` rather than `disabled`: a disabled button can't take
  // the focus, and the cursor must be able to cross them. So the click has to check the range
  // itself.
  return (
    <div className="p-2">
      <div className="mb-2 flex items-center justify-between">
        <IconButton repeats icon={ChevronLeft} label={`上一${unit}`} onClick={() => turnByPointer(-1)} />
        <span className="font-semibold" aria-live="polite">
          {title}
        </span>
        <IconButton repeats icon={ChevronRight} label={`下一${unit}`} onClick={() => turnByPointer(1)} />
      </div>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the keys of its buttons */}
      <div
        ref={grid}
        onKeyDown={press}
        className={classes('grid gap-1', columns === 7 ? 'grid-cols-7' : 'grid-cols-3')}
      >
        {headings?.map((heading) => (
          <span key={heading} className="py-1 text-center text-note text-muted">
            {heading}
          </span>
        ))}
        {cells.map(({ value, text, isOutside }) => (
          <button
            key={value}
            type="button"
            tabIndex={value === cursor ? 0 : -1}
            aria-label={value}
            aria-pressed={value === chosen}
            aria-disabled={!isOffered(value)}
            onClick={() => isOffered(value) && onChoose(value)}
            className={classes(
              'h-8 rounded-control border text-center focus-ring',
              columns === 7 ? 'w-8' : 'w-[76px]',
              value === now.value ? 'border-accent' : 'border-transparent',
              value === chosen ? 'bg-accent text-sheet' : 'not-aria-disabled:hover:bg-picked',
              value !== chosen && (isOutside || !isOffered(value)) && 'text-faint',
            )}
          >
            {text}
          </button>
        ))}
      </div>
      <Button
        kind="quiet"
        className="mt-2 w-full"
        disabled={!isOffered(now.value)}
        onClick={() => onChoose(now.value)}
      >
        {now.text}
      </Button>
    </div>
  )
}
