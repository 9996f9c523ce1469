/*
 * Pins which rows make a voucher, which message refuses it, and which date a new one gets. The
 * rows are built by hand or passed through typeAmount, then handed to checkVoucher with March 2026
 * as the period.
 */
import { expect, test } from 'vitest'
import { createEmptyRow, type VoucherEntryGridRow } from './grid/gridRow.ts'
import { typeAmount } from './grid/rowEditing.ts'
import { checkVoucher } from './voucherCheck.ts'
import { getDefaultVoucherDateForNewVoucher } from './voucherDate.ts'

const MARCH = { min: '2026-03-01', max: '2026-03-31' }

/**
 * Starts from an empty row, so a case names only the fields that matter to it.
 */
function entry(subjectCode: string, debit: string, credit: string): VoucherEntryGridRow {
  return { ...createEmptyRow(), subjectCode, debit, credit }
}

const EMPTY = createEmptyRow()
const DEBIT = entry('1002', '100', '')
const CREDIT = entry('6001', '', '100.00')

// The cases also fix the order of the checks: a date outside March is refused even with no rows.
// Row numbers count what is left after empty rows are dropped, so the third grid row is reported
// as 2.
test.each([
  ['2026-03-31', [EMPTY, DEBIT, entry('6601', '0.00', ''), CREDIT], [DEBIT, CREDIT]],
  ['2026-03-01', [entry('1002', '12.', ''), entry('6001', '', '12')], 2],
  ['2026-04-01', [], '凭证日期必须在当前会计期间内（2026-03-01 ~ 2026-03-31）'],
  ['', [DEBIT, CREDIT], '凭证日期必须在当前会计期间内（2026-03-01 ~ 2026-03-31）'],
  ['2026-03-31', [DEBIT], '至少需要两条有效分录'],
  ['2026-03-31', [entry('1', '0.00', ''), entry('2', '', '0')], '至少需要两条有效分录'],
  ['2026-03-31', [DEBIT, EMPTY, entry('', '', '100')], '第 2 行缺少会计科目'],
  ['2026-03-31', [DEBIT, entry('1', '5', '5')], '第 2 行借贷不能同时填写'],
  ['2026-03-31', [DEBIT, entry('1', '', '99.99')], '借贷不平衡，无法保存'],
])('a voucher of %s with %j', (date, rows, expected) => {
  const check = checkVoucher(date, rows, MARCH)
  // The type of the expectation picks the comparison: a message, a number of rows, or the exact
  // rows.
  if (typeof expected === 'string') expect(check).toEqual({ error: expected })
  else if (typeof expected === 'number') expect(check).toMatchObject({ rows: { length: expected } })
  else expect(check).toEqual({ rows: expected })
})

test('an entry whose amount was refused is not left out as an empty row, until its cell is emptied', () => {
  const refused = typeAmount([DEBIT, entry('6601', '', ''), CREDIT], 1, 'debit', '-888')
  expect(checkVoucher('2026-03-31', refused, MARCH)).toEqual({
    error: '第 2 行金额不能含“-”，请清空此格后重新输入',
  })
  // Emptying the cell clears the fault, and the row then drops out like an untouched one.
  const emptied = typeAmount(refused, 1, 'debit', '')
  expect(checkVoucher('2026-03-31', emptied, MARCH)).toEqual({ rows: [DEBIT, CREDIT] })
})

// The last in the list counts, not the latest: 2 March wins over 10 March.
test.each([
  ['last_voucher_date', ['2026-03-05', '2026-03-10', '2026-03-02'], '2026-03-02'],
  ['last_voucher_date', [], '2026-03-01'],
  ['period_start', ['2026-03-05'], '2026-03-01'],
] as const)('by %s, after vouchers of %j, the next is dated %s', (strategy, dates, expected) => {
  const vouchers = dates.map((voucher_date) => ({ voucher_date }))
  expect(getDefaultVoucherDateForNewVoucher('2026-03', vouchers, strategy)).toBe(expected)
})
