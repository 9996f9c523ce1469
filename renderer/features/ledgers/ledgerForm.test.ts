/*
 * Tests which fault of a form is told first and when typing counts as a change, from a form opened
 * on a fixed day.
 */
import { expect, test } from 'vitest'
import { createLedgerForm, findFormFault, isFormChanged } from './ledgerForm.ts'

const OPENED = createLedgerForm('2026-03-18')

test.each([
  [{ name: '晨光幼儿园' }, null],
  [{ name: '  ' }, '账套名称不能为空'],
  [{ name: ' 示例公司 ' }, '已存在同名账套，请使用其他名称'],
  [{ name: '晨光幼儿园', startPeriod: '' }, '起始会计期间格式应为 YYYY-MM'],
])('a ledger from %j: %s', (typed, fault) => {
  expect(findFormFault({ ...OPENED, ...typed }, [{ name: '示例公司' }])).toBe(fault)
})

// Fields are compared untrimmed, so a lone space counts as typed although findFormFault takes it
// for empty.
test.each([
  [{}, false],
  [{ name: ' ' }, true],
  [{ startPeriod: '2026-04' }, true],
  [{ standardType: 'npo' as const }, true],
])('what would be lost of %j: %s', (typed, isChanged) => {
  expect(isFormChanged({ ...OPENED, ...typed }, OPENED)).toBe(isChanged)
})
