/*
 * Runs voucher creation and update against a test database and reads the stored rows back with
 * plain SQL. Entries are written in a compact line notation: toInputs turns it into request
 * entries, and listLines prints stored rows in nearly the same form, so a table row shows input
 * and outcome side by side. Database, admin context and ledger are shared variables that
 * beforeEach sets again for each test. Refusals, posting, number conflicts and updates are checked
 * through the two public functions only.
 */
import type { DatabaseSync } from 'node:sqlite'
import { beforeEach, expect, test } from 'vitest'
import type { VoucherEntryInput } from '../../../shared/contracts/requests/voucher.ts'
import { createTestLedger, saveTestVoucher } from '../../../test/support/books.ts'
import { createTestContext } from '../../../test/support/commandContext.ts'
import { openTestDatabase } from '../../../test/support/testDatabase.ts'
import type { CommandContext } from '../../commands/framework/types.ts'
import {
  createVoucherWithEntries,
  updateVoucherWithEntries,
  type VoucherCreateInput,
} from './voucherLifecycle.ts'

let db: DatabaseSync
let admin: CommandContext
let ledgerId: number

beforeEach(async () => {
  db = openTestDatabase()
  admin = createTestContext({ db, isAdmin: true })
  ledgerId = await createTestLedger(admin, { startPeriod: '2026-01' })
  // 660201 makes 6602 a parent, which the case of a subject that is not at the lowest level needs.
  // 6999 has no cash-flow rule, so cash booked against it must name its item by hand.
  db.prepare(
    `INSERT INTO subjects (ledger_id, code, name, category, balance_direction, level)
     VALUES (:ledgerId, '6999', '其他', 'profit_loss', 1, 1), (:ledgerId, '660201', '办公费', 'profit_loss', 1, 2)`,
  ).run({ ledgerId })
})

/**
 * The given fields are spread last and so win over the defaults, for example a period and date in
 * February.
 */
function create(lines: string, fields: Partial<VoucherCreateInput> = {}) {
  return createVoucherWithEntries(db, {
    ledgerId,
    period: '2026-01',
    voucherDate: '2026-01-15',
    entries: toInputs(lines),
    creatorId: admin.actor!.id,
    allowSameMakerAuditor: false,
    ...fields,
  })
}

/** Lines of subject, debit, credit and cash-flow item, "-" for nothing: "1001 5 - CF02 | 6999 - 5". */
function toInputs(lines: string): VoucherEntryInput[] {
  // "1001 5 - CF02" becomes subject 1001, debit "5", an empty credit and the id of CF02. Amounts
  // stay text, so that the code under test does the parsing, and a missing fourth word gives a
  // null item.
  return lines.split('|').map((line) => {
    const [subjectCode = '', debitAmount = '', creditAmount = '', item = ''] = line
      .trim()
      .split(' ')
      .map((field) => (field === '-' ? '' : field))
    return {
      summary: '',
      subjectCode,
      debitAmount,
      creditAmount,
      cashFlowItemId: item ? findItemId(item) : null,
    }
  })
}

function findItemId(code: string): number {
  // Several ledgers can hold the same code. The order makes get() return the one of the lowest
  // ledger id.
  const query = db.prepare('SELECT id FROM cash_flow_items WHERE code = ? ORDER BY ledger_id')
  return query.get(code)!.id as number
}

/** In the same form, amounts in cents. */
function listLines(voucherId: number): string {
  // Object.values follows the order of the selected columns, so a line reads row, subject, debit,
  // credit, item. The left join keeps entries without an item, which show "-".
  const rows = db
    .prepare(
      `SELECT row_order, subject_code, debit_amount, credit_amount, coalesce(code, '-') FROM voucher_entries
       LEFT JOIN cash_flow_items AS item ON item.id = cash_flow_item_id WHERE voucher_id = ? ORDER BY row_order`,
    )
    .all(voucherId)
  return rows.map((row) => Object.values(row).join(' ')).join(' | ')
}

// In the first case 29 and 123456788983 cents add up to exactly 123456789012. Binary floating
// point makes 0.29 * 100 slightly less than 29, so cutting off the fraction would lose a cent. The
// zero row goes although it has no subject, and the rest is numbered from 1.
test.each([
  [
    'amounts are exact, and rows without any are dropped',
    '- 0.00 - | 1122 1234567890.12 - | 2202 - 0.29 | 2203 - 1234567889.83',
    '1 1122 123456789012 0 - | 2 2202 0 29 - | 3 2203 0 123456788983 -',
  ],
  ['money takes the item of its rule', '1001 5. - | 1122 - 5', '1 1001 500 0 CF01 | 2 1122 0 500 -'],
  ['money between cash subjects takes none', '1001 5 - | 1002 - 5', '1 1001 500 0 - | 2 1002 0 500 -'],
  ['a chosen item needs no rule', '1001 5 - CF02 | 6999 - 5', '1 1001 500 0 CF02 | 2 6999 0 500 -'],
])('%s', (_name, lines, stored) => {
  expect(listLines(create(lines).voucherId)).toBe(stored)
})

// Row numbers in the messages count after empty rows are dropped: in "- - - | 1122 1 - | - - 1"
// the third line is reported as row 2. In the case of the maximum each line is within the limit,
// but the debits add up to 100,000,000,000.00, one cent too much.
test.each([
  ['1122 1 - | 2202 - -', '至少需要两条有效分录'],
  ['1122 1.234 - | 2202 - 1', '借方金额格式不正确，仅支持最多两位小数'],
  ['1122 1 - | 2202 - -1', '贷方金额格式不正确，仅支持最多两位小数'],
  ['- - - | 1122 1 - | - - 1', '第2行缺少会计科目'],
  ['1122 1 1 | 2202 - 1', '第1行借贷不能同时有值'],
  ['1122 1 - | 9999 - 1', '第2行科目不存在：9999'],
  ['1122 1 - | 6602 - 1', '第2行必须使用末级科目：6602'],
  ['1122 1 - | 2202 1 -', '借贷不平衡，无法保存'],
  ['1122 0.30 - | 2202 - 0.29', '借贷不平衡，无法保存'],
  [
    '1122 99999999999.99 - | 1122 0.01 - | 2202 - 99999999999.99 | 2202 - 0.01',
    '凭证借方合计不得超过 99,999,999,999.99 元',
  ],
  ['1001 1 - | 6999 - 1', '第1行未命中现金流量匹配规则，请手工指定'],
  ['1001 1 - CF01 | 1002 - 1', '第1行为内部现金互转，不应指定现金流量项目'],
  ['1122 1 - CF01 | 2202 - 1', '第1行非现金流科目，不应指定现金流量项目'],
  ['1122 1 - | 1001 - 1 FOREIGN', '第2行现金流量项目无效'],
])('%s is refused', async (lines, message) => {
  // Renaming CF01 in a second ledger lets findItemId reach an item that exists but belongs to
  // other books.
  const otherLedgerId = await createTestLedger(admin)
  db.prepare(`UPDATE cash_flow_items SET code = 'FOREIGN' WHERE ledger_id = ? AND code = 'CF01'`).run(
    otherLedgerId,
  )
  // An Error object asks for the whole message, where a string would be content with a part of it.
  expect(() => create(lines)).toThrow(new Error(message))
  expect(db.prepare('SELECT * FROM vouchers').all()).toEqual([])
})

// Posting at once needs both flags, so each of the other two rows switches one off. The blank word
// passed below must end up as the default one.
test.each([
  { isCarryForward: true, allowSameMakerAuditor: true, status: 2, is_carry_forward: 1 },
  { isCarryForward: true, allowSameMakerAuditor: false, status: 0, is_carry_forward: 1 },
  { isCarryForward: false, allowSameMakerAuditor: true, status: 0, is_carry_forward: 0 },
])('a new voucher is posted only when it may be: %j', ({ status, is_carry_forward, ...fields }) => {
  const { voucherId } = create('1122 1 - | 2202 - 1', { ...fields, voucherWord: '  ' })
  const creatorId = admin.actor!.id
  const approverId = status === 2 ? creatorId : null
  expect(db.prepare('SELECT * FROM vouchers WHERE id = ?').get(voucherId)).toMatchObject({
    voucher_word: '记',
    voucher_number: 1,
    status,
    is_carry_forward,
    creator_id: creatorId,
    auditor_id: approverId,
    bookkeeper_id: approverId,
    posted_at: null,
  })
})

/** Makes the first attempts to store a voucher fail as if somebody else had just taken the number. */
function failAttempts(count: number) {
  let attempts = 0
  // The counter lives outside the database, so an aborted insert does not turn it back.
  // Registering the name again replaces the function and starts from zero.
  db.function('next_attempt', () => ++attempts)
  // The message carries both fragments that isVoucherNumberConflictError looks for, so the retry
  // loop takes it for a real conflict.
  db.exec(`CREATE TEMP TRIGGER number_taken AFTER INSERT ON vouchers WHEN next_attempt() <= ${count}
    BEGIN SELECT RAISE(ABORT, 'UNIQUE constraint failed: vouchers.voucher_number'); END`)
}

test('a number that was just taken is tried again, five times in all', () => {
  // Four failures leave the fifth attempt to succeed, still with number 1 because the aborted
  // inserts left no row. Five failures use up all attempts, and only the first voucher remains.
  failAttempts(4)
  expect(create('1122 1 - | 2202 - 1')).toMatchObject({ voucherNumber: 1 })
  db.exec('DROP TRIGGER number_taken')
  failAttempts(5)
  expect(() => create('1122 1 - | 2202 - 1')).toThrow('凭证编号冲突，请重试')
  expect(db.prepare('SELECT count(*) AS count FROM vouchers').get()).toEqual({ count: 1 })
})

test('an update replaces the entries and moves the voucher to the period of its date', async () => {
  const { voucherId } = await saveTestVoucher(admin, ledgerId)
  // The entries get an auxiliary item so that the last check can show that replaced entries do not
  // keep it.
  db.exec(`INSERT INTO auxiliary_items (id, ledger_id, category, code, name) VALUES (1, ${ledgerId}, 'customer', 'C1', '甲');
    UPDATE voucher_entries SET auxiliary_item_id = 1`)
  const update = (lines: string) =>
    updateVoucherWithEntries(db, {
      voucherId,
      ledgerId,
      period: '2026-02',
      voucherDate: '2026-02-03',
      entries: toInputs(lines),
    })

  // This voucher takes number 1 of February, so moving the January voucher there must collide. The
  // entries have to be the old ones afterwards, since the update is undone as a whole.
  create('1122 1 - | 2202 - 1', { period: '2026-02', voucherDate: '2026-02-01' })
  const before = listLines(voucherId)
  expect(() => update('1122 7 - | 2203 - 7')).toThrow(/UNIQUE constraint failed: vouchers/)
  expect(listLines(voucherId)).toBe(before)

  // With the other voucher at status 3 the same move succeeds although both have number 1, so that
  // status does not hold a number.
  db.prepare('UPDATE vouchers SET status = 3 WHERE id <> ?').run(voucherId)
  // The empty row in the middle leaves no gap: the stored rows are 1 and 2.
  update('1122 7 - | - - - | 2203 - 7')
  expect(listLines(voucherId)).toBe('1 1122 700 0 - | 2 2203 0 700 -')
  expect(db.prepare('SELECT * FROM vouchers WHERE id = ?').get(voucherId)).toMatchObject({
    period: '2026-02',
    voucher_date: '2026-02-03',
    voucher_number: 1,
    status: 0,
  })
  expect(db.prepare('SELECT DISTINCT auxiliary_item_id FROM voucher_entries').all()).toEqual([
    { auxiliary_item_id: null },
  ])
})
