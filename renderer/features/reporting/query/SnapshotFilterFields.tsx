/*
 * Shows the filters of the statement list: a toggle for each statement type and three lists for
 * either end of the dates. Nothing is kept here. A change goes to `changeFilters`, which merges it
 * over the earlier choices, and the result comes back through `list.filters`.
 */
import { daysInMonth } from '../../../../shared/periods.ts'
import { Button, Select, Toolbar } from '../../../ui/index.ts'
import { getReportTypeLabel } from '../reportTypes.ts'
import { clampDay, type DateParts, listNumbers } from './dateParts.ts'
import { buildReportFilterOptions } from './snapshotFilters.ts'
import { toggleValue } from './snapshotSelection.ts'
import type { SnapshotList } from './useSnapshotList.ts'

export function SnapshotFilterFields({ list, today }: { list: SnapshotList; today: Date }) {
  // A new end date is stored together with the start that is shown, so from then on neither
  // follows the calendar. A new start is stored alone and leaves an untouched end as it was.
  const { filters, changeFilters } = list
  // Built from all rows and not from the filtered ones, or choosing one type would take the other
  // types out of the choice.
  const { reportTypes, years } = buildReportFilterOptions(list.rows, today)
  return (
    <div className="flex shrink-0 flex-col gap-2">
      <Toolbar role="group" aria-label="报表类型筛选" className="min-h-8">
        <span className="text-muted">报表类型筛选</span>
        {reportTypes.map((type) => (
          <Button
            key={type}
            aria-pressed={filters.reportTypes.includes(type)}
            className="rounded-full! aria-pressed:border-accent aria-pressed:bg-accent-weak aria-pressed:text-accent"
            onClick={() => changeFilters({ reportTypes: toggleValue(filters.reportTypes, type) })}
          >
            {getReportTypeLabel(type)}
          </Button>
        ))}
        {reportTypes.length === 0 && <span className="text-faint">暂无可筛选的报表类型</span>}
      </Toolbar>
      <Toolbar role="group" aria-label="会计期间筛选">
        <span className="text-muted">会计期间筛选</span>
        <DateLists
          name="起始"
          years={years}
          parts={filters.startDateParts}
          onChange={(startDateParts) => changeFilters({ startDateParts })}
        />
        <span className="text-muted">-</span>
        <DateLists
          name="结束"
          years={years}
          parts={filters.endDateParts}
          onChange={(endDateParts) => changeFilters({ startDateParts: filters.startDateParts, endDateParts })}
        />
      </Toolbar>
    </div>
  )
}

interface DateListsProps {
  /**
   * Stands before the unit in the label of each list, as in 起始年.
   */
  name: string
  years: number[]
  parts: DateParts
  onChange: (parts: DateParts) => void
}

/**
 * Each list replaces one part and `clampDay` then fits the day to the month: with 31 March 2025
 * shown, choosing month 2 gives day 31 of February, which becomes 28. The day list is as long as
 * the same month, so a clamped day is among its options.
 */
function DateLists({ name, years, parts, onChange }: DateListsProps) {
  const lists = [
    // The chosen year stays a choice when its last statement has been deleted.
    ['year', '年', [...new Set([...years, parts.year])].sort((a, b) => a - b), 'w-[104px]'],
    ['month', '月', listNumbers(1, 12), 'w-[84px]'],
    ['day', '日', listNumbers(1, daysInMonth(parts.year, parts.month)), 'w-[84px]'],
  ] as const
  return lists.map(([part, unit, numbers, width]) => (
    <Select
      key={part}
      aria-label={name + unit}
      className={width}
      value={parts[part]}
      options={numbers.map((value) => ({ value, label: value + unit }))}
      onValueChange={(value) => onChange(clampDay({ ...parts, [part]: value }))}
    />
  ))
}
