/*
 * Checks amounts at the edges: padding below one yuan, the sign, the first comma and the largest
 * safe integer.
 */
import { expect, test } from 'vitest'
import { amountText } from './amountText.ts'

test.each([
  [0, '0.00'],
  [1, '0.01'],
  [-150, '-1.50'],
  [99999, '999.99'],
  [100000, '1,000.00'],
  [-128640055, '-1,286,400.55'],
  [Number.MAX_SAFE_INTEGER, '90,071,992,547,409.91'],
])('%d cents read %s', (cents, text) => {
  expect(amountText(cents)).toBe(text)
  expect(amountText(cents, { grouped: false })).toBe(text.replaceAll(',', ''))
})
