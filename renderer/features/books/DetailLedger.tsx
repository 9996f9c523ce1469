/*
 * Defines the book that lists the entries of one subject with a running direction and balance
 * column. The subject comes from a preset, from the code chosen earlier or from the first in the
 * list; read then queries it and takes the heading's subject from the answer.
 */
import { useMemo } from 'react'
import { bridge } from '../../state/requests/bridge.ts'
import { describeCoded } from '../../state/subjects/describeCoded.ts'
import { Field, Select } from '../../ui/index.ts'
import { DETAIL_COLUMNS, type DetailRow, toDetailRows, voucherMenu } from './entryRows.ts'
import { BookScreen } from './screen/BookScreen.tsx'
import { type Book, type BookPageProps, type ChoicesProps, describeRange } from './screen/book.ts'
import { findSubject, toSubjectOptions } from './screen/bookLists.ts'

export function DetailLedger(props: BookPageProps) {
  return <BookScreen {...props} book={BOOK} />
}

const BOOK: Book<DetailRow> = {
  type: 'detail_ledger',
  title: '科目明细账',
  note: '当前支持按区间查看科目明细账。右键业务行可查询凭证。',
  columns: DETAIL_COLUMNS,
  fallbacks: { lists: '加载科目失败', query: '加载科目明细账失败' },
  Choices: SubjectChoice,
  rowMenu: voucherMenu,

  // A preset code wins without being looked up in the lists. The earlier code is kept only if the
  // present lists hold it, so 1002 survives a change to a ledger that also has 1002. Without any
  // subject the code is empty, and findMissingChoice asks for one.
  choose: (lists, presets, earlierCode) => ({
    subjectCode: presets.subjectCode || ((findSubject(lists, earlierCode) ?? lists.subjects[0])?.code ?? ''),
  }),
  findMissingChoice: ({ subjectCode }) => (subjectCode ? undefined : '请选择科目'),
  describeChoice: ({ subjectCode: code }, lists) =>
    `当前科目：${describeCoded(findSubject(lists, code) ?? { code, name: null }) || '未选择'}`,

  async read(query, { subjectCode }) {
    const answer = await bridge.api.book.detailLedger({ ...query, subjectCode })
    const subject = describeCoded(answer.subject)
    const { subtitle, periodLabel } = describeRange(query)
    const heading = {
      subtitle: `${subject} / ${subtitle}`,
      subjectLabel: `科目：${subject}`,
      periodLabel,
      conditions: `${subject} · ${periodLabel}`,
    }
    return { rows: toDetailRows(answer.rows), heading }
  },
}

function SubjectChoice({ filters, lists: { subjects }, onChange }: ChoicesProps) {
  const options = useMemo(
    () => (subjects.length > 0 ? toSubjectOptions(subjects) : [{ value: '', label: '暂无科目' }]),
    [subjects],
  )
  return (
    <Field inline label="科目">
      <Select
        value={filters.subjectCode}
        options={options}
        placeholder={filters.subjectCode}
        onValueChange={(subjectCode) => onChange({ subjectCode })}
        className="w-[320px]"
      />
    </Field>
  )
}
