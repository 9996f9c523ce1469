/*
 * Checks how typed text becomes a month or a date, and how months are moved and laid out in weeks.
 * The tables pair each typed text with its result, where an empty string is a cleared field and
 * null is text that can't be read.
 */
import { expect, test } from 'vitest'
import { addMonths, monthWeeks, parseDate, parseMonth } from './calendarText.ts'

test.each([
  ['', ''],
  ['202603', '2026-03'],
  ['2026-3', '2026-03'],
  ['2026/12', '2026-12'],
  ['2026年03月', '2026-03'],
  ['2026', null],
  ['2026-13', null],
  ['0202-03', null],
  ['20260318', null],
])('the month %j reads %j', (typed, month) => {
  expect(parseMonth(typed)).toBe(month)
})

test.each([
  ['', ''],
  ['20260318', '2026-03-18'],
  ['2026/3/8', '2026-03-08'],
  ['2024年2月29日', '2024-02-29'],
  ['2025-02-29', null],
  ['2026-03', null],
  ['18', null],
])('the date %j reads %j', (typed, date) => {
  expect(parseDate(typed)).toBe(date)
})

// The missing front comes from the second argument: 30 becomes 2024-02-30, which doesn't exist,
// and 2026 is taken as month 20, day 26.
test.each([
  ['18', '2024-02-18'],
  ['5日', '2024-02-05'],
  ['0318', '2024-03-18'],
  ['3月8日', '2024-03-08'],
  ['12/31', '2024-12-31'],
  ['30', null],
  ['2026', null],
])('over a date of February 2024, %j reads %j', (typed, date) => {
  expect(parseDate(typed, '2024-02-07')).toBe(date)
})

test('moving by months keeps to days that exist', () => {
  expect(addMonths('2026-01', -1)).toBe('2025-12')
  expect(addMonths('2024-01-31', 1)).toBe('2024-02-29')
})

test('a month is shown in weeks that begin on Monday', () => {
  const weeks = monthWeeks('2026-03')
  // 1 March 2026 is a Sunday, so its week starts six days earlier, in February.
  expect(weeks[0]?.[0]).toBe('2026-02-23')
  expect(weeks[0]?.[6]).toBe('2026-03-01')
})
