/*
 * Checks the order and numbering of template rows.
 */
import { expect, test } from 'vitest'
import { sortEntriesByCode } from './subjectTemplateRules.ts'

test('rows go by code and are numbered anew; those without one stay last, in their order', () => {
  const rows = [
    { code: ' ', name: 'first' },
    { code: '6991' },
    { code: '', name: 'second' },
    { code: ' 1001' },
  ]
  // Codes are trimmed for comparing only, so ' 1001' keeps its space, and ' ' counts as no code.
  expect(sortEntriesByCode(rows)).toEqual([
    { code: ' 1001', sortOrder: 1 },
    { code: '6991', sortOrder: 2 },
    { code: ' ', name: 'first', sortOrder: 3 },
    { code: '', name: 'second', sortOrder: 4 },
  ])
})
