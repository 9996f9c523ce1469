/*
 * Checks which auxiliary items a subject offers, and which subjects are listed as offering any.
 */
import { expect, test } from 'vitest'
import { listSubjectsWithItems, resolveAuxiliaryItemsForSubject } from './bookLists.ts'

test('a subject offers its own custom items and all items of its other categories', () => {
  const items = ['customer B', 'customer A', 'custom X', 'custom Y', 'supplier S'].map((text, id) => {
    const [category = '', code = ''] = text.split(' ')
    return { id, category, code, name: code }
  })
  const subject = (code: string, auxiliary_categories: string[], own: typeof items = []) => ({
    code,
    name: code,
    auxiliary_categories,
    auxiliary_custom_items: own,
  })
  const receivables = subject('1122', ['customer', 'custom'], items.slice(2, 3))
  // X leads because "custom" sorts before "customer". Y is custom but not the subject's own, and S
  // is of a category the subject lacks.
  expect(resolveAuxiliaryItemsForSubject(receivables, items).map(({ code }) => code)).toEqual(['X', 'A', 'B'])

  const subjects = [
    subject('1001', []),
    receivables,
    subject('1221', ['employee', 'custom']),
    subject('2202', ['supplier']),
  ]
  // 1221 drops out: no item is an employee, and "custom" counts only through items of its own,
  // which it lacks.
  expect(listSubjectsWithItems({ subjects, items }).map(({ code }) => code)).toEqual(['1122', '2202'])
})
