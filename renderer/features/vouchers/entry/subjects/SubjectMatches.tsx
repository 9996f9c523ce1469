import { useLayoutEffect, useRef, useState } from 'react'
import type { SubjectRow } from '../../../../../shared/contracts/requests/subject.ts'
import { Badge, classes, dropSecondClick } from '../../../../ui/index.ts'
import { SubjectIndent } from './SubjectIndent.tsx'
import type { SubjectHierarchy } from './subjectChart.ts'

/** The highest list, with the gap to its cell and the line of the totals. */
const MOST_ROOM = 192 + 4 + 40

/** What the typed text finds, below its cell or, where the grid ends, above it. Enter takes the marked one. */
export function SubjectMatches({
  matches,
  hierarchy,
  onChoose,
}: {
  matches: SubjectRow[]
  hierarchy: SubjectHierarchy
  onChoose: (subject: SubjectRow) => void
}) {
  const list = useRef<HTMLDivElement>(null)
  const [isAbove, setAbove] = useState(false)

  // Settled once when the list opens, so that it doesn't jump while its length changes with each key.
  useLayoutEffect(() => setAbove(lacksRoomBelow(list.current!)), [])

  function choose(subject: SubjectRow) {
    dropSecondClick()
    onChoose(subject)
  }

  const isLeaf = ({ code }: SubjectRow) => !hierarchy.hasChildrenCodes.has(code)
  const first = matches.find(isLeaf)
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: only keeps the focus in the cell
    <div
      ref={list}
      onMouseDown={(event) => event.preventDefault()}
      className={classes(
        'absolute -inset-x-px z-20 max-h-48 overflow-y-auto rounded-panel border border-edge bg-sheet p-1 shadow-popup',
        isAbove ? 'bottom-full mb-1' : 'top-full mt-1',
      )}
    >
      {matches.map((subject) => (
        <button
          key={subject.id}
          type="button"
          tabIndex={-1}
          disabled={!isLeaf(subject)}
          onClick={() => choose(subject)}
          className={classes(
            'flex h-8 w-full items-center gap-2 rounded-control px-2 text-left',
            'enabled:hover:bg-hover disabled:cursor-not-allowed disabled:text-faint',
            subject === first && 'bg-picked!',
          )}
        >
          <SubjectIndent level={hierarchy.logicalLevelByCode.get(subject.code) ?? 1} />
          <span className="min-w-0 flex-1 truncate">
            <span className="text-muted">{subject.code}</span> {subject.name}
          </span>
          <Badge>{isLeaf(subject) ? '末级' : '上级'}</Badge>
        </button>
      ))}
    </div>
  )
}

function lacksRoomBelow(list: HTMLElement): boolean {
  const cell = list.parentElement!.getBoundingClientRect()
  const grid = list.closest('[data-voucher-grid]')!.getBoundingClientRect()
  const below = grid.bottom - cell.bottom
  return below < MOST_ROOM && cell.top - grid.top > below
}
