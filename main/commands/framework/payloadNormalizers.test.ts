/*
 * Runs the payload normalizers through two tables, one of accepted values with their results and
 * one of refused values with the exact error. A shared function type lets a single test body call
 * them all with a value and a field name.
 */
import { expect, test } from 'vitest'
import {
  normalizeAmountText,
  normalizeBooleanField,
  normalizeOptionalPositiveInteger,
  normalizeOptionalStringField,
  normalizePositiveInteger,
  normalizePositiveIntegerArray,
  normalizeStringArray,
  normalizeStringField,
} from './payloadNormalizers.ts'

type Normalize = (value: unknown, field: string) => unknown

// Blank text is treated differently by kind: an optional string of blanks counts as absent, while
// an optional integer accepts only '' as absent and refuses '  ' in the next table.
test.each<[normalize: Normalize, value: unknown, result: unknown]>([
  [normalizePositiveInteger, 12, 12],
  [normalizePositiveInteger, ' 012 ', 12],
  [normalizeOptionalPositiveInteger, '', undefined],
  [normalizePositiveIntegerArray, ['3', 1, 3], [3, 1, 3]],
  [normalizeStringField, ' 现金 ', '现金'],
  [normalizeOptionalStringField, '  ', undefined],
  [normalizeStringArray, [' a ', ''], ['a', '']],
  [normalizeBooleanField, ' TRUE ', true],
  [normalizeBooleanField, '', false],
  [normalizeAmountText, null, '0'],
  [normalizeAmountText, 12.5, '12.5'],
  [normalizeAmountText, -0, '0'],
  [normalizeAmountText, ' 3.20 ', '3.20'],
])('%o takes %j', (normalize, value, result) => {
  expect(normalize(value, 'field')).toEqual(result)
})

// 2 ** 53 and '9007199254740993' lie beyond the safe integers, where neighbouring whole numbers
// can no longer be told apart. For [3, 'x', 'y'] the error names index 1, as the first bad item
// ends the run.
test.each<[normalize: Normalize, value: unknown, message: string, details?: object]>([
  ...[0, '0', -1, '-1', 1.5, '1.5', '1e3', '１２', '1 2', '', true, null, 2 ** 53, '9007199254740993'].map(
    (value): [Normalize, unknown, string] => [normalizePositiveInteger, value, 'field 必须为正整数'],
  ),
  [normalizeOptionalPositiveInteger, '  ', 'field 必须为正整数'],
  [normalizePositiveIntegerArray, 3, 'field 必须为正整数数组'],
  [normalizePositiveIntegerArray, [3, 'x', 'y'], 'field 必须为正整数数组', { index: 1, received: 'x' }],
  [normalizeStringArray, ['a', 5], 'field 必须为字符串数组', { index: 1, received: 5 }],
  [normalizeStringField, '  ', 'field 必须为字符串'],
  [normalizeOptionalStringField, 5, 'field 必须为字符串'],
  ...['  ', 'yes', 1, 0].map((value): [Normalize, unknown, string] => [
    normalizeBooleanField,
    value,
    'field 必须为布尔值',
  ]),
  [normalizeAmountText, true, 'field 金额格式不正确', { received: true }],
])('%o refuses %j', (normalize, value, message, details = {}) => {
  // The field name is in the details of every refusal; a row lists only what comes on top.
  expect(() => normalize(value, 'field')).toThrow(
    expect.objectContaining({
      code: 'VALIDATION_ERROR',
      exitCode: 2,
      message,
      details: { field: 'field', ...details },
    }),
  )
})
