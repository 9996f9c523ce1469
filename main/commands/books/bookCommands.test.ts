/*
 * Checks the books, from subject balances and detail ledger to journal and auxiliary books, on
 * vouchers stored directly in a test database. The hook creates a ledger that starts in March 2026
 * and adds two child subjects of 1122. `book` stores a voucher with 2202 as its other side, and
 * `read` runs a command for April unless a test gives other dates. Amounts are cents, with debits
 * positive and credits negative, and `figures` reduces a balance row to four such numbers.
 */
import type { DatabaseSync } from 'node:sqlite'
import { beforeEach, describe, expect, test } from 'vitest'
import type { BalanceAmounts, DetailLedgerResult } from '../../../shared/contracts/requests/book.ts'
import { createTestLedger, runCommand } from '../../../test/support/books.ts'
import { createTestContext } from '../../../test/support/commandContext.ts'
import {
  type StoredEntry,
  storeAuxiliaryItem,
  storeOpeningRows,
  storeVoucher,
} from '../../../test/support/features/storedVouchers.ts'
import { openTestDatabase } from '../../../test/support/testDatabase.ts'
import type { Command, CommandContext } from '../framework/types.ts'
import {
  getAuxiliaryBalancesCommand,
  getAuxiliaryDetailCommand,
  getDetailLedgerCommand,
  getJournalCommand,
  listSubjectBalancesCommand,
} from './bookCommands.ts'

let db: DatabaseSync
let admin: CommandContext
let ledgerId: number

beforeEach(async () => {
  db = openTestDatabase()
  admin = createTestContext({ db, isAdmin: true })
  ledgerId = await createTestLedger(admin, { startPeriod: '2026-03' })
  const insert = db.prepare(
    `INSERT INTO subjects (ledger_id, code, name, parent_code, category, balance_direction, level)
     VALUES (?, ?, ?, ?, 'asset', ?, 2)`,
  )
  insert.run(ledgerId, '112201', 'North 客户', '1122', 1)
  // This child has no parent code and the opposite balance direction, yet the first test expects
  // its figures within 1122.
  insert.run(ledgerId, '112202', '南方客户', null, -1)
})

/**
 * April has no 31st, so the default end date also shows that such a day is accepted and still
 * takes in April 30.
 */
const read = <Data>(command: Command<Data>, fields: object = {}) =>
  runCommand(admin, command, { ledgerId, startDate: '2026-04-01', endDate: '2026-04-31', ...fields })

/** Against 2202, so that the voucher balances. */
const book = (date: string, entry: StoredEntry, options?: Parameters<typeof storeVoucher>[4]) =>
  storeVoucher(db, ledgerId, date, [entry, ['2202', -entry[1]]], options)

/** Opening, debits, credits, ending; balances as debit less credit. */
const figures = (row: BalanceAmounts) => [
  row.opening_debit_amount - row.opening_credit_amount,
  row.period_debit_amount,
  row.period_credit_amount,
  row.ending_debit_amount - row.ending_credit_amount,
]

const balancesOf = ({ rows }: DetailLedgerResult) =>
  rows.map((row) => `${row.balance_side} ${row.balance_amount}`)

/** The balance book by code. Each of its rows is checked against the subject's detail ledger on the way. */
async function readBalances(fields: object = {}): Promise<Record<string, number[]>> {
  // Inside this function `book` is the list of rows and hides the helper of the same name.
  const book = await read(listSubjectBalancesCommand, fields)
  for (const row of book) {
    const { rows } = await read(getDetailLedgerCommand, { ...fields, subjectCode: row.subject_code })
    // Turns side and amount back into one signed number; a flat line has amount 0, so its sign
    // does not matter.
    const net = rows.map((line) => (line.balance_side === 'credit' ? -1 : 1) * line.balance_amount)
    const sum = (side: 'debit_amount' | 'credit_amount') => rows.reduce((all, line) => all + line[side], 0)
    // The first line of a detail ledger holds the opening balance and the last one the ending
    // balance, while the opening line must add nothing to the debit and credit sums.
    expect([net[0], sum('debit_amount'), sum('credit_amount'), net.at(-1)]).toEqual(figures(row))
  }
  return Object.fromEntries(book.map((row) => [row.subject_code, figures(row)]))
}

describe('balances and detail ledger', () => {
  test('a parent holds its own figures and those of its children, whichever way they are turned', async () => {
    // For 1122 the opening is its own 5, less 300 for 112202, plus 100 booked to 112201 in March:
    // -195. April adds 20 and takes 7, which ends at -182.
    storeOpeningRows(db, ledgerId, '2026-03', [
      ['1122', 5],
      ['112202', -300],
    ])
    book('2026-03-31', ['112201', 100])
    book('2026-04-01', ['112201', 20])
    book('2026-04-30', ['112202', -7])
    // This voucher lies after the range and the next one in another ledger; 9000 would stand out
    // in any figure it reached.
    book('2026-05-01', ['112201', 9000])
    storeVoucher(db, await createTestLedger(admin), '2026-04-02', [['1122', 9000]])
    expect(await readBalances()).toEqual({
      1122: [-195, 20, 7, -182],
      112201: [100, 20, 0, 120],
      112202: [-300, 0, 7, -307],
      2202: [-100, 7, 20, -113],
    })
    // The keyword runs from the end of the code 112201 into the name North, in another case and
    // with blanks around it.
    expect(await read(listSubjectBalancesCommand, { keyword: ' 01 nORTH ' })).toMatchObject([
      { subject_code: '112201', subject_name: 'North 客户', level: 2, is_leaf: 1 },
    ])
    const all = await read(listSubjectBalancesCommand, { includeZeroBalance: true })
    expect(all).toHaveLength(db.prepare('SELECT 1 FROM subjects WHERE ledger_id = ?').all(ledgerId).length)
    expect(all.find((row) => row.subject_code === '1122')).toMatchObject({
      is_leaf: 0,
      ending_credit_amount: 182,
    })
  })

  // The opening row of March counts as opening even when the range starts in January. A range that
  // ends on March 1 still shows it without the voucher of March 2, and one that ends in February
  // has no row for 1001.
  test.each([
    ['2026-01-01', '2026-12-31', [50, 8, 0, 58]],
    ['2026-01-01', '2026-03-01', [50, 0, 0, 50]],
    ['2026-01-01', '2026-02-28', undefined],
  ])('from %s to %s, in a ledger begun in March', async (startDate, endDate, expected) => {
    storeOpeningRows(db, ledgerId, '2026-03', [['1001', 50]])
    book('2026-03-02', ['1001', 8])
    expect((await readBalances({ startDate, endDate }))[1001]).toEqual(expected)
  })

  test('January rows replace the history of their subjects, and no voucher counts by half', async () => {
    book('2026-05-01', ['1001', 40])
    // Both sides fall on 2202 and cancel out, so its balance stays at -40.
    book('2026-06-01', ['2202', 40])
    // In the February query the January row for 2202 replaces one side of this voucher, so the
    // other side is left out too: 1405 opens at 2, not 5. The query that starts in December counts
    // both sides, and 1405 gets 3 + 2 = 5.
    book('2026-12-01', ['1405', 3], { status: 1 })
    storeOpeningRows(db, ledgerId, '2027-01', [
      ['1001', 41],
      ['2202', -41],
    ])
    book('2027-01-05', ['1405', 2], { status: 0 })
    const includeUnpostedVouchers = true
    expect(
      await readBalances({ startDate: '2027-02-01', endDate: '2027-02-28', includeUnpostedVouchers }),
    ).toEqual({ 1001: [41, 0, 0, 41], 1405: [2, 0, 0, 2], 2202: [-43, 0, 0, -43] })
    expect(
      await readBalances({ startDate: '2026-12-01', endDate: '2027-01-31', includeUnpostedVouchers }),
    ).toEqual({ 1001: [40, 0, 0, 40], 1405: [0, 5, 0, 5], 2202: [-40, 0, 5, -45] })
  })

  test('a figure too large to be exact is refused, a sum on the way to a small one is not', async () => {
    const large = Number.MAX_SAFE_INTEGER
    // The four amounts add up to 1, though the first two together exceed the largest exact
    // integer. April needs only the net opening of 1; a range with March in it must show the debit
    // total itself and is refused.
    for (const cents of [large, large, -large, 1 - large]) book('2026-03-05', ['1001', cents])
    expect((await readBalances())[1001]).toEqual([1, 0, 0, 1])
    for (const command of [listSubjectBalancesCommand, getDetailLedgerCommand] as Command[]) {
      const inMarch = read(command, { startDate: '2026-03-01', subjectCode: '1001' })
      await expect(inMarch).rejects.toThrow('金额合计超出可精确计算的范围')
    }
  })
})

describe('journal', () => {
  test('lists by date, with 记 first, then by word and number', async () => {
    // The words are booked out of order under one number, so neither insertion order nor the
    // number can produce the expected list. After 记 the words follow their character codes.
    for (const word of ['转', '收', '记', '结', '付']) book('2026-04-02', ['1001', 1], { word, number: 9 })
    book('2026-04-02', ['1001', 1], { number: 2 })
    book('2026-04-01', ['1001', 1], { word: '转' })
    // Ending the range at 1001 leaves out the 2202 side, so each voucher gives one row.
    const rows = await read(getJournalCommand, { subjectCodeEnd: '1001' })
    expect(rows.map((row) => row.voucher_word + row.voucher_number).join()).toBe(
      '转7,记2,记9,付9,收9,结9,转9',
    )
  })

  // Status 2 is listed by default, 0 and 1 only when the flag is the boolean true, and 3 in
  // neither case. The end of the code range is exact: 1122 does not take in 112201.
  test.each([
    [{}, '1122 112201 gone'],
    [{ includeUnpostedVouchers: 'true' }, '1122 112201 gone'],
    [{ includeUnpostedVouchers: true }, '1122 112201 gone 1001 1002'],
    [{ subjectCodeStart: ' 1122 ', subjectCodeEnd: 1122 }, '1122'],
  ])('with %o', async (fields, codes) => {
    for (const [status, entryCodes] of [
      [2, '1122 112201 gone'],
      [0, '1001'],
      [1, '1002'],
      [3, '1405'],
    ] as const) {
      const entries = entryCodes.split(' ').map((code): StoredEntry => [code, 1])
      storeVoucher(db, ledgerId, '2026-04-01', entries, { status })
    }
    const rows = await read(getJournalCommand, fields)
    expect(rows.map((row) => row.subject_code).join(' ')).toBe(codes)
    // The code `gone` has no subject, so the journal shows the code in place of a name.
    expect(rows.map((row) => row.subject_name)).toContain(codes.includes('gone') ? 'gone' : '应收账款')
  })
})

test('an entry counts for the item it names, else for the only custom item of its subject', async () => {
  // Item B is the only custom item of 112201 and 112202, but 1405 has C as well. The 9000 booked
  // to 1405 without an item therefore counts for neither.
  const sole = storeAuxiliaryItem(db, ledgerId, { code: 'B', linkedTo: ['112201', '112202', '1405'] })
  storeAuxiliaryItem(db, ledgerId, { code: 'C', linkedTo: ['1405'] })
  const customer = storeAuxiliaryItem(db, ledgerId, { category: 'customer', code: 'A' })
  const supplier = storeAuxiliaryItem(db, ledgerId, { category: 'supplier', code: 'A' })
  // The opening row names no item and stays out of the auxiliary book: item B opens at 13 - 3 =
  // 10, from the March vouchers alone.
  storeOpeningRows(db, ledgerId, '2026-03', [['112201', 9000]])
  book('2026-03-01', ['112201', 13])
  book('2026-03-02', ['112201', -3])
  book('2026-04-03', ['112201', 1, customer])
  book('2026-04-02', ['112201', 2, supplier])
  book('2026-04-04', ['112201', 4, sole])
  book('2026-04-05', ['112202', -14])
  book('2026-04-06', ['112202', -1])
  book('2026-04-07', ['1405', 9000])

  const rows = await read(getAuxiliaryBalancesCommand)
  expect(rows.map((row) => [row.subject_code, row.auxiliary_item_id, ...figures(row)])).toEqual([
    ['112201', supplier, 0, 2, 0, 2],
    ['112201', customer, 0, 1, 0, 1],
    ['112201', sole, 10, 4, 0, 14],
    ['112202', sole, 0, 0, 15, -15],
  ])
  expect(await read(getAuxiliaryBalancesCommand, { subjectCodeStart: '112202' })).toEqual(rows.slice(3))

  const ids = { ledgerId: String(ledgerId), auxiliaryItemId: String(sole) }
  // Asking for 1122 takes in both children: 10 at the opening, 14 after the 4, then 0 and -1
  // through 112202.
  const detail = await read(getAuxiliaryDetailCommand, { ...ids, subjectCode: '1122' })
  expect(detail.auxiliary).toEqual({ id: sole, category: 'custom', code: 'B', name: '项目B' })
  expect(balancesOf(detail)).toEqual(['debit 10', 'debit 14', 'flat 0', 'credit 1'])
  const ofCustomer = await read(getAuxiliaryDetailCommand, { subjectCode: '1122', auxiliaryItemId: customer })
  expect(balancesOf(ofCustomer)).toEqual(['flat 0', 'debit 1'])
})

// In the first case the bad date is reported although ledger 99 does not exist either. A blank
// before 1001 is not trimmed, so that subject is not found.
test.each<[string, Command, object]>([
  ['开始日期格式应为 YYYY-MM-DD', listSubjectBalancesCommand, { startDate: '2026-13-01', ledgerId: 99 }],
  ['结束日期格式应为 YYYY-MM-DD', getDetailLedgerCommand, { endDate: undefined }],
  ['开始日期不能晚于结束日期', getDetailLedgerCommand, { startDate: '2026-05-01' }],
  ['startDate格式应为 YYYY-MM-DD', getJournalCommand, { startDate: 20260401 }],
  ['startDate cannot be later than endDate', getAuxiliaryBalancesCommand, { startDate: '2026-05-01' }],
  ['账套不存在', getJournalCommand, { ledgerId: 'one' }],
  ['科目不存在', getDetailLedgerCommand, { subjectCode: ' 1001' }],
  ['subject not found', getAuxiliaryDetailCommand, {}],
  ['auxiliary item not found', getAuxiliaryDetailCommand, { subjectCode: '1001', auxiliaryItemId: 1 }],
])('refuses: %s', async (message, command, fields) => {
  // The item is stored in another ledger, so asking for it from this one must fail as if it did
  // not exist.
  storeAuxiliaryItem(db, await createTestLedger(admin), { code: 'of another client' })
  await expect(read(command, fields)).rejects.toThrow(`INTERNAL_ERROR ${message}`)
})

test('a grant to the ledger is all that a reader needs', async () => {
  const query = { ledgerId, startDate: '2026-04-01', endDate: '2026-04-30' }
  const granted = await getJournalCommand(createTestContext({ db, ledgerIds: [ledgerId] }), query)
  const stranger = await getJournalCommand(createTestContext({ db }), query)
  expect([granted.status, stranger.error?.code]).toEqual(['success', 'UNAUTHORIZED'])
})
