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
])('%s pass unchanged', (_name, message) => {
  expect(decodeMessage(encodeMessage(message))).toStrictEqual(message)
})

test('what would arrive as something else is refused', () => {
  for (const value of [() => {}, 10n, new Map(), new Uint8Array(2)])
    expect(() => encodeMessage([{ value }])).toThrow(TypeError)
})
