/*
 * Defines the book that lists the entries of one auxiliary item under one subject. Lists and
 * presets pass through choose to give a first valid pair, the two selects then change that pair,
 * and read sends it off and builds the heading from the answer. Subject and item are kept in step
 * by chooseItem, which both choose and the subject select go through.
 */
import { useMemo } from 'react'
import type { BookAuxiliaryItem } from '../../../shared/contracts/requests/book.ts'
import { bridge } from '../../state/requests/bridge.ts'
import { describeCoded } from '../../state/subjects/describeCoded.ts'
import { Field, Select } from '../../ui/index.ts'
import { DETAIL_COLUMNS, type DetailRow, toDetailRows, voucherMenu } from './entryRows.ts'
import { BookScreen } from './screen/BookScreen.tsx'
import { type Book, type BookPageProps, type ChoicesProps, describeRange } from './screen/book.ts'
import {
  type BookLists,
  findSubject,
  listSubjectsWithItems,
  resolveAuxiliaryItemsForSubject,
  toSubjectOptions,
} from './screen/bookLists.ts'

export function AuxiliaryDetail(props: BookPageProps) {
  return <BookScreen {...props} book={BOOK} />
}

const BOOK: Book<DetailRow> = {
  type: 'auxiliary_detail',
  title: '辅助明细账',
  note: '当前支持按日期范围、科目、辅助项目查看辅助明细账。右键业务行可查询凭证。',
  columns: DETAIL_COLUMNS,
  loadsItems: true,
  fallbacks: { lists: '加载辅助项目失败', query: '加载辅助明细账失败' },
  Choices: SubjectAndItem,
  rowMenu: voucherMenu,

  // A preset subject counts only if it has auxiliary items; otherwise the first eligible one is
  // taken. The preset item is then looked up under the subject that was really chosen, so a preset
  // that does not fit falls back to that subject's first item.
  choose(lists, presets) {
    const eligible = listSubjectsWithItems(lists)
    const subject = eligible.find(({ code }) => code === presets.subjectCode) ?? eligible[0]
    return chooseItem(lists, subject?.code ?? '', presets.auxiliaryItemId)
  },

  // The subject is asked for first, because without one there is no item to choose. The item is
  // compared with null, not tested for truth, so an id of 0 would count as chosen.
  findMissingChoice({ subjectCode, auxiliaryItemId }) {
    if (!subjectCode) return '请选择科目'
    return auxiliaryItemId === null ? '请选择辅助项目' : undefined
  },

  describeChoice({ subjectCode: code, auxiliaryItemId }, lists) {
    const subject = describeCoded(findSubject(lists, code) ?? { code, name: null }) || '未选择科目'
    const item = lists.items.find(({ id }) => id === auxiliaryItemId)
    return `当前条件：${subject} / ${item ? describeItem(item) : '未选择辅助项目'}`
  },

  async read(query, { subjectCode, auxiliaryItemId }) {
    // The non-null assertion on the item relies on findMissingChoice having turned a null item
    // away before the read.
    const answer = await bridge.api.book.auxiliaryDetail({
      ...query,
      subjectCode,
      auxiliaryItemId: auxiliaryItemId!,
    })
    // The names come from the answer, not from the lists, so the heading describes the rows it
    // stands above even if the filters have moved on.
    const [subject, item] = [describeCoded(answer.subject), describeCoded(answer.auxiliary)]
    const { subtitle, periodLabel } = describeRange(query)
    const titleMetaLines = [`科目：${subject}`, `辅助科目：${item}`]
    const heading = {
      subtitle: `${subject} / ${item} / ${subtitle}`,
      subjectLabel: titleMetaLines.join(' / '),
      titleMetaLines,
      periodLabel,
      conditions: `${subject} / ${describeItem(answer.auxiliary)} / ${periodLabel}`,
    }
    return { rows: toDetailRows(answer.rows), heading }
  },
}

function SubjectAndItem({ filters: { subjectCode, auxiliaryItemId }, lists, onChange }: ChoicesProps) {
  const subjectOptions = useMemo(() => toSubjectOptions(listSubjectsWithItems(lists)), [lists])
  const itemOptions = useMemo(
    () =>
      listItems(lists, subjectCode).map((item) => ({
        value: item.id,
        label: `${item.category} / ${describeCoded(item)}`,
      })),
    [lists, subjectCode],
  )
  return (
    <>
      <Field inline label="科目">
        <Select
          value={subjectCode}
          options={subjectOptions}
          onValueChange={(code) => onChange(chooseItem(lists, code, null))}
          className="w-[260px]"
        />
      </Field>
      <Field inline label="辅助项目">
        <Select
          value={auxiliaryItemId}
          options={itemOptions}
          placeholder="暂无辅助项目"
          onValueChange={(id) => onChange({ auxiliaryItemId: id })}
          className="w-[300px]"
        />
      </Field>
    </>
  )
}

/** The wanted item where the subject offers it, else its first. */
function chooseItem(lists: BookLists, subjectCode: string, wantedId: number | null) {
  // With items 4 and 9 on offer, a wanted 9 gives 9, while a wanted 5 or null gives 4; with none
  // on offer the id is null. The code and the id are returned together so that one onChange
  // replaces both and no item of the former subject stays behind.
  const items = listItems(lists, subjectCode)
  return { subjectCode, auxiliaryItemId: (items.find(({ id }) => id === wantedId) ?? items[0])?.id ?? null }
}

function listItems(lists: BookLists, subjectCode: string): BookAuxiliaryItem[] {
  return resolveAuxiliaryItemsForSubject(findSubject(lists, subjectCode), lists.items)
}

function describeItem(item: BookAuxiliaryItem): string {
  return `${item.category} ${describeCoded(item)}`
}
