/*
 * Saves and lists opening balances in a ledger that starts in July 2025, and checks the stored
 * cents, the log and the refusals. Each test gets a new database and ledger from the hook. `save`
 * and `listBalances` cover the calls that should succeed, while `refuse` compares whole tables
 * before and after a call that should fail. Amounts go in as yuan, in numbers or text, and come
 * back as whole cents.
 */
import type { DatabaseSync } from 'node:sqlite'
import { beforeEach, expect, test } from 'vitest'
import { createTestLedger, runCommand } from '../../../test/support/books.ts'
import { createTestContext } from '../../../test/support/commandContext.ts'
import { openTestDatabase } from '../../../test/support/testDatabase.ts'
import type { Command, CommandContext } from '../framework/types.ts'
import { listInitialBalancesCommand, saveInitialBalancesCommand } from './initialBalanceCommands.ts'

const DENIED = 'UNAUTHORIZED 登录态已失效或无权访问，请重新登录'
const WRONG_MONTH = 'INTERNAL_ERROR 期初期间需与账套启用年月一致，后续年度仅允许 1 月'

let db: DatabaseSync
let admin: CommandContext
let ledgerId: number

beforeEach(async () => {
  db = openTestDatabase()
  admin = createTestContext({ db, username: 'boss', isAdmin: true })
  ledgerId = await createTestLedger(admin, { startPeriod: '2025-07' })
})

const save = (entries: unknown, period: unknown = '2025-07') =>
  runCommand(admin, saveInitialBalancesCommand, { ledgerId, period, entries })

/** The subjects that have a balance. */
async function listBalances(period = '2025-07'): Promise<string[]> {
  const rows = await runCommand(admin, listInitialBalancesCommand, { ledgerId, period })
  // The command also returns subjects without a balance, with both amounts 0; dropping them keeps
  // the expected lists short.
  return rows
    .filter((row) => row.debit_amount || row.credit_amount)
    .map((row) => `${row.subject_code} ${row.debit_amount} ${row.credit_amount}`)
}

/** Why a command did nothing. */
async function refuse(command: Command, payload: unknown, context = admin): Promise<string> {
  // `periods` is compared as well, since a successful save can add a period row and a refused one
  // must not.
  const dump = () =>
    ['initial_balances', 'periods', 'operation_logs'].map((table) =>
      db.prepare(`SELECT * FROM ${table}`).all(),
    )
  const before = dump()
  const { error } = await command(context, payload)
  expect(dump()).toEqual(before)
  return `${error?.code} ${error?.message}`
}

test('a save replaces the balances that it names', async () => {
  const chart = await runCommand(admin, listInitialBalancesCommand, { ledgerId, period: '2025-07' })
  expect(chart[0]).toEqual({
    subject_code: '1001',
    subject_name: '库存现金',
    balance_direction: 1,
    debit_amount: 0,
    credit_amount: 0,
  })
  const codes = chart.map((row) => row.subject_code)
  expect(codes).toEqual([...codes].sort())

  // 2.5 becomes 250 cents and 0.29 exactly 29, although 0.29 * 100 falls just below 29 in floating
  // point. Null amounts give way to the short names `debit` and `credit`, but an empty text does
  // not: the last entry ignores `debit: '1'`. As 1122 comes twice, the later entry wins and leaves
  // only its credit of 500.
  await save([
    { subjectCode: 1001, debitAmount: 2.5 },
    { subjectCode: ' 1002 ', debit: ' 7 ', creditAmount: '' },
    { subjectCode: '2001', debitAmount: null, creditAmount: null, credit: '0.29' },
    { subjectCode: '9999', debitAmount: '1' },
    { subjectCode: '1122', debitAmount: '1' },
    { subjectCode: '1122', debitAmount: '', debit: '1', creditAmount: '5.' },
  ])
  expect(await listBalances()).toEqual(['1001 250 0', '1002 700 0', '1122 0 500', '2001 0 29'])
  // Code 9999 is not in the chart, so its amount is stored but missing from the list above.
  expect(db.prepare("SELECT debit_amount FROM initial_balances WHERE subject_code = '9999'").get()).toEqual({
    debit_amount: 100,
  })
  expect(db.prepare('SELECT * FROM operation_logs ORDER BY id DESC LIMIT 1').get()).toMatchObject({
    ledger_id: ledgerId,
    username: 'boss',
    module: 'initial_balance',
    action: 'save',
    target_type: 'initial_balance',
    target_id: `${ledgerId}:2025-07`,
    details_json: '{"period":"2025-07","entryCount":6}',
  })

  // A closed period does not stop a save of opening balances. Zero or absent amounts clear 1001
  // and 1002, while 1122 and 2001 stay because this save does not name them.
  db.exec('UPDATE periods SET is_closed = 1')
  await save([{ subjectCode: '1001', debitAmount: '0.00' }, { subjectCode: '1002' }, { subjectCode: '1003' }])
  expect(await listBalances()).toEqual(['1122 0 500', '2001 0 29'])
  expect(await save([{ subjectCode: '1001', debitAmount: 3 }], ' 2027-01 ')).toEqual({
    ledgerId,
    period: '2027-01',
  })
  // Only 1001 was saved for January 2027; the other two balances carry over from July 2025.
  expect(await listBalances('2027-01')).toEqual(['1001 300 0', '1122 0 500', '2001 0 29'])
  // The new year gets an open period of its own, and the first one remains closed.
  expect(db.prepare('SELECT period, is_closed FROM periods ORDER BY period').all()).toEqual([
    { period: '2025-07', is_closed: 1 },
    { period: '2027-01', is_closed: 0 },
  ])
})

// With a start in 2025-07, only that month and January of later years are accepted, so 2026-01
// would pass where 2026-02 does not. An amount of 1e11 is one cent above the limit. Where the
// second entry is faulty, the correct first one must not be stored either.
test.each<[changes: object | null, refusal: string]>([
  [null, 'VALIDATION_ERROR 保存期初余额 payload 格式不正确'],
  [{ ledgerId: 'x' }, 'VALIDATION_ERROR 缺少账套 ledgerId'],
  [{ period: 202507 }, 'VALIDATION_ERROR 缺少会计期间 period'],
  [{ entries: {} }, 'VALIDATION_ERROR entries 必须为数组'],
  [{ entries: [{ subjectCode: '1001' }, []] }, 'VALIDATION_ERROR 第 2 行期初余额格式不正确'],
  [{ entries: [{ debitAmount: 1 }] }, 'VALIDATION_ERROR subjectCode 必须为字符串'],
  [{ entries: [{ subjectCode: '1', credit: true }] }, 'VALIDATION_ERROR creditAmount 金额格式不正确'],
  [{ period: '2025-7' }, 'INTERNAL_ERROR 期初期间格式应为 YYYY-MM'],
  [{ ledgerId: 99 }, 'INTERNAL_ERROR 账套不存在'],
  [{ period: '2024-01' }, 'INTERNAL_ERROR 期初期间不得早于账套启用年份'],
  [{ period: '2025-08' }, WRONG_MONTH],
  [{ period: '2025-01' }, WRONG_MONTH],
  [{ period: '2026-02' }, WRONG_MONTH],
  [{ period: '2026-07' }, WRONG_MONTH],
  [
    {
      entries: [
        { subjectCode: '1001', debitAmount: '1' },
        { subjectCode: '1002', creditAmount: '.5' },
      ],
    },
    'INTERNAL_ERROR 贷方金额格式不正确，仅支持最多两位小数',
  ],
  [
    { entries: [{ subjectCode: '1001', debitAmount: 1e11 }] },
    'INTERNAL_ERROR 借方金额不得超过 99,999,999,999.99 元',
  ],
  [
    { entries: [{ subjectCode: '1001', debitAmount: 1, creditAmount: 1 }] },
    'INTERNAL_ERROR 科目 1001 借贷不可同时有值',
  ],
])('a save with %j is refused', async (changes, refusal) => {
  // `null` must reach the command as it is; the other changes are laid over a payload that would
  // be accepted.
  const payload = changes && { ledgerId, period: '2025-07', entries: [], ...changes }
  expect(await refuse(saveInitialBalancesCommand, payload)).toBe(refusal)
})

test('opening balances are for those who set up the ledger', async () => {
  const payload = { ledgerId, period: '2025-07', entries: [] }
  // The clerk may open the ledger but lacks the settings permission, and the stranger has the
  // permission but not the ledger. Unlike the cash flow lists, reading is refused to the clerk
  // here too.
  const clerk = createTestContext({ db, ledgerIds: [ledgerId] })
  const stranger = createTestContext({ db, permissions: { ledger_settings: true } })
  for (const command of [listInitialBalancesCommand, saveInitialBalancesCommand]) {
    expect(await refuse(command, payload, clerk)).toBe('FORBIDDEN 无权限执行该操作')
    expect(await refuse(command, payload, stranger)).toBe(DENIED)
    expect(await refuse(command, {}, { ...admin, actor: null })).toBe('VALIDATION_ERROR 缺少账套 ledgerId')
  }
  // For an admin, listing checks neither that the ledger exists nor the form of the period: both
  // unknown, the result is simply empty.
  expect(await runCommand(admin, listInitialBalancesCommand, { ledgerId: 99, period: 'x' })).toEqual([])
})
