/*
 * Draws one subject as a line of nine cells, in the order of the titles in `TemplateGrid`, which
 * also sets the column widths through `--columns`. The line keeps no state: an edit goes up
 * through `onChange` with the row's `localId` and just the field that changed, and comes back as a
 * new `row`. The grid finds its way by `data-row`, `name="code"` and `data-remove`, which it
 * queries to follow the focus and to move it, so these attributes must stay.
 */
import { memo } from 'react'
import { CATEGORY_OPTIONS, type StandardType } from '../../../../shared/accountingStandards.ts'
import type { SubjectTemplateEntry } from '../../../../shared/contracts/subjectTemplates.ts'
import { requiresCarryForwardTarget } from '../../../../shared/subjects/subjectTemplateRules.ts'
import { CellField, classes, type SelectOption } from '../../../ui/index.ts'
import { CellSelect } from './CellSelect.tsx'
import type { TemplateRow } from './templateRows.ts'

export interface TemplateLineProps {
  row: TemplateRow
  /** Where the line stands in the grid, in pixels. */
  top: number
  standardType: StandardType
  /**
   * `memo` compares this by reference. The grid memoizes the list; a new array on each render
   * would draw every visible line again.
   */
  targetOptions: readonly SelectOption<string>[]
  isAdmin: boolean
  isLocked: boolean
  /**
   * Has to keep its identity between renders too, for the same reason, and so does `onRemove`.
   */
  onChange: (localId: string, changes: Partial<SubjectTemplateEntry>) => void
  onRemove: (localId: string) => void
}

/**
 * Numbers can serve as values because `CellSelect` hands back the option's own value, not the
 * string in the DOM.
 */
const DIRECTIONS = [
  { value: 1, label: '借' },
  { value: -1, label: '贷' },
]
const NO_YES = [
  { value: 0, label: '否' },
  { value: 1, label: '是' },
]
/**
 * Turned round so that 是 stands first for 启用, while 否 stands first for the cash-flow column.
 */
const YES_NO = NO_YES.toReversed()
/**
 * The empty value matches a target of null, which the cell turns into '', so 不适用 shows as the
 * current choice.
 */
const NO_TARGET = [{ value: '', label: '不适用' }]

/** The columns are those of the grid around it. */
export const LINE_CLASSES =
  'grid h-8 grid-cols-(--columns) items-center border-b border-line *:not-first:border-l *:not-first:border-line'

/** One subject. It is drawn again only when something of its own has changed. */
export const TemplateLine = memo(function TemplateLine({
  row,
  top,
  standardType,
  targetOptions,
  isAdmin,
  isLocked,
  onChange,
  onRemove,
}: TemplateLineProps) {
  const { localId } = row
  // Follows the category of this very row: choosing another category switches the target cell
  // between the real list and 不适用. `updateRow` applies the same rule to the stored target.
  const needsTarget = requiresCarryForwardTarget(standardType, row.category)
  // Sends a partial entry, so fields that the cell doesn't know stay as they are in the draft.
  const change = (changes: Partial<SubjectTemplateEntry>) => onChange(localId, changes)
  // Names a cell for screen readers and tests: the code ' 1001 ' gives '1001 名称', a blank one '新科目
  // 名称'. It must be spread before a cell's own props, since the target cell overrides `disabled`
  // with a stricter condition.
  const describe = (title: string) => ({
    'aria-label': `${row.code.trim() || '新科目'} ${title}`,
    disabled: isLocked,
  })

  return (
    <div
      data-row={localId}
      className={classes(
        LINE_CLASSES,
        'group absolute inset-x-0 focus-within:bg-picked not-focus-within:hover:bg-hover',
      )}
      style={{ top }}
    >
      <CellField
        {...describe('编码')}
        name="code"
        placeholder="4位编码"
        value={row.code}
        onChange={(event) => change({ code: event.target.value })}
      />
      <CellField
        {...describe('名称')}
        placeholder="一级科目名称"
        title={row.name}
        value={row.name}
        onChange={(event) => change({ name: event.target.value })}
      />
      <CellSelect
        {...describe('类别')}
        options={CATEGORY_OPTIONS[standardType]}
        value={row.category}
        onValueChange={(category) => change({ category })}
      />
      <CellSelect
        {...describe('方向')}
        options={DIRECTIONS}
        value={row.balanceDirection}
        onValueChange={(direction) => change({ balanceDirection: direction === 1 ? 1 : -1 })}
      />
      <CellSelect
        {...describe('现金流量科目')}
        options={NO_YES}
        value={Number(row.isCashFlow)}
        onValueChange={(isCashFlow) => change({ isCashFlow: isCashFlow === 1 })}
      />
      <CellSelect
        {...describe('启用')}
        options={YES_NO}
        value={Number(row.enabled)}
        onValueChange={(enabled) => change({ enabled: enabled === 1 })}
      />
      <CellSelect
        {...describe('结转目标')}
        disabled={isLocked || !needsTarget}
        className={classes(
          !needsTarget && 'text-faint',
          needsTarget && !row.carryForwardTargetCode && 'text-bad',
        )}
        options={needsTarget ? targetOptions : NO_TARGET}
        value={row.carryForwardTargetCode ?? ''}
        onValueChange={(code) => change({ carryForwardTargetCode: code || null })}
      />
      <CellField
        {...describe('备注')}
        placeholder="备注说明"
        className="not-focus:placeholder:text-transparent group-hover:placeholder:text-faint!"
        title={row.note ?? ''}
        value={row.note ?? ''}
        onChange={(event) => change({ note: event.target.value || null })}
      />
      {isAdmin ? (
        <button
          type="button"
          data-remove
          {...describe('删除')}
          onClick={() => onRemove(localId)}
          className="h-full text-bad outline-none hover:underline focus-visible:shadow-[inset_0_0_0_2px_var(--color-accent)]"
        >
          删除
        </button>
      ) : (
        <span className="h-full text-center leading-8 text-muted">
          {row.balanceDirection === 1 ? '借' : '贷'}
        </span>
      )}
    </div>
  )
})
