/*
 * Draws a scrolling grid of ledger checkboxes in which the virtualizer counts lines, not ledgers.
 * Each visible line cuts its own slice out of `ledgers`, and ticks go straight to `onToggle`, as
 * the state belongs to the caller.
 */
import { useVirtualizer } from '@tanstack/react-virtual'
import { useRef } from 'react'
import type { LedgerRow } from '../../state/ledgers/ledgerStore.ts'
import { Checkbox } from '../../ui/index.ts'
import { type Grants, hasRight, type Right } from './grants.ts'

interface LedgerChoiceProps {
  ledgers: LedgerRow[]
  grants: Grants
  onToggle: (right: Right, isGranted: boolean) => void
  columns?: number
  /** With a half line at the end one sees that there are more. */
  linesInSight?: number
}

const LINE_HEIGHT = 26

/** One box a ledger. An agency keeps the books of hundreds of units, so only those in sight are drawn. */
export function LedgerChoice({
  ledgers,
  grants,
  onToggle,
  columns = 1,
  linesInSight = 4.5,
}: LedgerChoiceProps) {
  const frame = useRef<HTMLDivElement>(null)
  // Rounded up so that a last, partly filled line counts: 100 ledgers in 3 columns make 34 lines,
  // the last with one box.
  const virtualizer = useVirtualizer({
    count: Math.ceil(ledgers.length / columns),
    getScrollElement: () => frame.current,
    // Lines are never measured, so this must equal the height they are drawn with. That is why
    // long names are cut off instead of wrapped.
    estimateSize: () => LINE_HEIGHT,
    overscan: 2,
  })
  // The outer box scrolls and shows at most 4.5 × 26 = 117 pixels by default; the inner one has
  // the height of all lines together.
  return (
    <div ref={frame} className="w-full overflow-y-auto" style={{ maxHeight: linesInSight * LINE_HEIGHT }}>
      <div className="relative" style={{ height: virtualizer.getTotalSize() }}>
        {virtualizer.getVirtualItems().map(({ index, start }) => (
          <div
            key={index}
            className="absolute inset-x-0 grid items-start gap-x-4"
            style={{ top: start, height: LINE_HEIGHT, gridTemplateColumns: `repeat(${columns}, 1fr)` }}
          >
            {ledgers.slice(index * columns, (index + 1) * columns).map(({ id, name }) => (
              <Checkbox
                key={id}
                className="min-w-0 *:min-w-0"
                checked={hasRight(grants, id)}
                onCheckedChange={(isGranted) => onToggle(id, isGranted)}
              >
                <span className="block truncate" title={name}>
                  {name}
                </span>
              </Checkbox>
            ))}
          </div>
        ))}
      </div>
    </div>
  )
}
