import { useVirtualizer } from '@tanstack/react-virtual'
import {
  type CSSProperties,
  type FocusEvent,
  type Ref,
  type RefObject,
  useCallback,
  useImperativeHandle,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import { flushSync } from 'react-dom'
import type { StandardType } from '../../../../shared/accountingStandards.ts'
import type { SubjectTemplateEntry } from '../../../../shared/contracts/subjectTemplates.ts'
import { formatCarryForwardTargetOption } from '../../../../shared/subjects/subjectTemplateRules.ts'
import { listDrawn } from '../../../ui/index.ts'
import { fitColumns } from './columnWidths.ts'
import { type GridText, layOutLines, type RowGroup } from './gridLines.ts'
import { LINE_CLASSES, TemplateLine } from './TemplateLine.tsx'

export interface TemplateGridHandle {
  /** Puts the cursor into the code of a row. */
  enter(localId: string): void
}

export interface TemplateGridProps {
  ref: Ref<TemplateGridHandle>
  groups: readonly RowGroup[]
  standardType: StandardType
  /** Where a balance may go at period end. */
  targets: readonly { code: string; name: string }[]
  isAdmin: boolean
  isLocked: boolean
  onChange: (localId: string, changes: Partial<SubjectTemplateEntry>) => void
  onRemove: (localId: string) => void
}

const TITLES = ['编码', '名称', '类别', '方向', '现金流量科目', '启用', '结转目标', '备注', '操作']

/** The subjects of a template with all their fields. Only the lines in sight are drawn. */
export function TemplateGrid({
  ref,
  groups,
  standardType,
  targets,
  isAdmin,
  isLocked,
  onChange,
  onRemove,
}: TemplateGridProps) {
  const frame = useRef<HTMLElement>(null)
  const [currentId, setCurrentId] = useState<string | null>(null)
  const lines = useMemo(() => layOutLines(groups), [groups])
  const currentIndex = lines.findIndex(({ key }) => key === currentId)
  useSteadyLine(frame, currentId, lines[currentIndex]?.top)

  const targetOptions = useMemo(
    () => [
      { value: '', label: '请选择结转目标' },
      ...targets.map((target) => ({ value: target.code, label: formatCarryForwardTargetOption(target) })),
    ],
    [targets],
  )
  // Measured when other rows are read, or when the cursor comes to another line: no column moves under the typing.
  const lastKey = lines.at(-1)?.key
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above
  const columns = useMemo(() => {
    const rows = groups.flatMap((group) => group.rows)
    const targetLabels = targetOptions.map(({ label }) => label)
    return fitColumns(rows, standardType, targetLabels)
  }, [lastKey, currentId, standardType, targetOptions])

  const virtualizer = useVirtualizer({
    count: lines.length,
    getScrollElement: () => frame.current,
    estimateSize: (index) => lines[index]!.height,
    getItemKey: (index) => lines[index]!.key,
    overscan: 6,
    rangeExtractor: (range) => listDrawn(range, currentIndex),
  })

  useImperativeHandle(ref, () => ({
    enter(localId) {
      // The line must stand before it can take the focus.
      flushSync(() => setCurrentId(localId))
      const field = frame.current?.querySelector<HTMLElement>(`[data-row="${localId}"] [name="code"]`)
      field?.focus({ preventScroll: true })
      field?.scrollIntoView({ block: 'nearest' })
    },
  }))

  /** The focus goes on at the row that moves up. */
  const remove = useCallback(
    (localId: string) => {
      const listButtons = () => [...frame.current!.querySelectorAll<HTMLElement>('[data-remove]')]
      const index = listButtons().indexOf(document.activeElement as HTMLElement)
      flushSync(() => onRemove(localId))
      const buttons = listButtons()
      const next = buttons[index] ?? buttons.at(-1) ?? frame.current
      next?.focus({ preventScroll: true })
    },
    [onRemove],
  )

  function rememberLine({ target }: FocusEvent) {
    const id = target.closest<HTMLElement>('[data-row]')?.dataset.row
    if (id) setCurrentId(id)
  }

  return (
    <section
      ref={frame}
      aria-label="模板科目"
      // Without a field to enter, the keys scroll the lines.
      tabIndex={isAdmin ? -1 : 0}
      onFocus={rememberLine}
      className="min-h-40 flex-1 scroll-pt-8 overflow-auto rounded-panel border border-edge outline-none focus-ring [overflow-anchor:none]"
      style={{ '--columns': columns } as CSSProperties}
    >
      <div className="min-w-min">
        <div className={`${LINE_CLASSES} sticky top-0 z-10 border-edge! bg-ground text-muted`}>
          {TITLES.map((title) => (
            <span key={title} className="truncate px-2.5 leading-8 font-semibold">
              {title}
            </span>
          ))}
        </div>
        <div className="relative" style={{ height: virtualizer.getTotalSize() }}>
          {virtualizer.getVirtualItems().map(({ index }) => {
            const line = lines[index]
            if (!line) return null
            if ('text' in line) return <TextLine key={line.key} line={line} />
            return (
              <TemplateLine
                key={line.key}
                row={line.row}
                top={line.top}
                standardType={standardType}
                targetOptions={targetOptions}
                isAdmin={isAdmin}
                isLocked={isLocked}
                onChange={onChange}
                onRemove={remove}
              />
            )
          })}
        </div>
      </div>
    </section>
  )
}

/** Stays in sight when a narrow window scrolls the columns to the side. */
function TextLine({ line: { top, height, text, note, isHeading } }: { line: GridText }) {
  return (
    <div className="absolute inset-x-0 flex items-center border-b border-line" style={{ top, height }}>
      <p className="sticky left-0 flex items-baseline gap-3 px-2.5">
        {isHeading ? (
          <strong className="font-semibold">{text}</strong>
        ) : (
          <span className="text-faint">{text}</span>
        )}
        {note && <span className="text-note text-muted">{note}</span>}
      </p>
    </div>
  )
}

/** A line in work stays where it is on screen while its code moves it through the list. */
function useSteadyLine(frame: RefObject<HTMLElement | null>, id: string | null, top: number | undefined) {
  const last = useRef({ id, top })
  useLayoutEffect(() => {
    if (id === last.current.id && top !== undefined && last.current.top !== undefined)
      frame.current!.scrollTop += top - last.current.top
    last.current = { id, top }
  }, [frame, id, top])
}
