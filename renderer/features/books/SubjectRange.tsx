/*
 * Renders the two selects that bound a book's subjects, shared by the books that query a range.
 * Each select reports its own end through onChange, and nothing here compares the two ends.
 */
import { useMemo } from 'react'
import { Field, Select } from '../../ui/index.ts'
import type { ChoicesProps } from './screen/book.ts'
import { listSubjectsWithItems, toSubjectOptions } from './screen/bookLists.ts'

/** The first and the last subject of a book; `withItems` offers only those that have auxiliary items. */
export function SubjectRange({
  filters,
  lists,
  onChange,
  withItems,
}: ChoicesProps & { withItems?: boolean }) {
  // The two lists differ in their first option alone. Its empty value leaves that end of the range
  // open, so both ends empty means all subjects. The lists are rebuilt when the loaded lists or
  // withItems change.
  const [firstOptions, lastOptions] = useMemo(() => {
    const options = toSubjectOptions(withItems ? listSubjectsWithItems(lists) : lists.subjects)
    const all = withItems ? '全部辅助科目' : '全部科目'
    return [
      [{ value: '', label: `${all}（起点）` }, ...options],
      [{ value: '', label: `${all}（终点）` }, ...options],
    ]
  }, [lists, withItems])
  return (
    <>
      <Field inline label="科目范围">
        <Select
          value={filters.subjectCodeStart}
          options={firstOptions}
          placeholder={filters.subjectCodeStart}
          onValueChange={(subjectCodeStart) => onChange({ subjectCodeStart })}
          className="w-[240px]"
        />
      </Field>
      <Field inline label="至">
        <Select
          value={filters.subjectCodeEnd}
          options={lastOptions}
          placeholder={filters.subjectCodeEnd}
          onValueChange={(subjectCodeEnd) => onChange({ subjectCodeEnd })}
          className="w-[240px]"
        />
      </Field>
    </>
  )
}
