/*
 * Checks how typed filters become the filters of a query, and which input is refused with which
 * message. A fixed time stands in for the present.
 */
import { expect, test } from 'vitest'
import { EMPTY_FORM, readFilters } from './auditLogQuery.ts'

const NOW = new Date('2026-03-18T08:00:00.000Z')

// Without a typed end, the query ends at NOW. Expected times are built from local parts, so the
// cases hold in any time zone.
test.each([
  [{}, { endTime: NOW.toISOString() }],
  [
    { ledgerId: '7', userId: '2', module: ' voucher ', status: 'failed' as const },
    { ledgerId: 7, userId: 2, module: 'voucher', status: 'failed', endTime: NOW.toISOString() },
  ],
  [
    { startTime: '2026-03-01T9：30', endTime: '2026-03-01T0930' },
    {
      startTime: new Date(2026, 2, 1, 9, 30).toISOString(),
      endTime: new Date(2026, 2, 1, 9, 30).toISOString(),
    },
  ],
])('%j asks for %j', (typed, filters) => {
  const asked = readFilters({ ...EMPTY_FORM, ...typed }, NOW)
  // The JSON round trip drops keys that are undefined.
  expect(JSON.parse(JSON.stringify(asked))).toEqual(filters)
})

// The start on March 20 has no typed end, so it is compared with NOW, two days earlier.
test.each([
  [{ userId: 'abc' }, '账套和操作人 ID 必须是正整数'],
  [{ userId: '0' }, '账套和操作人 ID 必须是正整数'],
  [{ userId: '1.5' }, '账套和操作人 ID 必须是正整数'],
  [{ startTime: '2026-03-20T00:00' }, '开始时间不能晚于结束时间'],
  [{ startTime: 'T09:30' }, '筛选时间无效'],
  [{ endTime: '2026-03-01T25:00' }, '筛选时间无效'],
])('%j is refused: %s', (typed, fault) => {
  expect(() => readFilters({ ...EMPTY_FORM, ...typed }, NOW)).toThrow(fault)
})
