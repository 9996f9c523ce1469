/*
 * Reads typed amounts strictly and a document's amounts more loosely, and writes cents back as
 * yuan. In both reading tables an expected number is the result in cents, an expected text the
 * refusal. Typed amounts end at a fixed maximum, those of a document at the safe integers.
 */
import { expect, test } from 'vitest'
import { amountText, parseAmountToCents, parseSignedAmountToCents } from './money.ts'

const MALFORMED = '借方金额格式不正确，仅支持最多两位小数'
const TOO_LARGE = '借方金额不得超过 99,999,999,999.99 元'

// Multiplied by 100 as binary fractions, 0.29, 4.35 and 1.15 would fall just below the whole cent;
// joining the digits avoids that. 400 nines become Infinity, which still exceeds the limit.
test.each([
  ['', 0],
  [' ', 0],
  ['0.00', 0],
  [' 7 ', 700],
  ['5.', 500],
  ['12.5', 1250],
  ['0012.30', 1230],
  ['0.29', 29],
  ['4.35', 435],
  ['1.15', 115],
  ['99999999999.99', 9999999999999],
  ['100000000000', TOO_LARGE],
  ['9'.repeat(400), TOO_LARGE],
  ['12.345', MALFORMED],
  ['-5', MALFORMED],
  ['+5', MALFORMED],
  ['.5', MALFORMED],
  ['.', MALFORMED],
  ['1e3', MALFORMED],
  ['1,000', MALFORMED],
  ['1 000', MALFORMED],
  ['１２', MALFORMED],
  ['0x10', MALFORMED],
])('the amount %j is %j', (text, expected) => {
  const parse = () => parseAmountToCents(text, '借方金额')
  if (typeof expected === 'number') expect(parse()).toBe(expected)
  else expect(parse).toThrow(new Error(expected))
})

test.each([
  [0, '0.00'],
  [1, '0.01'],
  [1e22, '100,000,000,000,000,000,000.00'],
  [-150, '-1.50'],
  [99999, '999.99'],
  [100000, '1,000.00'],
  [-128640055, '-1,286,400.55'],
  [Number.MAX_SAFE_INTEGER, '90,071,992,547,409.91'],
])('%d cents read %s', (cents, text) => {
  expect(amountText(cents)).toBe(text)
  expect(amountText(cents, { grouped: false })).toBe(text.replaceAll(',', ''))
})

test.each([
  [' 10.5 ', 1050],
  ['-10.500', -1050],
  ['+.29', 29],
  ['-0', 0],
  ['90071992547409.91', Number.MAX_SAFE_INTEGER],
  ['90071992547409.92', '金额须精确到分且在安全范围内'],
  ['10.005', '金额须精确到分且在安全范围内'],
  ['', '金额须为数字'],
  ['-.', '金额须为数字'],
  ['1,000', '金额须为数字'],
])('the amount %j of a document gives %j', (text, outcome) => {
  // `toBe` tells -0 from 0, so "-0" has to give a plain zero.
  if (typeof outcome === 'number') expect(parseSignedAmountToCents(text)).toBe(outcome)
  else expect(() => parseSignedAmountToCents(text)).toThrow(outcome)
})
