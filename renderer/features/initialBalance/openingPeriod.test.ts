/*
 * Checks which month's opening sheet a working month leads to: 2027-03 gives 2027-01, while an
 * earlier, empty or malformed month falls back on the ledger's start.
 */
import { expect, test } from 'vitest'
import { computeTargetPeriod } from './openingPeriod.ts'

test.each([
  { start: '2026-07', current: '2026-09', target: '2026-07' },
  { start: '2026-07', current: '2027-03', target: '2027-01' },
  { start: '2026-07', current: '2025-12', target: '2026-07' },
  { start: '2026-07', current: '', target: '2026-07' },
  { start: '2026-07', current: '2027-3', target: '2026-07' },
  { start: '', current: '2026-09', target: '' },
])('a ledger from "$start" opens "$current" at "$target"', ({ start, current, target }) => {
  expect(computeTargetPeriod(start, current)).toBe(target)
})
