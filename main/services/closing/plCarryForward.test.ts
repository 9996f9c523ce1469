/*
 * Exercises the profit and loss carry-forward through its commands, on books that are opened
 * afresh for each test. Vouchers are booked first, then a preview, an execution or a close is run,
 * and the lines, statuses or refusals are compared. The tests follow the voucher from draft to
 * posted, since its status decides whether it may be replaced and whether the month can close. The
 * last one takes the sums to the limits of numbers and of the database.
 */
import { beforeEach, expect, test } from 'vitest'
import { type ClosingBooks, openClosingBooks } from '../../../test/support/features/closingBooks.ts'
import {
  closePeriodCommand,
  executeCarryForwardCommand,
  previewCarryForwardCommand,
} from '../../commands/closing/periodCommands.ts'
import { writeSystemSetting } from '../settings/systemSettings.ts'

const period = '2028-02'
/**
 * Booked amounts are debit less credit in whole units, while previews answer in cents: this sale
 * shows up as 500 on 6001.
 */
const SALE = { 1122: 5, 6001: -5 }
const TOO_LARGE = 'INTERNAL_ERROR 金额合计超出可精确计算的范围'

/**
 * Not a constant, because a test may open books of another standard in place of the default ones.
 */
let books: ClosingBooks

beforeEach(async () => {
  books = await openClosingBooks({ startPeriod: period })
})

const preview = (fields = {}) => books.run(previewCarryForwardCommand, { period, ...fields })
const execute = () => books.run(executeCarryForwardCommand, { period })

async function readLines(fields = {}): Promise<string[]> {
  const { entries } = await preview(fields)
  // Subject code, debit and credit in cents.
  return entries.map((line) => `${line.subjectCode} ${line.debitAmount} ${line.creditAmount}`)
}

test('each source is emptied, and a target takes expenses and income in two lines', async () => {
  await books.book({ 6602: 3, 6601: 1, 6051: -2, 6001: -5, 1122: 3 })
  await books.book({ 6601: -1, 1122: 1 })
  // 6601 nets to zero over the two vouchers and gets no line. The expense of 300 and the income of
  // 500 + 200 reach 4103 separately instead of as one net credit of 400.
  expect(await readLines()).toEqual(['6001 500 0', '6051 200 0', '6602 0 300', '4103 300 0', '4103 0 700'])
  const shown = await preview()
  expect(shown).toMatchObject({
    voucherDate: '2028-02-29',
    canExecute: true,
    totalDebit: 1000,
    totalCredit: 1000,
  })
  expect(shown.entries.at(-1)).toMatchObject({ summary: '期末损益结转', subjectName: '本年利润' })
  expect(shown).not.toHaveProperty('blockedReason')
})

test('restricted and unrestricted results go into their own net assets', async () => {
  books = await openClosingBooks({ startPeriod: period, standard: 'npo' })
  await books.book({ 410102: -2, 420101: -5, 2202: 7 })
  // 2202 only balances the booking: it is no source of the result and is left out.
  expect(await readLines()).toEqual(['410102 200 0', '420101 500 0', '3101 0 500', '3102 0 200'])
})

test('unposted vouchers count when asked for, deleted ones never', async () => {
  await books.book({ 1122: 1, 6001: -1 }, { status: 0 })
  await books.book({ 1122: 2, 6001: -2 }, { status: 1 })
  await books.act('delete', await books.book({ 1122: 4, 6001: -4 }, { status: 0 }))
  // The draft and the audited sale add up to 100 + 200 cents. The deleted one would have made it
  // 700.
  expect(await readLines({ includeUnpostedVouchers: ' TRUE ' })).toEqual(['6001 300 0', '4103 0 300'])
  // Without the option only posted vouchers count, and this month has none.
  expect(await books.refuse(executeCarryForwardCommand, { period })).toContain('当前期间无可结转的损益金额')
})

test('an execution replaces the drafts, and counts its own word alone once they are gone', async () => {
  await books.book(SALE)
  await books.book(SALE)
  const deleted = await execute()
  await books.act('delete', deleted.voucherId)
  const draft = await execute()
  const byHand = await books.book(
    { 6001: 1, 4103: -1 },
    { isCarryForward: true, voucherWord: '结', status: 0 },
  )
  // Both drafts go, the one made by hand included, because they are found by their carry-forward
  // mark and status. The deleted voucher stays but does not hold its number, so this one is number
  // 1 again.
  const last = await execute()
  expect(last).toMatchObject({
    voucherNumber: 1,
    status: 0,
    removedDraftVoucherIds: [draft.voucherId, byHand],
  })
  expect((await preview()).existingVouchers).toEqual([
    { id: deleted.voucherId, voucherNumber: 1, voucherDate: '2028-02-29', status: 3 },
    { id: last.voucherId, voucherNumber: 1, voucherDate: '2028-02-29', status: 0 },
  ])
  expect(books.readLogs('plCarryForward').at(-1)).toEqual({
    event: `execute voucher ${last.voucherId}`,
    details: { period, after: last },
  })
})

test('each step of the voucher changes what the close and a second run are told', async () => {
  const refuseClose = () => books.refuse(closePeriodCommand, { period })
  await books.book(SALE)
  await books.act('delete', (await execute()).voucherId)
  // A deleted carry-forward counts as none at all, hence the same words as if it had never been
  // executed.
  expect(await refuseClose()).toBe('INTERNAL_ERROR 当前期间尚未执行损益结转，不能结账')
  const { voucherId } = await execute()
  expect(await refuseClose()).toContain('当前期间损益结转凭证尚未审核、记账，不能结账')
  await books.act('audit', voucherId)
  expect(await refuseClose()).toContain('当前期间损益结转凭证尚未记账，不能结账')
  expect(await books.refuse(executeCarryForwardCommand, { period })).toContain(
    '已审核或已记账的损益结转凭证，禁止重跑',
  )
  await books.act('bookkeep', voucherId)
  // This takes the sale back, so the month nets to zero and nothing is required. The posted
  // voucher is reported as blocking all the same.
  await books.book({ 1122: -5, 6001: 5 })
  expect(await preview()).toMatchObject({
    required: false,
    blockedReason: '当前期间已存在已记账的损益结转凭证，禁止重跑',
  })
  // The month has a result again that the posted voucher does not cover, yet the close asks only
  // whether a posted one exists.
  await books.book({ 1122: 9, 6001: -9 })
  expect(await books.close(period)).toMatchObject({ nextPeriod: '2028-03' })
})

test('where one person may do everything, the voucher is posted at once', async () => {
  writeSystemSetting(books.db, 'allow_same_maker_auditor', '1')
  await books.book(SALE)
  const { voucherId } = await execute()
  expect(books.db.prepare('SELECT * FROM vouchers WHERE id = ?').get(voucherId)).toMatchObject({
    voucher_word: '结',
    is_carry_forward: 1,
    status: 2,
    creator_id: 1,
    auditor_id: 1,
    bookkeeper_id: 1,
  })
})

test('a closed period is previewed, and takes no voucher', async () => {
  await books.book(SALE, { status: 0 })
  // The sale is still a draft, so the close sees no result and asks for no carry-forward voucher.
  await books.close(period)
  const scope = { period, includeUnpostedVouchers: true }
  expect(await preview(scope)).toMatchObject({ canExecute: true })
  expect(await books.refuse(executeCarryForwardCommand, scope)).toContain('当前会计期间（2028-02）已结账')
})

test('sums are exact however much was moved, and refused where no number holds them', async () => {
  const voucherId = await books.book(SALE)
  const insert = books.db.prepare(
    'INSERT INTO voucher_entries (voucher_id, subject_code, debit_amount, credit_amount) VALUES (?, ?, ?, ?)',
  )
  // Amounts are in cents here and go straight into the table, past the checks of a booking.
  const add = (code: string, debit: number, credit: number) => insert.run(voucherId, code, debit, credit)
  const most = Number.MAX_SAFE_INTEGER
  for (const code of ['6001', '6001', '1122', '1122']) {
    add(code, most, 0)
    add(code, 0, most - 1)
  }
  // Each pair of entries leaves one cent of debit, two on 6001 in all, so its credit of 500
  // becomes 498. Either side alone is far beyond what a number holds exactly.
  expect(await readLines()).toEqual(['6001 498 0', '4103 0 498'])

  // Total debit is 498 from 6001 and most - 498 on 4103, which is exactly the largest safe
  // integer. One more cent on 6602 passes it.
  add('6602', most - 498, 0)
  expect(await preview()).toMatchObject({ totalDebit: most })
  expect(await execute()).toMatchObject({ voucherNumber: 1 })
  add('6602', 1, 0)
  expect(await books.refuse(previewCarryForwardCommand, { period })).toBe(TOO_LARGE)

  // 1122 is no part of the result. It is its balance at the year's end, most + 502, that cannot be
  // carried into January.
  add('1122', most, 0)
  expect(await books.refuse(closePeriodCommand, { period: '2028-12' })).toBe(TOO_LARGE)
  // Beyond 64 bits the database gives up first.
  for (let count = 0; count < 1024; count++) add('1122', most, 0)
  // 1024 times the largest safe integer is just short of 2 to the 63rd, and the entries before
  // them take the sum past it. The refusal reads the same as for the smaller excess.
  expect(await books.refuse(closePeriodCommand, { period: '2028-12' })).toBe(TOO_LARGE)
})
