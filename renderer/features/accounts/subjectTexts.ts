import type { StandardType } from '../../../shared/accountingStandards.ts'
import type { SubjectRow } from '../../../shared/contracts/requests/subject.ts'
import { getAuxiliaryLabel } from '../../../shared/subjects/auxiliaryCategories.ts'
import { describeCoded } from '../../state/subjects/describeCoded.ts'
import type { SelectOption } from '../../ui/index.ts'
import { listChartRows } from './subjectTree.ts'

export function getBalanceDirectionLabel(direction: number): string {
  return direction === 1 ? '借方' : '贷方'
}

/** The subject above another, as both dialogs show it. */
export function describeParent(
  parentCode: string | null,
  subjectByCode: ReadonlyMap<string, SubjectRow>,
): string {
  if (!parentCode) return '无'
  const parent = subjectByCode.get(parentCode)
  return parent ? describeCoded(parent) : parentCode
}

/** What a subject is broken down by, one chip each. Its custom items stand for the category "自定义". */
export function getAuxiliaryDisplayItems(subject: SubjectRow): { key: string; label: string }[] {
  return subject.auxiliary_categories.flatMap((category) => {
    const items = category === 'custom' ? subject.auxiliary_custom_items : []
    if (items.length === 0) return [{ key: category, label: getAuxiliaryLabel(category) }]
    return items.map(({ id, name }) => ({ key: `${category}-${id}`, label: name }))
  })
}

/** Every subject can have others below it. They stand under the headings of their categories. */
export function listParentOptions(
  subjects: readonly SubjectRow[],
  standard: StandardType | undefined,
): SelectOption<string>[] {
  const options = listChartRows(subjects, standard).map(({ kind, code, name }) =>
    kind === 'category'
      ? { value: code, label: name, isHeading: true }
      : { value: code, label: describeCoded({ code, name }) },
  )
  return [{ value: '', label: '请选择上级科目' }, ...options]
}
