/*
 * Runs the migrations over small databases in the shape of the first releases and checks what
 * becomes of their rows. The constants hold table definitions, some with rows, which a case joins
 * into one script for openLegacyBooks; after runDatabaseMigrations, list reads the tables back as
 * bare values. listConflicts shows which rows were archived on the way, under which step and for
 * what reason. The last cases expect a refusal and check at which version the database stays.
 */
import { DatabaseSync } from 'node:sqlite'
import { expect, test } from 'vitest'
import { CURRENT_SCHEMA_VERSION } from '../schema.ts'
import { planEarlierStart } from './legacyData.ts'
import { runDatabaseMigrations } from './migrations.ts'

/** The tables of the first releases, with only what a case needs. */
const USERS = `CREATE TABLE users (id INTEGER PRIMARY KEY AUTOINCREMENT, username TEXT, real_name TEXT, password_hash TEXT,
  permissions TEXT, is_admin INTEGER, created_at TEXT);
  INSERT INTO users VALUES (1, 'admin', '', '', '{}', 1, 'x'), (2, 'wang', '', '', '{}', 0, 'x'), (5, 'li', '', '', '{}', 0, 'x');`
/**
 * Ledger 1 is an enterprise and ledger 2 an npo, which decides how subjects are reclassified. Each
 * starts in its current month, so a start moves only if a case adds something earlier.
 */
const LEDGERS = `CREATE TABLE ledgers (id INTEGER PRIMARY KEY AUTOINCREMENT, current_period TEXT, name TEXT,
  standard_type TEXT, start_period TEXT, created_at TEXT);
  INSERT INTO ledgers VALUES (1, '2026-03', '甲公司', 'enterprise', '2026-03', 'x'), (2, '2026-05', '乙协会', 'npo', '2026-05', 'x');`
const SUBJECTS = `CREATE TABLE subjects (id INTEGER PRIMARY KEY AUTOINCREMENT, ledger_id INTEGER, code TEXT, name TEXT,
  parent_code TEXT, category TEXT, balance_direction INTEGER, has_auxiliary INTEGER, is_cash_flow INTEGER, level INTEGER,
  is_system INTEGER, created_at TEXT);`
/**
 * The unique index covers only the id, so a case can still insert two vouchers with the same
 * number.
 */
const VOUCHERS = `CREATE TABLE vouchers (id INTEGER PRIMARY KEY AUTOINCREMENT, ledger_id INTEGER, period TEXT,
  voucher_date TEXT, voucher_number INTEGER, voucher_word TEXT, status INTEGER CHECK (status IN (0,1,2,3)), creator_id INTEGER,
  auditor_id INTEGER, bookkeeper_id INTEGER, attachment_count INTEGER, is_carry_forward INTEGER, created_at TEXT, updated_at TEXT);
  CREATE UNIQUE INDEX idx_vouchers_unique_number ON vouchers(id);`
/**
 * No period column: such balances are expected to end up in the month in which their ledger
 * starts.
 */
const BALANCES = `CREATE TABLE initial_balances (id INTEGER PRIMARY KEY AUTOINCREMENT, ledger_id INTEGER, subject_code TEXT,
  debit_amount INTEGER, credit_amount INTEGER);`
/**
 * A rule here has neither a counterpart nor a direction; cases that need a counterpart add the
 * column themselves.
 */
const MAPPINGS = `CREATE TABLE cash_flow_items (id INTEGER PRIMARY KEY AUTOINCREMENT, ledger_id INTEGER, code TEXT, name TEXT,
  category TEXT, direction TEXT, is_system INTEGER);
  INSERT INTO cash_flow_items VALUES (1, 1, 'CF01', '销售', 'operating', 'inflow', 1);
  CREATE TABLE cash_flow_mappings (id INTEGER PRIMARY KEY AUTOINCREMENT, ledger_id INTEGER, subject_code TEXT, cash_flow_item_id INTEGER);`
/**
 * The columns start_period, end_period and as_of_date don't exist yet; the migrations have to
 * derive them from the label in period.
 */
const SNAPSHOTS = `CREATE TABLE report_snapshots (id INTEGER PRIMARY KEY AUTOINCREMENT, ledger_id INTEGER, report_type TEXT,
  report_name TEXT, period TEXT, generated_by INTEGER, generated_at TEXT, content_json TEXT);`

function openLegacyBooks(sql: string): DatabaseSync {
  // Each call gets a database of its own in memory, whose user_version is 0, so the migrations
  // begin with step 1.
  const db = new DatabaseSync(':memory:')
  db.exec(sql)
  return db
}

const list = (db: DatabaseSync, sql: string) =>
  db
    .prepare(sql)
    .all()
    .map((row) => Object.values(row))
const listConflicts = (db: DatabaseSync) =>
  list(db, 'SELECT migration_version, table_name, source_key, reason FROM migration_conflicts ORDER BY id')

test('keeps every row, its id, its bytes and its exact amounts', () => {
  // 9007199254740993 is 2^53 + 1, which a JavaScript number can't hold: an amount that passed
  // through one would come out changed. Period 40 is deleted again, so only its entry in
  // sqlite_sequence remembers the id.
  const db = openLegacyBooks(`${USERS}${LEDGERS}${BALANCES}
    INSERT INTO initial_balances VALUES (7, 1, '1001', 9007199254740993, 0);
    UPDATE users SET password_hash = x'00ff' WHERE id = 5;
    DELETE FROM ledgers WHERE id = 2; UPDATE sqlite_sequence SET seq = 9007199254740995 WHERE name = 'ledgers';
    CREATE TABLE periods (id INTEGER PRIMARY KEY AUTOINCREMENT, ledger_id INTEGER, period TEXT, is_closed INTEGER, closed_at TEXT);
    INSERT INTO periods VALUES (40, 1, '2026-03', 0, NULL); DELETE FROM periods`)
  const allSteps = Array.from({ length: CURRENT_SCHEMA_VERSION }, (_, index) => index + 1)
  expect(runDatabaseMigrations(db)).toMatchObject({ fromVersion: 0, applied: allSteps })
  // User 5 holds a blob with a zero byte, which hex shows byte for byte; handled as text it could
  // be cut short or altered.
  expect(list(db, 'SELECT id, hex(password_hash) FROM users')).toEqual([
    [1, ''],
    [2, ''],
    [5, '00FF'],
  ])
  // Read as text, because the amount is too large to come back as an exact number.
  expect(list(db, `SELECT id, period, CAST(debit_amount AS TEXT) FROM initial_balances`)).toEqual([
    [7, '2026-03', '9007199254740993'],
  ])
  // Ids of deleted rows are never given out again, not even those of emptied tables.
  db.exec(`INSERT INTO periods (ledger_id, period) VALUES (1, '2026-04');
    INSERT INTO ledgers (name, start_period, current_period) VALUES ('丙公司', '2026-01', '2026-01')`)
  // 40 was the highest id ever used, though the table was empty when it was migrated.
  expect(list(db, 'SELECT id FROM periods')).toEqual([[41]])
  // One more than the sequence value 9007199254740995, not one more than the remaining ledger 1.
  expect(list(db, 'SELECT CAST(max(id) AS TEXT) FROM ledgers')).toEqual([['9007199254740996']])
  expect(listConflicts(db)).toEqual([])
})

test('gives everybody the ledgers that they could open before there were grants', () => {
  const db = openLegacyBooks(USERS + LEDGERS)
  runDatabaseMigrations(db)
  // Two ordinary users times two ledgers give four grants; user 1 is an administrator and gets no
  // rows.
  expect(list(db, 'SELECT user_id, ledger_id FROM user_ledger_permissions ORDER BY 1, 2')).toEqual([
    [2, 1],
    [2, 2],
    [5, 1],
    [5, 2],
  ])
})

test('gives the subjects of non-profit ledgers their own categories', () => {
  const subject = (id: number, ledgerId: number, category: string, direction: number) =>
    `INSERT INTO subjects VALUES (${id}, ${ledgerId}, '${id}', '', NULL, '${category}', ${direction}, 0, 0, 1, 1, 'x');`
  const db = openLegacyBooks(
    LEDGERS +
      SUBJECTS +
      subject(1, 1, 'equity', -1) +
      subject(2, 2, 'equity', -1) +
      subject(3, 2, 'profit_loss', -1) +
      subject(4, 2, 'profit_loss', 1) +
      subject(5, 2, 'asset', 1),
  )
  runDatabaseMigrations(db)
  // Only ledger 2 is non-profit, so subject 1 stays equity. Its profit_loss subjects are split by
  // balance direction: -1 becomes income, 1 becomes expense. An asset keeps its category there
  // too.
  expect(list(db, 'SELECT id, category FROM subjects')).toEqual([
    [1, 'equity'],
    [2, 'net_assets'],
    [3, 'income'],
    [4, 'expense'],
    [5, 'asset'],
  ])
  const reason = '民非科目分类升级前原记录'
  // Subjects 1 and 5 weren't changed and so leave no record. The ids are strings, as source_key is
  // stored as text.
  expect(listConflicts(db)).toEqual(['2', '3', '4'].map((id) => [1, 'subjects', id, reason]))
})

test.each([
  {
    shape: 'without a counterpart',
    rows: `INSERT INTO cash_flow_mappings VALUES (3, 1, '1001', 1)`,
    kept: [],
    conflicts: [['3', '旧现金流映射无对方科目，无法自动匹配而舍弃']],
  },
  {
    shape: 'without a direction',
    rows: `ALTER TABLE cash_flow_mappings ADD COLUMN counterpart_subject_code TEXT;
      INSERT INTO cash_flow_mappings VALUES (3, 1, '1001', 1, NULL), (4, 1, '1001', 1, '6001')`,
    kept: [[4, '6001', 'inflow']],
    conflicts: [
      ['3', '旧现金流映射无对方科目，无法自动匹配而舍弃'],
      ['4', '旧现金流映射字段升级前原记录'],
    ],
  },
])('keeps the usable cash-flow rules $shape', ({ rows, kept, conflicts }) => {
  const db = openLegacyBooks(LEDGERS + MAPPINGS + rows)
  runDatabaseMigrations(db)
  // Rule 4 names no direction of its own; the expected inflow is that of cash flow item 1, to
  // which it points.
  expect(list(db, 'SELECT id, counterpart_subject_code, entry_direction FROM cash_flow_mappings')).toEqual(
    kept,
  )
  // Dropped and changed rules alike leave a record, so a rule that disappears can still be looked
  // up.
  expect(listConflicts(db)).toEqual(conflicts.map((conflict) => [1, 'cash_flow_mappings', ...conflict]))
})

test('fills in the periods of report snapshots and keeps the latest of each scope', () => {
  const snapshot = (id: number, type: string, label: string) =>
    `INSERT INTO report_snapshots VALUES (${id}, 1, '${type}', '', '${label}', NULL, 'x', '{}');`
  // Snapshots 1 and 2 share ledger, type and label, so they count as one scope. 2026.13 has the
  // shape of a month without being one.
  const db = openLegacyBooks(
    LEDGERS +
      SNAPSHOTS +
      snapshot(1, 'balance_sheet', '2024.02') +
      snapshot(2, 'balance_sheet', '2024.02') +
      snapshot(3, 'income_statement', '2026.01-2026.03') +
      snapshot(4, 'balance_sheet', '2026.13'),
  )
  runDatabaseMigrations(db)
  // For 2024-02 the month end is 2024-03-01 less a day, the 29th of a leap year. The range is cut
  // into characters 1 to 7 and 9 to 15. Snapshot 4 passes the pattern, but SQLite finds no date
  // for month 13, so as_of_date stays null, as it does for the income statement.
  expect(list(db, 'SELECT id, start_period, end_period, as_of_date FROM report_snapshots')).toEqual([
    [2, '2024-02', '2024-02', '2024-02-29'],
    [3, '2026-01', '2026-03', null],
    [4, '2026-13', '2026-13', null],
  ])
  const normalised = '报表期间元数据归一前原记录'
  // Labels of a single month are handled before ranges, so 4 comes before 3. Rows 1, 2 and 4 match
  // more than one of the steps, yet stand here once for that reason.
  expect(listConflicts(db).map(([, , id, reason]) => [id, reason])).toEqual([
    ['1', normalised],
    ['2', normalised],
    ['4', normalised],
    ['3', normalised],
    ['1', '重复报表范围：保留同范围最大 id'],
  ])
  // The record keeps the row from before the first change, when start_period was still empty.
  expect(
    list(db, `SELECT row_json ->> 'start_period' FROM migration_conflicts WHERE source_key = '2'`),
  ).toEqual([['']])
})

test('moves the start of a ledger to its first voucher, and the opening balances with it', () => {
  // The period column is put in before subject_code, because this case needs balances in two
  // months. The voucher has status 3, which the check for repeated numbers skips, but it still
  // counts towards the earliest month.
  const db =
    openLegacyBooks(`${LEDGERS}${VOUCHERS}${BALANCES.replace('subject_code', 'period TEXT, subject_code')}
    INSERT INTO vouchers VALUES (1, 1, '2026-02', '2026-02-01', 1, '记', 3, NULL, NULL, NULL, 0, 0, 'x', 'x');
    INSERT INTO initial_balances VALUES (1, 1, '2026-03', '1001', 500, 0), (2, 1, '2026-03', '1002', 600, 0),
      (3, 1, '2026-02', '1002', 700, 0), (4, 2, '2026-05', '1001', 800, 0)`)
  runDatabaseMigrations(db)
  expect(list(db, 'SELECT start_period FROM ledgers')).toEqual([['2026-02'], ['2026-05']])
  // Balance 1 moves along to 2026-02. Balance 2 stays, because that month already has a balance
  // for 1002, and neither amount may replace the other.
  expect(list(db, 'SELECT id, period, debit_amount FROM initial_balances')).toEqual([
    [1, '2026-02', 500],
    [2, '2026-03', 600],
    [3, '2026-02', 700],
    [4, '2026-05', 800],
  ])
  expect(listConflicts(db)).toEqual([
    [2, 'ledgers', '1', '账套启用期间归一前原记录'],
    [2, 'initial_balances', '1', '期初余额随账套启用期间前移前原记录'],
  ])
})

// In turn: nothing is earlier than the start; the current month alone can pull it back; 2025-13
// would sort first but is no period and is left out; and a start that isn't a month itself is
// never moved.
test.each([
  { start: '2026-03', current: '2026-04', earliest: null, moved: undefined },
  { start: '2026-03', current: '2026-02', earliest: '2026-05', moved: '2026-02' },
  { start: '2026-03', current: '2026-03', earliest: '2025-13', moved: undefined },
  { start: '2026', current: '2025-01', earliest: '2025-01', moved: undefined },
])('the start $start with $current and $earliest moves to $moved', ({ moved, ...ledger }) => {
  expect(planEarlierStart(ledger)).toBe(moved)
})

// The version tells which step refuses: 0 means that step 1 did, 1 that step 1 was finished and
// step 2 refused. The repeated cash flow rules get their inflow in step 1, so step 2 can compare
// complete keys.
test.each([
  {
    books: `${LEDGERS}${VOUCHERS}ALTER TABLE vouchers ADD COLUMN note TEXT; ALTER TABLE vouchers ADD COLUMN tag TEXT`,
    version: 0,
    message: '历史表 vouchers 存在未知列：note, tag，拒绝丢弃',
  },
  {
    books: 'CREATE TABLE system_settings (key TEXT)',
    version: 0,
    message: '历史表 system_settings 缺少必要列：value, updated_at',
  },
  {
    books: `${USERS}CREATE TRIGGER t AFTER DELETE ON users BEGIN SELECT 1; END`,
    version: 0,
    message: '不支持的历史 schema 对象：trigger t，请在副本上人工评估',
  },
  {
    books: `${LEDGERS}${VOUCHERS}INSERT INTO vouchers SELECT column1, 1, '2026-03', '2026-03-01', 1, '记', 0, NULL, NULL, NULL, 0, 0, 'x', 'x' FROM (VALUES (1), (2))`,
    version: 1,
    message:
      '有效凭证存在重复编号，拒绝自动删除：{"ledger_id":1,"period":"2026-03","voucher_word":"记","voucher_number":1}',
  },
  {
    books: `${LEDGERS}${MAPPINGS}ALTER TABLE cash_flow_mappings ADD COLUMN counterpart_subject_code TEXT;
      INSERT INTO cash_flow_mappings SELECT column1, 1, '1001', 1, '6001' FROM (VALUES (1), (2))`,
    version: 1,
    message:
      '现金流量匹配规则重复，拒绝自动裁决：{"ledger_id":1,"subject_code":"1001","counterpart_subject_code":"6001","entry_direction":"inflow"}',
  },
])('guesses nothing: $message', ({ books, version, message }) => {
  const db = openLegacyBooks(books)
  expect(() => runDatabaseMigrations(db)).toThrow(message)
  // A refused step must not raise the version, so that the next run tries it again.
  expect(list(db, 'PRAGMA user_version')).toEqual([[version]])
})
