/*
 * Checks month ends through leap years, and null for what is no period.
 */
import { expect, test } from 'vitest'
import { getPeriodDateRange } from './periods.ts'

// 2100 divides by 4 but not by 400, so its February has 28 days.
test.each([
  ['2024-02', '2024-02-29'],
  ['2026-02', '2026-02-28'],
  ['2100-02', '2100-02-28'],
  ['0096-02', '0096-02-29'],
  ['2026-12', '2026-12-31'],
])('%s ends on %s', (period, max) => {
  expect(getPeriodDateRange(period)).toEqual({ min: `${period}-01`, max })
})

test('what is no period has no days', () => {
  expect(['2026-13', '2026-00', '2026-1', ''].map(getPeriodDateRange)).toEqual([null, null, null, null])
})
