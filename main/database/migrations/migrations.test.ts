/*
 * Runs the whole migration runner on real files, and once in memory, and checks what it returns,
 * what it leaves in the books and which recovery copies it keeps. The tests build books at a
 * chosen version, run the migrations on the shared connection and then read the database settings,
 * the rows and the backup folder. Failures come from rows that break the unique index of step 6,
 * from unknown objects, from a lock held elsewhere or from books and connections that the runner
 * refuses.
 */
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createTemporaryFolder } from '../../../test/support/temporaryFolder.ts'
import { CURRENT_SCHEMA_VERSION, createCurrentSchema } from '../schema.ts'
import { runDatabaseMigrations } from './migrations.ts'
import { SchemaMigrationError } from './schemaMigrationError.ts'

let folder: string
let books: string
let db: DatabaseSync

beforeEach(() => {
  folder = createTemporaryFolder()
  books = join(folder, 'books.db')
  // With no timeout a locked file fails at once, which the test with a second writer relies on.
  db = new DatabaseSync(books, { timeout: 0 })
})

afterEach(() => {
  if (db.isOpen) db.close()
})

/**
 * node:sqlite returns rows without a prototype; the spread turns them into plain objects.
 */
const query = (sql: string) =>
  db
    .prepare(sql)
    .all()
    .map((row) => ({ ...row }))
/**
 * The runner changes the version and works under an exclusive lock, so these three settings show
 * whether it put the connection back as it found it.
 */
const readSettings = () =>
  query('SELECT * FROM pragma_user_version, pragma_foreign_keys, pragma_locking_mode')

/**
 * Only voucher 1 is linked to record 6. Tests that need step 6 to fail link voucher 2 to the same
 * record. The amount is 2^53 + 1, too large for an exact JavaScript number.
 */
const ELECTRONIC_VOUCHER = `
  INSERT INTO users (id, username) VALUES (3, 'wang');
  INSERT INTO ledgers (id, name, start_period, current_period) VALUES (4, '甲公司', '2026-01', '2026-01');
  INSERT INTO vouchers (id, ledger_id, period, voucher_date, voucher_number)
    VALUES (1, 4, '2026-01', '2026-01-05', 1), (2, 4, '2026-01', '2026-01-06', 2);
  INSERT INTO electronic_voucher_files (id, ledger_id, original_name, stored_name, stored_path, sha256)
    VALUES (5, 4, 'a.pdf', 'b.pdf', '/b.pdf', 'c');
  INSERT INTO electronic_voucher_records (id, ledger_id, file_id, fingerprint, amount_cents) VALUES (6, 4, 5, 'd', 9007199254740993);
  INSERT INTO voucher_source_links (voucher_id, source_type, source_record_id) VALUES (1, 'electronic_voucher', 6);`

/** The steps that take books from the version to the current one. */
const stepsFrom = (version: number) =>
  Array.from({ length: CURRENT_SCHEMA_VERSION - version }, (_, index) => version + 1 + index)

/**
 * The rows must fit the schema of that version, and user_version is set here because the runner
 * picks its first step by it.
 */
function writeOlderBooks(version: number, rows: string): void {
  createCurrentSchema(db, version)
  db.exec(`${rows}; PRAGMA user_version = ${version}`)
}

test.each(['DELETE', 'WAL'])(
  'gives empty books in %s mode the current schema, and then only checks them',
  (mode) => {
    db.exec(`PRAGMA journal_mode = ${mode}`)
    const result = {
      fromVersion: 0,
      toVersion: CURRENT_SCHEMA_VERSION,
      created: true,
      applied: [],
      backupPath: null,
    }
    expect(runDatabaseMigrations(db)).toEqual(result)
    // The second run takes the short path for current books: it checks them and reports nothing
    // created or applied.
    expect(runDatabaseMigrations(db)).toEqual({
      ...result,
      fromVersion: CURRENT_SCHEMA_VERSION,
      created: false,
    })
    expect(readSettings()).toEqual([
      { user_version: CURRENT_SCHEMA_VERSION, foreign_keys: 1, locking_mode: 'normal' },
    ])
    // Empty books hold nothing worth a copy, so only the database and its own side files may be
    // there.
    expect(readdirSync(folder).filter((name) => !name.startsWith('books.db'))).toEqual([])
  },
)

test.each(['DELETE', 'WAL'])(
  'brings older books in %s mode up step by step, and keeps a copy from before',
  (mode) => {
    db.exec(`PRAGMA journal_mode = ${mode}`)
    writeOlderBooks(2, ELECTRONIC_VOUCHER)
    const { backupPath, ...result } = runDatabaseMigrations(db)
    expect(result).toEqual({
      fromVersion: 2,
      toVersion: CURRENT_SCHEMA_VERSION,
      created: false,
      applied: stepsFrom(2),
    })
    // Step 3 adds both columns with a default of 1, which the existing user receives.
    expect(query('SELECT id, auth_revision, is_enabled FROM users')).toEqual([
      { id: 3, auth_revision: 1, is_enabled: 1 },
    ])
    // The cast to text keeps the amount exact on its way into JavaScript.
    expect(
      query('SELECT id, CAST(amount_cents AS TEXT) AS cents, last_error FROM electronic_voucher_records'),
    ).toEqual([{ id: 6, cents: '9007199254740993', last_error: null }])

    // The copy lies in a folder of its own inside schema-backups, next to its manifest, hence two
    // levels up.
    expect(dirname(dirname(backupPath!))).toBe(join(folder, 'schema-backups'))
    const manifest = readFileSync(join(dirname(backupPath!), 'manifest.json'), 'utf8')
    expect(JSON.parse(manifest)).toEqual({
      sourcePath: books,
      sourceVersion: 2,
      targetVersion: CURRENT_SCHEMA_VERSION,
      createdAt: expect.stringMatching(/^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z$/),
      sha256: createHash('sha256').update(readFileSync(backupPath!)).digest('hex'),
    })
    // The lock is given up: another process may write again.
    const other = new DatabaseSync(books, { timeout: 0 })
    other.exec(`UPDATE users SET real_name = '王'`)
    other.close()
  },
)

test('a step that fails leaves the books at the step before it, and the next run goes on from there', () => {
  writeOlderBooks(3, ELECTRONIC_VOUCHER)
  // The second link to record 6 blocks the unique index of step 6. Foreign keys are switched off
  // to see that a failed run leaves them off rather than at the usual 1.
  db.exec(`INSERT INTO voucher_source_links (voucher_id, source_type, source_record_id) VALUES (2, 'electronic_voucher', 6);
    PRAGMA foreign_keys = OFF`)
  let failure: unknown
  try {
    runDatabaseMigrations(db, { backupDirectory: join(folder, 'copies') })
  } catch (error) {
    failure = error
  }
  expect(failure).toBeInstanceOf(SchemaMigrationError)
  const { fromVersion, migrationVersion, backupPath, message } = failure as SchemaMigrationError
  expect({ fromVersion, migrationVersion }).toEqual({ fromVersion: 3, migrationVersion: 6 })
  expect(dirname(dirname(backupPath!))).toBe(join(folder, 'copies'))
  expect(message).toBe(
    `数据库迁移失败（源版本 3，步骤 6，目标版本 ${CURRENT_SCHEMA_VERSION}，恢复副本 ${backupPath}）：UNIQUE constraint failed: voucher_source_links.source_record_id`,
  )
  // Steps 4 and 5 had committed by themselves and stay; only step 6 was rolled back, so the books
  // stand at version 5.
  expect(readSettings()).toEqual([{ user_version: 5, foreign_keys: 0, locking_mode: 'normal' }])
  expect(query('SELECT count(*) AS links FROM voucher_source_links')).toEqual([{ links: 2 }])

  // Without the second link the index can be built, and only step 6 is left to run.
  db.exec('DELETE FROM voucher_source_links WHERE voucher_id = 2')
  expect(runDatabaseMigrations(db)).toMatchObject({ fromVersion: 5, applied: stepsFrom(5) })
})

test('books that cannot be migrated keep one copy, however often they are tried', () => {
  writeOlderBooks(5, ELECTRONIC_VOUCHER)
  db.exec(
    `INSERT INTO voucher_source_links (voucher_id, source_type, source_record_id) VALUES (2, 'electronic_voucher', 6)`,
  )
  // This imitates the folder of a run that was killed while it made its copy, with the marker file
  // still in it.
  const killed = join(folder, 'schema-backups', 'migration-killed')
  mkdirSync(killed, { recursive: true })
  for (const name of ['unfinished', 'before.sqlite']) writeFileSync(join(killed, name), '')

  const listCopies = () => readdirSync(join(folder, 'schema-backups'), { recursive: true }).sort()
  expect(() => runDatabaseMigrations(db)).toThrow('UNIQUE constraint failed')
  const copies = listCopies()
  // The first entry is the folder of the new copy, which slice skips. Nothing remains of the
  // killed one.
  expect(copies.map((name) => basename(name as string)).slice(1)).toEqual(['before.sqlite', 'manifest.json'])
  // The second failure must name the copy from the first run, as the books have not changed since.
  expect(() => runDatabaseMigrations(db)).toThrow(join(copies[0] as string, 'before.sqlite'))
  expect(listCopies()).toEqual(copies)

  // Another state of the books is worth another copy.
  db.exec(`UPDATE users SET real_name = '王'`)
  expect(() => runDatabaseMigrations(db)).toThrow('UNIQUE constraint failed')
  // Two copies, each listed as a folder, a database and a manifest, make six entries.
  expect(listCopies()).toHaveLength(6)
})

test('changes nothing in books that hold what no release ever wrote', () => {
  db.exec('CREATE TABLE notes (text)')
  // Unknown objects are refused before the recovery copy is made, so the message says 无 and no
  // backup folder appears.
  expect(() => runDatabaseMigrations(db)).toThrow(
    `数据库迁移失败（源版本 0，步骤 1，目标版本 ${CURRENT_SCHEMA_VERSION}，恢复副本 无）：不支持的历史 schema 对象：table notes，请在副本上人工评估`,
  )
  expect(existsSync(join(folder, 'schema-backups'))).toBe(false)
})

test('migrates books in memory without a copy', () => {
  db.close()
  // The new connection replaces the shared one, so the helpers use it and afterEach closes it. Its
  // location is null, which is why no copy is made.
  db = new DatabaseSync(':memory:')
  writeOlderBooks(5, ELECTRONIC_VOUCHER)
  expect(runDatabaseMigrations(db)).toMatchObject({ applied: stepsFrom(5), backupPath: null })
})

test.each([
  {
    refused: 'a transaction',
    prepare: () => db.exec('BEGIN'),
    message: '迁移 runner 不允许嵌套在外部事务中',
  },
  {
    refused: 'a connection that may only read',
    // The books are already written by now; the connection is only reopened, without the right to
    // write.
    prepare() {
      db.close()
      db = new DatabaseSync(books, { readOnly: true })
    },
    message: '账簿文件不能写入：',
  },
  {
    refused: 'books of a newer program',
    prepare: () => db.exec(`PRAGMA user_version = ${CURRENT_SCHEMA_VERSION + 1}`),
    message: `不支持的数据库版本 ${CURRENT_SCHEMA_VERSION + 1}，当前程序最高支持 ${CURRENT_SCHEMA_VERSION}；禁止降级写入`,
  },
  {
    refused: 'damaged books',
    // The version is current, so no step runs and it is the plain check that finds the missing
    // index.
    prepare: () => db.exec('DROP INDEX idx_vouchers_date'),
    message: '数据库 schema 对象数量与当前版本不一致',
  },
])('refuses $refused', ({ prepare, message }) => {
  // The books start out complete and current, so each refusal comes from what prepare does.
  writeOlderBooks(CURRENT_SCHEMA_VERSION, '')
  prepare()
  expect(() => runDatabaseMigrations(db)).toThrow(message)
})

test('waits for no other writer longer than the connection does', () => {
  writeOlderBooks(5, '')
  const other = new DatabaseSync(books)
  // This takes the write lock without changing anything. The run fails before it reaches a step or
  // a copy, so the message gives the step it would have started with, 5 + 1 = 6, and no copy.
  other.exec('BEGIN IMMEDIATE')
  expect(() => runDatabaseMigrations(db)).toThrow(
    /^数据库迁移失败（源版本 5，步骤 6，.*无）：账簿正被其他程序使用，请稍后重试$/,
  )
  other.exec('COMMIT')
  // The failed wait must leave the connection usable, so the same one migrates as soon as the lock
  // is free.
  expect(runDatabaseMigrations(db)).toMatchObject({ applied: stepsFrom(5) })
  other.close()
})
