/*
 * Checks the steps that turn the rows of a voucher grid into new rows: typing an amount,
 * completing a balance, carrying a summary down and following Enter. Whole grids go in and the
 * returned rows are compared, so no screen is needed. One case also expects the very same array
 * back when there is nothing to change.
 */
import { expect, test } from 'vitest'
import { createEmptyRow, padRows, type VoucherEntryGridRow } from './gridRow.ts'
import {
  autoBalance,
  computeTotals,
  inheritSummaryFromPreviousRow,
  moveOn,
  typeAmount,
} from './rowEditing.ts'

function grid(...rows: Partial<VoucherEntryGridRow>[]): VoucherEntryGridRow[] {
  return rows.map((row) => ({ ...createEmptyRow(), ...row }))
}

// A refused text keeps the old amount: "1.234" over "1.23" leaves "1.23". Emptying the debit
// spares a credit of 50, while typing 5 there clears it.
test.each([
  ['1.23', '', '1.234', '1.23', ''],
  ['1.23', '', '1.2', '1.2', ''],
  ['12', '', '12.', '12.', ''],
  ['', '', '.5', '', ''],
  ['5', '', '-5', '5', ''],
  ['', '', '１２', '', ''],
  ['12', '', '12。', '12.', ''],
  ['', '', '.', '0.', ''],
  ['', '', '1,234.56', '1234.56', ''],
  ['', '', ' 1，234 ', '1234', ''],
  ['', '', '500\t0', '', ''],
  ['1234', '', '1234,', '1234', ''],
  ['', '', '12,50', '', ''],
  ['5', '', ' ', '5', ''],
  ['', '50', '5', '5', ''],
  ['', '50', '', '', '50'],
  ['5', '', '', '', ''],
])(
  'a debit %j beside a credit %j, typed over with %j, reads %j and %j',
  (debit, credit, text, ...expected) => {
    const [row] = typeAmount(grid({ debit, credit }), 0, 'debit', text)
    expect([row!.debit, row!.credit]).toEqual(expected)
  },
)

test('"=" completes the side that is smaller, and only that one', () => {
  // The other rows hold 100.00 credit and 30.00 debit, so 70.00 is missing on the debit side.
  const rows = grid({ credit: '100' }, { debit: '30' }, {})
  expect(autoBalance(rows, 2, 'debit')[2]!.debit).toBe('70.00')
  // On the credit side the difference is -70.00, so the array itself comes back; toBe checks the
  // identity.
  expect(autoBalance(rows, 2, 'credit')).toBe(rows)
  // The row's own credit of 30 doesn't count: the full 100.00 is missing, and filling it in
  // empties that credit.
  expect(autoBalance(grid({ credit: '100' }, { credit: '30' }), 1, 'debit')[1]).toMatchObject({
    debit: '100.00',
    credit: '',
  })
  // An input method may type the sign itself.
  expect(typeAmount(rows, 2, 'debit', '=')[2]!.debit).toBe('70.00')
})

// Equal totals of zero don't count as balanced.
test.each([
  ['100', '100.00', { totalDebit: '100.00', totalCredit: '100.00', balanced: true }],
  ['0.1', '0.30', { totalDebit: '0.10', totalCredit: '0.30', balanced: false }],
  ['0', '0.00', { totalDebit: '0.00', totalCredit: '0.00', balanced: false }],
  ['', '', { totalDebit: '0.00', totalCredit: '0.00', balanced: false }],
])('a debit of %j and a credit of %j', (debit, credit, expected) => {
  expect(computeTotals(grid({ debit }, { credit }))).toEqual(expected)
})

// A summary of blanks counts as empty, but one that is carried down keeps its outer blanks. A
// debit or a subject text is enough to stop the carrying.
test.each([
  [{ summary: ' 收款 ' }, {}, ' 收款 '],
  [{ summary: ' 收款 ' }, { summary: ' ' }, ' 收款 '],
  [{ summary: ' ' }, {}, ''],
  [{ summary: '收款' }, { summary: '付款' }, '付款'],
  [{ summary: '收款' }, { debit: '5' }, ''],
  [{ summary: '收款' }, { subjectInput: '10' }, ''],
])('below %j, %j reads %j', (previous, row, summary) => {
  expect(inheritSummaryFromPreviousRow(grid(previous, row), 1)[1]!.summary).toBe(summary)
})

test('Enter leads through the cells of a row, and from the last one into the next row', () => {
  const rows = padRows(grid({ summary: '付款' }, { summary: '手续费', debit: '5' }))
  expect(moveOn(rows, { rowIndex: 0, column: 2 })).toEqual({ rows, focus: { rowIndex: 0, column: 3 } })

  const intoNext = moveOn(rows, { rowIndex: 1, column: 3 })
  expect(intoNext.focus).toEqual({ rowIndex: 2, column: 0 })
  // Row 2 was blank and takes the summary above; row 3 isn't reached and stays empty.
  expect(intoNext.rows.map((row) => row.summary)).toEqual(['付款', '手续费', '手续费', ''])

  // With the last of the four rows filled, Enter has to append a fifth.
  const full = intoNext.rows.with(3, { ...rows[3]!, summary: ' 税 ' })
  const added = moveOn(full, { rowIndex: 3, column: 3 })
  expect(added.focus).toEqual({ rowIndex: 4, column: 0 })
  expect(added.rows[4]).toMatchObject({ summary: ' 税 ', debit: '' })
})
