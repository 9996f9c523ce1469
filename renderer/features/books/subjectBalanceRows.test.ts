/*
 * Checks the subtotals and the grand total that are added to the rows of a subject balance. A
 * small chart and a table of signed amounts are turned into full answer rows, and the display rows
 * are then reduced to short texts for comparison. Each case therefore states only the balances
 * that matter to it.
 */
import { expect, test } from 'vitest'
import type { SubjectBalanceRow, SubjectCodeRange } from '../../../shared/contracts/requests/book.ts'
import { BALANCE_FIELDS } from './screen/bookColumns.ts'
import { buildSubjectBalanceDisplayRows } from './subjectBalanceRows.ts'

const CATEGORIES: Record<string, string> = {
  1: 'asset',
  2: 'liability',
  3: 'net_assets',
  4: 'equity',
  5: 'cost',
}
const CODES = ['1001', '1122', '112201', '112202', '1602', '2202', '3101', '4001', '5001']
/**
 * No subject names its parent here, so 112201 belongs under 1122 by its code alone.
 */
const CHART = CODES.map((code) => ({ code, parent_code: null, category: CATEGORIES[code[0]!]! }))

/** Each row of the answer by its code: opening (debit less credit), debits, credits. */
function display(
  book: Record<string, number[]>,
  range: SubjectCodeRange = {},
  standard: 'enterprise' | 'npo' = 'enterprise',
) {
  const answer = CHART.flatMap(({ code, category }): SubjectBalanceRow[] => {
    // A subject without amounts gives no row but stays in the chart, which the case of a parent
    // without a row depends on.
    if (!book[code]) return []
    const [opening = 0, debit = 0, credit = 0] = book[code]
    // The sign picks the side: 4001 with -4, 0 and 5 ends at -9, which becomes a credit of 9 and a
    // debit of 0.
    const ending = opening + debit - credit
    const subject = { subject_code: code, subject_name: code, category, balance_direction: 1, level: 1 }
    return [
      {
        ...subject,
        is_leaf: code === '1122' ? 0 : 1,
        opening_debit_amount: Math.max(0, opening),
        opening_credit_amount: Math.max(0, -opening),
        period_debit_amount: debit,
        period_credit_amount: credit,
        ending_debit_amount: Math.max(0, ending),
        ending_credit_amount: Math.max(0, -ending),
      },
    ]
  })
  return buildSubjectBalanceDisplayRows(answer, { chart: CHART, standard, range }).map((row) =>
    row.rowType === 'data'
      ? row.subject_code
      : `${row.subject_name} ${BALANCE_FIELDS.map((field) => row[field])}`,
  )
}

test('subtotals follow their categories, and debit and credit balances are not netted', () => {
  const book = { 1001: [9], 1602: [-2], 3101: [-3], 4001: [-4, 0, 5], 5001: [0, 5] }
  // The total adds each side by itself: opening credits are 2 + 3 + 4 = 9, and ending debits 9 + 5
  // = 14.
  const [assets, total] = ['资产合计 9,2,0,0,9,2', '借贷总计 9,9,5,5,14,14']
  expect(display(book)).toEqual([
    '1001',
    '1602',
    assets,
    '3101',
    '4001',
    '所有者权益合计 0,4,0,5,0,9',
    '5001',
    total,
  ])
  // The standard decides whether equity or net assets get a subtotal. The other category, like
  // cost, goes without one but still counts in the total.
  expect(display(book, {}, 'npo')).toEqual([
    '1001',
    '1602',
    assets,
    '3101',
    '净资产合计 0,3,0,0,0,3',
    '4001',
    '5001',
    total,
  ])
})

// A parent adds to the total only what its children leave over: 10 beside a child of 4 adds 6. A
// parent without a row stands at 0, so a child of 4 leaves -4, a credit of 4. The range decides
// which rows count, but a child outside it is still deducted from its parent.
test.each<[string, Record<string, number[]>, SubjectCodeRange, string | undefined]>([
  ['only its children', { 1122: [3], 112201: [5], 112202: [-2], 2202: [-3] }, {}, '5,5,0,0,5,5'],
  ['a balance of its own', { 1122: [10, 1], 112201: [4], 2202: [-10, 0, 1] }, {}, '10,10,1,1,11,11'],
  ['no row, as it cancels its child', { 112201: [4] }, {}, '4,4,0,0,4,4'],
  [
    'its children outside the range',
    { 1122: [10], 112201: [4] },
    { subjectCodeEnd: ' 1122 ' },
    '6,0,0,0,6,0',
  ],
  ['itself outside the range', { 1122: [10], 112201: [4] }, { subjectCodeStart: '112201' }, '4,0,0,0,4,0'],
  [
    'nothing of its own, alone in the range',
    { 1122: [4], 112201: [4] },
    { subjectCodeEnd: '1122' },
    undefined,
  ],
])('the total beside a parent with %s', (_case, book, range, total) => {
  // An undefined total passes through the `&&` and so expects no total row at all.
  expect(display(book, range).find((row) => row.startsWith('借贷总计'))).toBe(total && `借贷总计 ${total}`)
})
