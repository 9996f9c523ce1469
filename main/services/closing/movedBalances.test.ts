import { expect, test } from 'vitest'
import { followMovedBalances } from './movedBalances.ts'

type Amounts = readonly [parent: number, first: number, second: number]

// What the old year ended with, what January was given instead, and what the old year ends with now.
test.each<[string, Amounts, Amounts, Amounts, Amounts | 'as they are']>([
  ['the old year is put right too', [0, 100, 0], [0, 0, 100], [0, 0, 100], [0, 0, 100]],
  ['a part was moved, and more is put right', [0, 100, 0], [0, 40, 60], [0, 0, 100], [0, 0, 100]],
  ['a payment comes off the receiver', [0, 100, 0], [0, 0, 100], [0, 30, 0], [0, 0, 30]],
  ['and no more than was moved', [0, 100, 0], [0, 40, 60], [0, 20, 0], [0, 20, 0]],
  ['so do the payments of two that gave', [50, 100, 0], [0, 0, 150], [40, 80, 0], [0, 0, 120]],
  ['an invoice stays where it was booked', [0, 100, 0], [0, 0, 100], [0, 130, 0], [0, 30, 100]],
  ['a debt is paid', [0, -100, 0], [0, 0, -100], [0, -30, 0], [0, 0, -30]],
  ['one of two receivers pays', [200, 0, 0], [0, 100, 100], [200, -60, 0], [0, 40, 100]],
  ['and then gets an invoice', [200, -60, 0], [0, 40, 100], [200, -30, 0], [0, 70, 100]],
  ['a payment might be of either receiver', [200, 0, 0], [0, 100, 100], [140, 0, 0], 'as they are'],
  ['nobody can tell who gave', [0, 100, -100], [0, 0, 0], [0, 40, -100], 'as they are'],
])('%s', (_name, closings, openings, changed, expected) => {
  const codes = ['1221', '122101', '122102']
  const typed = codes
    .map((subjectCode, index) => ({
      subjectCode,
      opening: BigInt(openings[index]!),
      closing: BigInt(closings[index]!),
    }))
    .filter(({ opening, closing }) => opening !== closing)
  const followed = followMovedBalances(
    typed,
    new Map(codes.map((code, index) => [code, BigInt(changed[index]!)])),
  )
  const result = codes.map((code, index) => Number(followed.get(code) ?? openings[index]))
  expect(result).toEqual(expected === 'as they are' ? openings : expected)
})
