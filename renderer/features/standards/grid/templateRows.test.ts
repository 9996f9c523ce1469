/*
 * Checks how template rows are merged, changed and measured, with no grid drawn. The entries come
 * from the row maker that is tested along with them, so their defaults follow it.
 */
import { expect, test } from 'vitest'
import type { SubjectTemplateEntry } from '../../../../shared/contracts/subjectTemplates.ts'
import { getAutoFitWidth, getSelectAutoFitWidth } from './columnWidths.ts'
import { createRowMaker, mergeSubjectTemplateEntries, updateRow } from './templateRows.ts'

const createRow = createRowMaker('row')

/**
 * Takes the `localId` off, as stored entries have none. `sortOrder` grows with each call, so the
 * expected entries must state their own.
 */
function entry(code: string, changes: Partial<SubjectTemplateEntry> = {}): SubjectTemplateEntry {
  const { localId, ...empty } = createRow()
  return { ...empty, code, name: `科目${code}`, ...changes }
}

test('a file wins the codes that the editor holds too; rows without a code are left out', () => {
  const current = [entry('1500', { note: '旧' }), entry('  '), entry(' 1001 ', { name: ' 现金 ', note: ' ' })]
  // The file replaces the whole entry, not single fields: 1500 loses its note '旧' because the
  // file's entry has none.
  const merged = mergeSubjectTemplateEntries(current, [entry('1500', { enabled: false }), entry('0900')])
  expect(merged).toEqual([
    entry('0900', { sortOrder: 1 }),
    entry('1001', { sortOrder: 2, name: '现金' }),
    entry('1500', { sortOrder: 3, enabled: false }),
  ])
})

test('a category that is not closed at period end drops the carry-forward target for good', () => {
  const row = createRow(entry('6001', { category: 'profit_loss', carryForwardTargetCode: '4103' }))
  const asset = updateRow([row], row.localId, { category: 'asset' }, 'enterprise')
  expect(asset[0]?.carryForwardTargetCode).toBeNull()
  // Going back to the first category doesn't bring 4103 back.
  const again = updateRow(asset, row.localId, { category: 'profit_loss' }, 'enterprise')
  expect(again[0]).toEqual({ ...row, carryForwardTargetCode: null })
})

// Length plus 2, kept within 8 and 12: 7 characters give 9, and 11 give 13, cut to 12. An empty
// code is measured as '0000', which gives 6 and is raised to 8.
test.each([
  ['', 8],
  [' 1001 ', 8],
  ['1234567', 9],
  ['12345678901', 12],
])('a field for the code %j is %i digits wide', (code, width) => {
  expect(getAutoFitWidth(code, '0000', [8, 12])).toBe(width)
})

// The second label has 12 characters, and 6 more make 18.
test('a list is as wide as its longest option', () => {
  expect(getSelectAutoFitWidth(['请选择结转目标', '3102 非限定性净资产'], [16, 44])).toBe(18)
})
