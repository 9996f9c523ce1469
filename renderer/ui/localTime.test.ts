/*
 * Checks that formatTime shows a stored time in the local zone, and returns text that is no time
 * unchanged.
 */
import { expect, test } from 'vitest'
import { formatTime } from './localTime.ts'

test('stored times are shown where the user sits; without a zone they are in UTC', () => {
  const shown = new Date('2026-03-07T16:05:09Z').toLocaleString('zh-CN', { hourCycle: 'h23' })
  expect(['2026-03-07 16:05:09', '2026-03-07T16:05:09.000Z', 'once'].map(formatTime)).toEqual([
    shown,
    shown,
    'once',
  ])
})
