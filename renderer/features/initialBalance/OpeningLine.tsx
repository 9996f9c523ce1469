/*
 * Draws one line of the opening grid: code, name and direction of a subject, then a field for each
 * side. Typed text goes straight up through onType, and the row that comes back supplies the
 * value. The markup is also read from outside: OpeningGrid finds a cell by data-index and the
 * field's name, and InitialBalance finds the first changed line by data-first-change.
 */
import { memo } from 'react'
import { readOpeningCents } from '../../../shared/money.ts'
import { CellField, classes } from '../../ui/index.ts'
import { GRID_COLUMNS } from './gridColumns.ts'
import type { AmountSide, OpeningRow } from './openingSheet.ts'

export interface OpeningLineProps {
  row: OpeningRow
  /**
   * The place among the filtered rows, not among all subjects, so a search can change it.
   */
  index: number
  /** Where the line stands in the grid, in pixels. */
  top: number
  /**
   * When false, the attribute has to be left out: React would write data-first-change="false", and
   * the selector, which asks only whether it is there, would match that line too.
   */
  isFirstChange: boolean
  isReadOnly: boolean
  /**
   * This and onEnter must stay the same functions between draws, or memo compares them as changed
   * and draws every line in sight again.
   */
  onType: (code: string, side: AmountSide, text: string) => void
  /** One of its cells has the focus. */
  onEnter: (code: string) => void
}

/**
 * The first word becomes the field's name and must be a key of the row. The order must match the
 * column heads, debit before credit.
 */
const SIDES = [
  ['debit', '借方金额'],
  ['credit', '贷方金额'],
] as const

/** One subject. It is drawn again only when something of its own has changed. */
export const OpeningLine = memo(function OpeningLine({
  row,
  index,
  top,
  isFirstChange,
  isReadOnly,
  onType,
  onEnter,
}: OpeningLineProps) {
  const { code, name, balanceDirection } = row
  return (
    <div
      data-index={index}
      data-first-change={isFirstChange || undefined}
      className={classes(
        GRID_COLUMNS,
        'absolute inset-x-0 h-8 items-center border-b border-line focus-within:bg-picked not-focus-within:hover:bg-hover',
      )}
      style={{ top }}
    >
      <span className="truncate px-2.5 text-muted" title={code}>
        {code}
      </span>
      <span className="truncate px-2.5" title={name}>
        {name}
      </span>
      <span className="px-2.5 text-muted">{balanceDirection === 1 ? '借方' : '贷方'}</span>
      {SIDES.map(([side, title]) => (
        <CellField
          key={side}
          name={side}
          aria-label={`${code} ${name} ${title}`}
          inputMode="decimal"
          placeholder="0.00"
          readOnly={isReadOnly}
          aria-invalid={readOpeningCents(row[side]) === null || undefined}
          value={row[side]}
          onChange={(event) => onType(code, side, event.target.value)}
          onFocus={() => onEnter(code)}
          className="border-l border-line text-right aria-invalid:text-bad aria-invalid:not-focus:bg-bad-weak"
        />
      ))}
    </div>
  )
})
