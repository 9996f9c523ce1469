/*
 * Checks how a flat list of subjects becomes a tree, which of its lines are in sight for a set of
 * opened codes, and which codes must be opened to reach a subject. Categories and subjects are
 * opened through the same set, so a category needs a code of its own there.
 */
import { expect, test } from 'vitest'
import type { SubjectCategory } from '../../../shared/accountingStandards.ts'
import type { SubjectRow } from '../../../shared/contracts/requests/subject.ts'
import { buildSubjectTree, listCodesToOpen, listVisibleRows } from './subjectTree.ts'

const ASSETS = '__category__asset'

/**
 * The level is 1 for all rows, so the expected nesting must come from the parent codes.
 */
function subject(code: string, parentCode: string | null, category: SubjectCategory = 'asset') {
  return { code, name: code, parent_code: parentCode, category, level: 1 } as SubjectRow
}

// In the order of their codes: 1002199 belongs to 10021, though 100215 stands between them.
const SUBJECTS = [
  subject('1002', null),
  subject('10021', '1002'),
  subject('1002101', '10021'),
  subject('100215', '1002'),
  subject('1002199', '10021'),
  subject('100301', '1003'),
  subject('2001', null, 'liability'),
  subject('3001', null, 'equity'),
  subject('3101', null, 'net_assets'),
].toSorted((left, right) => (left.code < right.code ? -1 : 1))

// Opening 1002 and 10021 shows nothing while their category is closed, because the walk starts at
// the categories. Subject 100301 stays out of sight even with its category open: it names 1003,
// which has no row.
test.each([
  ['at first the categories alone', 'enterprise', [], '资产类 负债类 所有者权益类'],
  ['of the ledger’s own standard', 'npo', [], '资产类 负债类 净资产类'],
  ['an open category shows its top', 'enterprise', [ASSETS], '资产类 1002 负债类 所有者权益类'],
  ['nothing shows below a closed line', 'enterprise', ['1002', '10021'], '资产类 负债类 所有者权益类'],
  [
    'a subject stands below the one that it names',
    'enterprise',
    [ASSETS, '1002', '10021'],
    '资产类 1002 10021 1002101 1002199 100215 负债类 所有者权益类',
  ],
] as const)('%s', (_, standard, expandedCodes, expected) => {
  const rows = listVisibleRows(buildSubjectTree(SUBJECTS, standard), new Set(expandedCodes))
  expect(rows.map(({ name }) => name).join(' ')).toBe(expected)
})

test('opening what leads to a new subject', () => {
  const subjectByCode = new Map(SUBJECTS.map((row) => [row.code, row]))
  // The walk goes from 10021 to 1002, which has no parent and therefore adds its category. Sets
  // compare without regard to order.
  expect(listCodesToOpen(subjectByCode, '10021')).toEqual(new Set(['10021', '1002', ASSETS]))
})
