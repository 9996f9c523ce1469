/*
 * Runs the ledger commands against a real database and compares the answers, the stored rows and
 * the audit log with expected values. `db` and `admin` are shared by the tests and helpers, and
 * are replaced before each test, so row ids and counts start afresh. Successful calls go through
 * `runCommand`. Refusals go through `refuse`, which also proves that the database was left as it
 * was. Some set-up is written with plain SQL, to reach states such as a closed month or a
 * validated backup without other commands.
 */
import type { DatabaseSync } from 'node:sqlite'
import { beforeEach, expect, test } from 'vitest'
import { createTestLedger, runCommand } from '../../../test/support/books.ts'
import { createTestContext } from '../../../test/support/commandContext.ts'
import { openTestDatabase } from '../../../test/support/testDatabase.ts'
import type { Command, CommandContext } from '../framework/types.ts'
import { saveSubjectTemplateCommand } from '../templates/templateCommands.ts'
import * as commands from './ledgerCommands.ts'

/**
 * The same text covers a user who is not signed in, one whose session has lapsed and one who lacks
 * access to the ledger.
 */
const SESSION_DENIED = '登录态已失效或无权访问，请重新登录'
const NOT_BACKED_UP = '当前账套仍缺少已校验备份或电子档案导出，请显式确认风险后再继续删除。'

/**
 * The helpers below read these two when they are called, so they see the values of the running
 * test.
 */
let db: DatabaseSync
let admin: CommandContext

beforeEach(() => {
  db = openTestDatabase()
  admin = createTestContext({ db, username: 'boss', isAdmin: true })
})

/** Each row as one text, its columns parted by blanks. */
function list(sql: string): string[] {
  // A null and an empty text both turn into nothing between two blanks, so a cleared column shows
  // as a double blank in the expected text.
  return db
    .prepare(sql)
    .all()
    .map((row) => Object.values(row).join(' '))
}

/** All that the database holds, sessions and the numbers given out apart. */
function dump() {
  // `sqlite_sequence` remembers the highest id handed out even after its row is deleted. With it,
  // a ledger that was created and removed would still count as a difference.
  const tables = list(`SELECT name FROM sqlite_schema WHERE type = 'table'
    AND name NOT IN ('auth_sessions', 'sqlite_sequence')`)
  // A table name cannot be bound as a parameter, so it is quoted into the statement. The operation
  // log is part of the dump.
  return tables.map((table) => [table, db.prepare(`SELECT * FROM "${table}"`).all()])
}

/**
 * The highest id is the newest entry. With an empty log `JSON.parse` gets undefined and throws,
 * which fails the test instead of passing quietly.
 */
function lastLog() {
  const row = db.prepare('SELECT * FROM operation_logs ORDER BY id DESC LIMIT 1').get()
  return { ...row, details: JSON.parse(row?.details_json as string) }
}

/** Why a command did nothing. */
async function refuse(command: Command, payload: unknown, context = admin): Promise<string> {
  // The command is called directly, because the failed envelope itself is wanted here. If the
  // command succeeds after all, `error` is null and the text becomes "undefined undefined", which
  // matches no expected refusal.
  const before = dump()
  const { error } = await command(context, payload)
  // The dump includes `operation_logs`, so a refused command that left an audit entry would fail
  // here too.
  expect(dump()).toEqual(before)
  return `${error?.code} ${error?.message}`
}

// `chart` is the number of system subjects that the standard brings along, and `lastSource` the
// highest subject code in its own carry-forward rules.
test.each([
  { standard: 'enterprise', chart: '156', lastSource: '6901' },
  { standard: 'npo', chart: '74', lastSource: '5901' },
])('a new $standard ledger is ready for its first voucher', async ({ standard, chart, lastSource }) => {
  const source = {
    category: standard === 'npo' ? 'expense' : 'profit_loss',
    balanceDirection: 1,
    enabled: true,
  }
  // The template has to be stored before the ledger is created, because creation copies it. Its
  // one entry then appears as the single subject with `is_system` 0 and as `customSubjectCount` 1.
  await runCommand(admin, saveSubjectTemplateCommand, {
    standardType: standard,
    entries: [
      { ...source, code: '6999', name: '其他', carryForwardTargetCode: standard === 'npo' ? '3101' : '4103' },
    ],
  })
  // The blanks around the name and the taxpayer number must be gone from the stored row.
  const { id } = await runCommand(admin, commands.createLedgerCommand, {
    name: ' 甲公司 ',
    standardType: standard,
    startPeriod: '2024-04',
    taxpayerIdentificationNumber: ' 91310000 ',
  })

  // These five fields are checked twice: in the listed ledger, together with the number and the
  // creation time, and as `after` in the audit entry.
  const after = {
    id,
    name: '甲公司',
    standard_type: standard,
    start_period: '2024-04',
    current_period: '2024-04',
  }
  expect(await runCommand(admin, commands.listLedgersCommand)).toEqual([
    { ...after, taxpayer_identification_number: '91310000', created_at: expect.any(String) },
  ])
  // The id is sent as text on purpose, since the payload reader accepts digits in a string. A new
  // ledger has one open period, its start month.
  expect(await runCommand(admin, commands.listLedgerPeriodsCommand, { id: String(id) })).toEqual([
    { id: 1, ledger_id: id, period: '2024-04', is_closed: 0, closed_at: null },
  ])
  expect(list('SELECT is_system, COUNT(*) FROM subjects GROUP BY is_system')).toEqual(['0 1', `1 ${chart}`])
  expect(list('SELECT COUNT(*) FROM cash_flow_items')).toEqual(['20'])
  expect(list('SELECT COUNT(*) > 50 FROM cash_flow_mappings')).toEqual(['1'])
  // Sorted downwards, 6999 from the custom template comes first and the last source of the
  // standard second, so the custom rule was added to the standard ones and did not replace them.
  expect(list('SELECT from_subject_code FROM pl_carry_forward_rules ORDER BY 1 DESC LIMIT 2')).toEqual([
    '6999',
    lastSource,
  ])
  expect(lastLog()).toMatchObject({
    username: 'boss',
    module: 'ledger',
    action: 'create',
    ledger_id: id,
    target_type: 'ledger',
    target_id: String(id),
    details: {
      standardType: standard,
      startPeriod: '2024-04',
      hasTaxpayerIdentificationNumber: true,
      customSubjectCount: 1,
      before: null,
      after,
    },
  })
})

// Every row but the first is laid over an otherwise valid payload, so just the changed field can
// cause the refusal. The last row shows that names are compared after trimming.
test.each([
  [null, 'VALIDATION_ERROR 创建账套 payload 格式不正确'],
  [{ name: ' ' }, 'VALIDATION_ERROR 账套名称不能为空'],
  [{ standardType: '' }, 'VALIDATION_ERROR 账套准则类型不能为空'],
  [{ standardType: 'ngo' }, 'VALIDATION_ERROR 账套准则类型不合法'],
  [{ taxpayerIdentificationNumber: 9 }, 'VALIDATION_ERROR taxpayerIdentificationNumber 必须为字符串'],
  [{ startPeriod: undefined }, 'VALIDATION_ERROR 账套启用期间不能为空'],
  [{ startPeriod: '2024-13' }, 'VALIDATION_ERROR 会计期间格式应为 YYYY-MM'],
  [{ startPeriod: '2024-1' }, 'VALIDATION_ERROR 会计期间格式应为 YYYY-MM'],
  [{ name: ' 甲公司 ' }, 'INTERNAL_ERROR 已存在同名账套，请使用其他名称'],
])('no ledger is made from %j', async (change, refusal) => {
  await createTestLedger(admin, { name: '甲公司' })
  // A null `change` becomes the whole payload. An explicit `startPeriod: undefined` overwrites the
  // valid month when it is spread, which stands for a missing field.
  const payload = change && { name: '乙公司', standardType: 'npo', startPeriod: '2024-04', ...change }
  expect(await refuse(commands.createLedgerCommand, payload)).toBe(refusal)
})

test('an ordinary user sees the ledger that he has created after signing in again', async () => {
  await createTestLedger(admin)
  const clerk = createTestContext({ db, username: 'li', permissions: { ledger_settings: true } })
  // The ledger of the admin already exists, so the empty list shows that the user's grants are
  // applied and not merely that there is nothing to list.
  expect(await runCommand(clerk, commands.listLedgersCommand)).toEqual([])
  const id = await createTestLedger(clerk)
  // Creation itself writes the grant for the user who created the ledger.
  expect(list('SELECT user_id, ledger_id FROM user_ledger_permissions')).toEqual([`${clerk.actor?.id} ${id}`])
  // The context still carries the session from before the new grant, and that session is now
  // refused. The user has to sign in again to see the ledger.
  expect(await refuse(commands.listLedgersCommand, undefined, clerk)).toBe(`UNAUTHORIZED ${SESSION_DENIED}`)
})

test('every command checks the rights of its user', async () => {
  const ledgerId = await createTestLedger(admin)
  // One payload carries the fields of all the commands, so a refusal in the loops below comes from
  // the rights and not from a missing field.
  const payload = {
    id: ledgerId,
    ledgerId,
    year: 2026,
    name: '新',
    standardType: 'npo',
    startPeriod: '2026-01',
  }
  // The two users are opposites: this one may change ledger settings but has no ledger, the next
  // one has the ledger but not the permission. Each rule is thereby tested alone.
  const withoutGrant = { permissions: { ledger_settings: true } }
  const withoutPermission = { ledgerIds: [ledgerId] }
  const denied = `UNAUTHORIZED ${SESSION_DENIED}`
  const forbidden = 'FORBIDDEN 无权限执行该操作'
  for (const [command, user, refusal] of [
    [commands.getLedgerYearOverviewCommand, withoutGrant, denied],
    [commands.listLedgerPeriodsCommand, withoutGrant, denied],
    [commands.updateLedgerCommand, withoutGrant, denied],
    [commands.deleteLedgerCommand, withoutGrant, denied],
    [commands.getLedgerDeletionRiskCommand, withoutGrant, denied],
    [commands.applyLedgerTemplateCommand, withoutGrant, denied],
    [commands.createLedgerCommand, withoutPermission, forbidden],
    [commands.updateLedgerCommand, withoutPermission, forbidden],
    [commands.deleteLedgerCommand, withoutPermission, forbidden],
    [commands.getLedgerDeletionRiskCommand, withoutPermission, forbidden],
    [commands.applyLedgerTemplateCommand, withoutPermission, forbidden],
  ] as const) {
    expect(await refuse(command, payload, createTestContext({ db, ...user }))).toBe(refusal)
  }
  // Going over the exports of the module means that a command added later is tested here without
  // being named. The spread makes a copy, so `admin` keeps its actor.
  for (const command of Object.values(commands)) {
    expect(await refuse(command, payload, { ...admin, actor: null })).toBe(denied)
  }
})

test('an update changes what is given, and nothing when nothing is', async () => {
  const id = await createTestLedger(admin, { name: '甲公司' })
  await createTestLedger(admin, { name: '乙公司' })
  // The changes are spread after `id`, so a case may also replace the id.
  const update = (changes: object) => runCommand(admin, commands.updateLedgerCommand, { id, ...changes })
  const stored = `SELECT name, taxpayer_identification_number, start_period, current_period FROM ledgers WHERE id = ${id}`

  await update({ name: ' 甲集团 ', currentPeriod: '2026-03', taxpayerIdentificationNumber: ' 91 ' })
  // Moving the current period forward from 2026-01 to 2026-03 leaves the start period alone.
  expect(list(stored)).toEqual(['甲集团 91 2026-01 2026-03'])
  expect(lastLog().details).toMatchObject({
    name: '甲集团',
    before: { name: '甲公司', current_period: '2026-01' },
    after: { name: '甲集团', current_period: '2026-03' },
    currentPeriod: '2026-03',
    hasTaxpayerIdentificationNumber: true,
  })
  // A blank number is a change, unlike a blank name: it clears the stored 91, hence the double
  // blank in the next expectation.
  await update({ name: '甲集团', taxpayerIdentificationNumber: ' ' })
  expect(list(stored)).toEqual(['甲集团  2026-01 2026-03'])
  expect(lastLog().details.hasTaxpayerIdentificationNumber).toBe(false)

  // Blank name, blank period and null number all count as not given. The command still succeeds,
  // and as the dump covers the log, no audit entry may be written either.
  const before = dump()
  expect(await update({ name: ' ', currentPeriod: '', taxpayerIdentificationNumber: null })).toEqual({ id })
  expect(dump()).toEqual(before)

  // The first case pairs a name already taken with a valid new period. The unchanged dump proves
  // that the period is not stored when the name is refused.
  for (const [changes, refusal] of [
    [{ name: '乙公司', currentPeriod: '2026-05' }, 'INTERNAL_ERROR 已存在同名账套，请使用其他名称'],
    [{ currentPeriod: '2026-5' }, 'VALIDATION_ERROR 会计期间格式应为 YYYY-MM'],
    [{ id: 99, name: '丙' }, 'NOT_FOUND 账套不存在'],
    [{ id: null }, 'VALIDATION_ERROR 缺少账套 id'],
  ] as const) {
    expect(await refuse(commands.updateLedgerCommand, { id, ...changes })).toBe(refusal)
  }
})

test('the opening balances follow a start that moves back', async () => {
  const id = await createTestLedger(admin, { startPeriod: '2024-04' })
  // Just the current period is sent. The start period follows by itself when the new month lies
  // before it.
  const move = (currentPeriod: string) =>
    runCommand(admin, commands.updateLedgerCommand, { id, currentPeriod })
  const openings = () =>
    list('SELECT period, subject_code, debit_amount, credit_amount FROM initial_balances ORDER BY 1, 2')
  // Subject 2202 has amounts on both sides, 200 and 700, so that carrying over as they stand can
  // be told from carrying over the net amount. The row of 2025-01 is an opening of a later year.
  db.exec(`INSERT INTO initial_balances (ledger_id, period, subject_code, debit_amount, credit_amount) VALUES
    (${id}, '2024-04', '1001', 500, 0), (${id}, '2024-04', '2202', 200, 700), (${id}, '2025-01', '1001', 900, 0),
    (${id}, '2024-04', '224101', 0, 80)`)

  // Going back within 2024 moves the three opening rows from 2024-04 to 2024-02 unchanged. No
  // January is crossed, so no rows are added.
  await move('2024-02')
  expect(openings()).toEqual([
    '2024-02 1001 500 0',
    '2024-02 2202 200 700',
    '2024-02 224101 0 80',
    '2025-01 1001 900 0',
  ])

  // The start now crosses two turns of the year. The opening rows move to 2022-11 as they are, and
  // 2023-01 and 2024-01 get openings of their own with net amounts: 200 debit and 700 credit
  // become 0 and 500. The year 2025 already has an opening, so it keeps 900 and gains no rows.
  await move('2022-11')
  expect(openings()).toEqual([
    '2022-11 1001 500 0',
    '2022-11 2202 200 700',
    '2022-11 224101 0 80',
    '2023-01 1001 500 0',
    '2023-01 2202 0 500',
    '2023-01 224101 0 80',
    '2024-01 1001 500 0',
    '2024-01 2202 0 500',
    '2024-01 224101 0 80',
    '2025-01 1001 900 0',
  ])
  // Moving forward leaves the start at 2022-11. Just the months that were once current have a row
  // in `periods`; those in between get none.
  await move('2024-06')
  expect(list('SELECT start_period, current_period FROM ledgers')).toEqual(['2022-11 2024-06'])
  expect(list('SELECT period FROM periods ORDER BY 1')).toEqual(['2022-11', '2024-02', '2024-04', '2024-06'])
})

/** A ledger with a voucher whose entry names an auxiliary item, to which a subject is bound as well. */
async function createLedgerInUse(): Promise<number> {
  const ledgerId = await createTestLedger(admin)
  // The order matters, as later statements look up rows of earlier ones. `MAX(id)` picks the
  // newest row, so a second call binds the rows of its own ledger and not those of the first.
  db.exec(`
    INSERT INTO auxiliary_items (ledger_id, category, code, name) VALUES (${ledgerId}, 'custom', '1', '甲');
    INSERT INTO subject_auxiliary_custom_items (subject_id, auxiliary_item_id)
      SELECT MAX(subjects.id), MAX(item.id) FROM subjects, auxiliary_items item;
    INSERT INTO vouchers (ledger_id, period, voucher_date, voucher_number) VALUES (${ledgerId}, '2026-01', '2026-01-05', 1);
    INSERT INTO voucher_entries (voucher_id, subject_code, auxiliary_item_id, cash_flow_item_id)
      SELECT MAX(vouchers.id), '1001', MAX(item.id), (SELECT MAX(id) FROM cash_flow_items)
      FROM vouchers, auxiliary_items item`)
  return ledgerId
}

test('a deleted ledger leaves nothing behind and takes nothing else along', async () => {
  // This first ledger is the bystander. It has the same kinds of rows as the one to be deleted, so
  // a deletion that reaches too far shows up in the comparison.
  await createLedgerInUse()
  // The log is left out because the entries about the second ledger are meant to outlive it.
  const withoutLog = () => dump().filter(([table]) => table !== 'operation_logs')
  // Comparing the schema as well shows that the deletion leaves tables, indexes and triggers as it
  // found them.
  const schema = list('SELECT sql FROM sqlite_schema')
  const before = withoutLog()
  const ledgerId = await createLedgerInUse()
  // The text 'true' is accepted as a boolean and is logged as `true`.
  await runCommand(admin, commands.deleteLedgerCommand, { ledgerId, riskAcknowledged: 'true' })
  expect(withoutLog()).toEqual(before)
  expect(list('SELECT sql FROM sqlite_schema')).toEqual(schema)
  expect(lastLog()).toMatchObject({
    action: 'delete',
    target_id: String(ledgerId),
    details: { missingValidatedBackup: true, before: { id: ledgerId }, after: null, riskAcknowledged: true },
  })
})

test('a ledger without checked copies goes only when the risk is acknowledged', async () => {
  const ledgerId = await createTestLedger(admin)
  const addBackup = (status: string) =>
    db.exec(
      `INSERT INTO backup_packages (ledger_id, backup_path, checksum, status) VALUES (${ledgerId}, '', '', '${status}')`,
    )
  // Of the two backups just the validated one counts, so the failed one neither adds to the count
  // nor spoils it.
  addBackup('validated')
  addBackup('failed')
  expect(await runCommand(admin, commands.getLedgerDeletionRiskCommand, { ledgerId })).toEqual({
    validatedBackupCount: 1,
    validatedArchiveCount: 0,
    missingValidatedBackup: false,
    missingValidatedArchive: true,
  })
  // The backup is there but the archive is not: one missing copy is enough to ask for the
  // acknowledgement.
  expect(await refuse(commands.deleteLedgerCommand, { ledgerId })).toBe(
    `RISK_CONFIRMATION_REQUIRED ${NOT_BACKED_UP}`,
  )
  db.exec(`INSERT INTO archive_exports (ledger_id, fiscal_year, export_path, manifest_path, status)
    VALUES (${ledgerId}, '2026', '', '', 'validated')`)
  // With both copies present no acknowledgement is needed, and the log says false. The ledger is
  // named by `id` here, which deletion accepts as well as `ledgerId`.
  await runCommand(admin, commands.deleteLedgerCommand, { id: ledgerId })
  expect(lastLog().details.riskAcknowledged).toBe(false)
})

test('only a ledger without business data changes its standard', async () => {
  const ledgerId = await createTestLedger(admin)
  const apply = { ledgerId, standardType: 'npo' }
  // None of these rows counts as business data: a subject and a cash flow item added by hand, and
  // an opening balance without amounts.
  db.exec(`INSERT INTO subjects (ledger_id, code, name, category, is_system) VALUES (${ledgerId}, '100201', '工行', 'asset', 0);
    INSERT INTO cash_flow_items (ledger_id, code, name, category, is_system) VALUES (${ledgerId}, 'CF99', '其他', 'operating', 0);
    INSERT INTO initial_balances (ledger_id, period, subject_code) VALUES (${ledgerId}, '2026-01', '1001')`)
  const { ledger, subjectCount } = await runCommand(admin, commands.applyLedgerTemplateCommand, apply)
  expect([ledger.standard_type, subjectCount]).toEqual(['npo', 74])
  expect(lastLog()).toMatchObject({
    action: 'apply_standard_template',
    details: { subjectCount: 74, before: { standard_type: 'enterprise' }, after: { standard_type: 'npo' } },
  })
  // Changing the standard replaces the subjects, including the one added by hand, whereas the cash
  // flow item added by hand survives beside the 20 system ones.
  expect(list(`SELECT COUNT(*) FROM subjects WHERE code = '100201'`)).toEqual(['0'])
  expect(list('SELECT is_system, COUNT(*) FROM cash_flow_items GROUP BY is_system')).toEqual(['0 1', '1 20'])
  expect(list('SELECT DISTINCT to_subject_code FROM pl_carry_forward_rules ORDER BY 1')).toEqual([
    '3101',
    '3102',
  ])

  const inUse = 'INTERNAL_ERROR 账套已有业务数据，暂不允许切换会计准则模板'
  // Each change is undone before the next, so that every case blocks alone. A voucher with status
  // 3 blocks as well, although the year overview does not count it.
  for (const [change, undo] of [
    ['UPDATE initial_balances SET credit_amount = 1', 'UPDATE initial_balances SET credit_amount = 0'],
    [
      `INSERT INTO vouchers (ledger_id, period, voucher_date, voucher_number, status) VALUES (${ledgerId}, '2026-01', '2026-01-05', 1, 3)`,
      'DELETE FROM vouchers',
    ],
  ] as const) {
    db.exec(change)
    expect(await refuse(commands.applyLedgerTemplateCommand, apply)).toBe(inUse)
    db.exec(undo)
  }
  expect(await refuse(commands.applyLedgerTemplateCommand, { ...apply, ledgerId: 99 })).toBe(
    'INTERNAL_ERROR 账套不存在',
  )
})

test('the overview shows a year month by month', async () => {
  const ledgerId = await createTestLedger(admin, { startPeriod: '2024-04' })
  // March has a closed period row but lies before the start, and June has vouchers but no period
  // row. May holds three vouchers with the statuses 0, 2 and 3.
  db.exec(`INSERT INTO periods (ledger_id, period, is_closed) VALUES (${ledgerId}, '2024-03', 1), (${ledgerId}, '2024-05', 1);
    INSERT INTO vouchers (ledger_id, period, voucher_date, voucher_number, status) VALUES
      (${ledgerId}, '2024-05', '2024-05-01', 1, 0), (${ledgerId}, '2024-05', '2024-05-01', 2, 2),
      (${ledgerId}, '2024-05', '2024-05-01', 3, 3), (${ledgerId}, '2024-06', '2024-06-01', 1, 3)`)
  const load = (year: unknown) => runCommand(admin, commands.getLedgerYearOverviewCommand, { ledgerId, year })
  const show = async (year: unknown) =>
    (await load(year)).months.map((month) => `${month.period} ${month.status} ${month.voucherCount}`)

  const months = await show('2024')
  // March stays `not_started` because the start period outweighs its closed row. May counts 2 of
  // its 3 vouchers and June none, as status 3 is left out.
  expect(months.slice(0, 6)).toEqual([
    '2024-01 not_started 0',
    '2024-02 not_started 0',
    '2024-03 not_started 0',
    '2024-04 open 0',
    '2024-05 closed 2',
    '2024-06 open 0',
  ])
  expect(months).toHaveLength(12)
  // The year is padded to four digits, so that its months keep the form YYYY-MM.
  expect(await show(5)).toContain('0005-12 not_started 0')
  expect((await load(2025)).ledger).toEqual({
    id: ledgerId,
    name: '客户 1',
    standard_type: 'enterprise',
    start_period: '2024-04',
    current_period: '2024-04',
  })
  // `2 ** 53` is one more than the largest safe integer, so it is the smallest id refused for its
  // size.
  for (const [change, refusal] of [
    [{ year: 0 }, 'VALIDATION_ERROR 缺少年份 year'],
    [{ year: 10000 }, 'VALIDATION_ERROR 年份应为 1 至 9999 的整数'],
    [{ ledgerId: 2 ** 53 }, 'VALIDATION_ERROR 账套 ID 应为正整数'],
    [{ ledgerId: 99 }, 'NOT_FOUND 账套不存在'],
  ]) {
    const payload = { ledgerId, year: 2024, ...(change as object) }
    expect(await refuse(commands.getLedgerYearOverviewCommand, payload)).toBe(refusal)
  }
})
