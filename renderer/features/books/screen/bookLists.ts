/*
 * Loads the subjects and auxiliary items that a book's filters choose from, and works out which
 * items go with which subject. An item reaches a subject in one of two ways: through a category
 * both share, or, for custom items, by standing in the subject's own list. Everything after the
 * loading is a plain function of the lists passed in.
 */
import type { BookAuxiliaryItem } from '../../../../shared/contracts/requests/book.ts'
import { bridge } from '../../../state/requests/bridge.ts'
import { describeCoded } from '../../../state/subjects/describeCoded.ts'
import type { SelectOption } from '../../../ui/index.ts'

export interface BookPageSubject {
  code: string
  name: string
  auxiliary_categories: readonly string[]
  auxiliary_custom_items: readonly BookAuxiliaryItem[]
}

/** What the filters of a book choose from. */
export interface BookLists {
  /** The subjects stand in the order of their codes. */
  subjects: BookPageSubject[]
  items: BookAuxiliaryItem[]
}

export const NO_LISTS: BookLists = { subjects: [], items: [] }

export async function loadBookLists(ledgerId: number, withItems = false): Promise<BookLists> {
  const [subjects, items] = await Promise.all([
    bridge.api.subject.list(ledgerId),
    withItems ? bridge.api.auxiliary.list(ledgerId) : [],
  ])
  // The codes are sorted as text, not as numbers, so a parent is followed by its children: 1122,
  // 112201, 1602.
  return { subjects: subjects.toSorted((a, b) => a.code.localeCompare(b.code)), items }
}

export function findSubject({ subjects }: BookLists, code: string): BookPageSubject | undefined {
  return subjects.find((subject) => subject.code === code)
}

export function toSubjectOptions(subjects: readonly BookPageSubject[]): SelectOption<string>[] {
  return subjects.map((subject) => ({ value: subject.code, label: describeCoded(subject) }))
}

/** All items of the subject's categories, and of the custom ones only its own. */
export function resolveAuxiliaryItemsForSubject(
  subject: BookPageSubject | undefined,
  items: readonly BookAuxiliaryItem[],
): BookAuxiliaryItem[] {
  if (!subject) return []
  const offered = [
    ...items.filter((item) => isOfferedByCategory(subject, item)),
    ...subject.auxiliary_custom_items.map((item) => ({ ...item, category: 'custom' })),
  ]
  // The Map leaves one item for each id, and the later one wins, so an item of the subject's own
  // replaces one offered by category.
  return [...new Map(offered.map((item) => [item.id, item])).values()].sort(
    (a, b) => a.category.localeCompare(b.category) || a.code.localeCompare(b.code),
  )
}

/**
 * Must agree with `resolveAuxiliaryItemsForSubject` on whether anything is offered; it stops at
 * the first item found instead of building the list.
 */
export function offersItems(
  subject: BookPageSubject | undefined,
  items: readonly BookAuxiliaryItem[],
): boolean {
  if (!subject) return false
  if (subject.auxiliary_custom_items.length > 0) return true
  return subject.auxiliary_categories.length > 0 && items.some((item) => isOfferedByCategory(subject, item))
}

export function listSubjectsWithItems({ subjects, items }: BookLists): BookPageSubject[] {
  return subjects.filter((subject) => offersItems(subject, items))
}

/**
 * A subject that names "custom" among its categories gets nothing from the general list by that;
 * otherwise it would offer the custom items of other subjects.
 */
function isOfferedByCategory(subject: BookPageSubject, { category }: BookAuxiliaryItem): boolean {
  return category !== 'custom' && subject.auxiliary_categories.includes(category)
}
