/*
 * Checks the sheet's arithmetic and search without a page. Each case types its texts into the same
 * small balanced sheet and compares the sums, the reason a save would be refused and the first
 * changed row; further cases filter the rows and pick the one Enter leads to.
 */
import { expect, test } from 'vitest'
import {
  type AmountSide,
  filterRows,
  findAmountFault,
  findFirstChange,
  findWantedRow,
  openSheet,
  typeAmount,
} from './openingSheet.ts'

const UNBALANCED = '借贷合计不平衡，无法保存'
const INVALID = '存在金额格式不正确的行'

/** 1001 holds 12.50 in debit, 4001 the same in credit, 1002 nothing. */
const SHEET = openSheet([
  toBalance('1001', 'Cash', 1250, 0),
  toBalance('1002', '银行存款', 0, 0),
  toBalance('4001', '实收资本', 0, 1250),
])

test.each<{
  typed: [code: string, side: AmountSide, text: string][]
  debit: bigint
  credit?: bigint
  /**
   * A case without a fault or a changed row expects that there is none; it does not skip the
   * check.
   */
  fault?: string
  changed?: string
}>([
  { typed: [], debit: 1250n },
  { typed: [['1001', 'debit', '12.5']], debit: 1250n },
  { typed: [['1001', 'debit', ' 12.50 ']], debit: 1250n },
  { typed: [['1002', 'debit', '.5']], debit: 1300n, fault: UNBALANCED, changed: '1002' },
  { typed: [['1002', 'debit', '3。5']], debit: 1600n, fault: UNBALANCED, changed: '1002' },
  { typed: [['1002', 'debit', '.']], debit: 1250n, fault: INVALID, changed: '1002' },
  { typed: [['1002', 'debit', '12.345']], debit: 1250n, fault: INVALID, changed: '1002' },
  { typed: [['1002', 'credit', '-1']], debit: 1250n, fault: INVALID, changed: '1002' },
  { typed: [['1002', 'credit', '1,000']], debit: 1250n, fault: INVALID, changed: '1002' },
  // An amount empties the other side; an emptied field leaves it alone.
  { typed: [['1001', 'credit', '5']], debit: 0n, credit: 1750n, fault: UNBALANCED, changed: '1001' },
  { typed: [['1001', 'credit', '']], debit: 1250n },
  {
    typed: [
      ['4001', 'credit', '20'],
      ['1002', 'debit', '7.5'],
    ],
    debit: 2000n,
    credit: 2000n,
    changed: '1002',
  },
  // One digit too many, taken back again, leaves no trace in the sums.
  {
    typed: [
      ['1002', 'debit', '123456789012345678901'],
      ['1002', 'debit', ''],
    ],
    debit: 1250n,
  },
])('after $typed the sheet adds up', ({ typed, debit, credit = 1250n, fault, changed }) => {
  // Typing answers a new sheet and leaves SHEET as it was, so no case sees the texts of another.
  const sheet = typed.reduce((last, change) => typeAmount(last, ...change), SHEET)
  // 5 typed in the credit of 1001 takes its 1250 out of the debit, leaving 0, and makes the credit
  // 1250 + 500 = 1750.
  expect(sheet.totals).toMatchObject({ debitCents: debit, creditCents: credit })
  expect(findAmountFault(sheet)).toBe(fault)
  // The first change goes by the order of the rows, not of typing: 4001 is typed before 1002, yet
  // 1002 is named.
  expect(findFirstChange(sheet)?.code).toBe(changed)
})

test.each([
  { keyword: ' ', found: ['1001', '1002', '4001'] },
  { keyword: '100', found: ['1001', '1002'] },
  { keyword: 'CASH', found: ['1001'] },
  { keyword: ' 存款 ', found: ['1002'] },
])('"$keyword" finds $found', ({ keyword, found }) => {
  expect(filterRows(SHEET.rows, keyword).map(({ code }) => code)).toEqual(found)
})

test('Enter leads to the subject whose code was typed, not to one that only holds it', () => {
  const rows = openSheet([
    toBalance('112202', '乙公司', 0, 0),
    toBalance('2202', '应付账款', 0, 0),
    toBalance('220201', '甲公司', 0, 0),
  ]).rows
  // " 2202" finds all three rows, and the second is the first whose code starts with it. No code
  // starts with 公司, so the search falls back on the first row found, as it does for an empty
  // keyword.
  expect([' 2202', '公司', ''].map((keyword) => findWantedRow(filterRows(rows, keyword), keyword))).toEqual([
    1, 0, 0,
  ])
})

/**
 * Amounts are in cents. Each subject gets the debit direction, even 4001, because neither the sums
 * nor the search read it.
 */
function toBalance(code: string, name: string, debitCents: number, creditCents: number) {
  return {
    subject_code: code,
    subject_name: name,
    balance_direction: 1,
    debit_amount: debitCents,
    credit_amount: creditCents,
  }
}
