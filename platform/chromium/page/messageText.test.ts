/*
 * Sends messages through encoding and decoding and expects equal values back, then checks what
 * each side refuses. The lists of records cover both ways of encoding: by columns, and item by
 * item where one record differs or a value doesn't fit.
 */
import { expect, test } from 'vitest'
import { decodeMessage, encodeMessage } from './messageText.ts'

test.each<[string, unknown[]]>([
  ['arguments that are missing, undefined and null', [undefined, null, undefined]],
  ['none', []],
  [
    'fields that are undefined beside fields that are null',
    [{ ledgerId: undefined, period: null, list: [undefined] }],
  ],
  ['numbers that JSON turns into null', [Number.NaN, [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY]]],
  ['dates', [{ at: new Date('2026-01-31T08:00:00Z') }]],
  ['texts of any kind', ['记账凭证 "№1"\u2028\0</script>', { '': 1, __proto__x: 2 }]],
  [
    'long lists of records, like and unlike ones',
    [
      { rows: listRecords(() => ({ summary: '货款', auditor: null, 7: 0.1 })), total: 3 },
      listRecords((index) => ({ word: index % 2 ? '记' : null, isClosed: index > 5 })),
      listRecords((index) => (index === 99 ? { b: 1, a: '2' } : { a: '2', b: 1 })),
      listRecords((index) => ({ period: index === 99 ? undefined : '2026-01' })),
      listRecords((index) => ({ rate: index / 0 })),
      listRecords((index) => ({ entries: [index] })),
      listRecords((index) => (index === 99 ? null : {})),
      listRecords((index) => [index]),
      listRecords(() => '记'),
    ],
  ],
])('%s pass unchanged', (_name, message) => {
  // The strict comparison tells a field that is undefined from one that is missing.
  expect(decodeMessage(encodeMessage(message))).toStrictEqual(message)
})

test('what would arrive as something else is refused', () => {
  for (const value of [() => {}, 10n, new Map(), new Uint8Array(2)])
    expect(() => encodeMessage([{ value }])).toThrow(TypeError)
})

test('a message reaches nothing outside itself', () => {
  // From an array, two steps along `__proto__` lead to the prototype that all objects share, where
  // the entry would set `isAdmin` to 1. Decoding throws at the first step, because the array has
  // no such property of its own.
  const text = JSON.stringify({ message: [], special: [[['__proto__', '__proto__', 'isAdmin'], '1']] })
  expect(() => decodeMessage(text)).toThrow(TypeError)
  expect('isAdmin' in {}).toBe(false)
})

function listRecords(build: (index: number) => unknown): unknown[] {
  // 100 is the shortest length that is tried by columns; a smaller one would leave that path
  // untested.
  return Array.from({ length: 100 }, (_, index) => build(index))
}
