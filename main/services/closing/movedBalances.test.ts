/*
 * Runs followMovedBalances over a table of year-end changes, three rows at a time. Each case turns
 * its triples into January rows, fills the gaps in the answer with the new year ends, and compares
 * the result with the openings expected. The table holds plain numbers, which become big integers
 * only for the call.
 */
import { expect, test } from 'vitest'
import { followMovedBalances } from './movedBalances.ts'

type Amounts = readonly [parent: number, first: number, second: number]

// What the old year ended with, what January has instead, and what the old year ends with now.
test.each<[string, Amounts, Amounts, Amounts, Amounts | 'as they are']>([
  ['the old year is put right too', [0, 100, 0], [0, 0, 100], [0, 0, 100], 'as they are'],
  ['a part was moved, and more is put right', [0, 100, 0], [0, 40, 60], [0, 0, 100], 'as they are'],
  ['a payment finds what January has left', [0, 800, 0], [0, 500, 300], [0, 300, 0], [0, 0, 300]],
  ['a payment finds nothing left', [0, 100, 0], [0, 0, 100], [0, 30, 0], 'as they are'],
  ['or less than it takes', [0, 100, 0], [0, 40, 60], [0, 20, 0], 'as they are'],
  ['so do the payments of two that gave', [50, 100, 0], [0, 0, 150], [40, 80, 0], 'as they are'],
  ['an invoice stays where it was booked', [0, 100, 0], [0, 0, 100], [0, 130, 0], [0, 30, 100]],
  ['a moved debt is paid', [0, -100, 0], [0, 0, -100], [0, -30, 0], 'as they are'],
  ['one of two receivers pays', [200, 0, 0], [0, 100, 100], [200, -60, 0], [0, 40, 100]],
  ['and then gets an invoice', [200, -60, 0], [0, 40, 100], [200, -30, 0], [0, 70, 100]],
  ['a receiver pays more than it owes', [100, 0, 0], [60, 40, 0], [100, -50, 0], [60, -10, 0]],
  ['a payment was moved, and an invoice comes', [80, 0, 0], [100, -20, 0], [110, 0, 0], [130, -20, 0]],
  ['a payment might be of either receiver', [200, 0, 0], [0, 100, 100], [140, 0, 0], 'as they are'],
  ['nobody can tell who gave', [0, 100, -100], [0, 0, 0], [0, 40, -100], 'as they are'],
  ['a moved invoice is taken back', [120, 0, 0], [100, 20, 0], [100, 0, 0], 'as they are'],
  ['and posted again', [100, 0, 0], [100, 20, 0], [120, 0, 0], 'as they are'],
  ['of two that were taken back one is posted again', [0, 0, 0], [0, 120, 0], [100, 0, 0], 'as they are'],
  ['meanwhile a subject that was not typed is paid', [100, 0, 0], [100, 20, 0], [70, 0, 0], [70, 20, 0]],
  ['nothing was typed, and a voucher moves a balance', [100, 40, 5], [100, 40, 5], [60, 80, 5], [60, 80, 5]],
])('%s', (_name, formerEnds, openings, ends, expected) => {
  // The place in a triple becomes the last digit of the code, so the rows are 122100, 122101 and
  // 122102.
  const rows = openings.map((opening, index) => ({
    subjectCode: `12210${index}`,
    opening: BigInt(opening),
    formerEnd: BigInt(formerEnds[index]!),
    end: BigInt(ends[index]!),
  }))
  // In the case where a payment finds what January has left, the second row gives 500 + 300 - 800
  // = 0, and the third keeps its 300.
  const followed = followMovedBalances(rows)
  // A row that is absent from the answer was not typed and is carried anew, so it opens with its
  // new end. Where nothing was typed the answer is empty, and the result is simply the ends.
  const result = rows.map(({ subjectCode, end }) => Number(followed.get(subjectCode) ?? end))
  expect(result).toEqual(expected === 'as they are' ? openings : expected)
})
