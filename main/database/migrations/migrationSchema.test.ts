/*
 * Checks the helpers that migrations use to compare a schema and to set rows aside. The schema
 * tests damage a fresh database and expect validateSchema to name the difference, by count first
 * and then by object. The archive test works on stored rows and reads back the JSON that SQLite
 * wrote.
 */
import { expect, test } from 'vitest'
import { openTestDatabase } from '../../../test/support/testDatabase.ts'
import { archiveRows, getColumnNames, normalizeSql, validateSchema } from './migrationSchema.ts'

// Quotes come off plain ASCII names only. A name with a blank or other letters keeps them, and so
// does "x""y", where the doubled quote is part of the name.
test.each([
  {
    sql: 'CREATE TABLE if not exists  "users" (\n  id INTEGER\n)',
    normal: 'CREATE TABLE users ( id INTEGER )',
  },
  { sql: 'CREATE TABLE "凭证" ("a b", "x""y")', normal: 'CREATE TABLE "凭证" ("a b", "x""y")' },
  { sql: "\tCHECK(kind IN ('a',  'b')) ", normal: "CHECK(kind IN ('a', 'b'))" },
])('evens out $sql', ({ sql, normal }) => {
  expect(normalizeSql(sql)).toBe(normal)
})

const WRONG_COUNT = '数据库 schema 对象数量与当前版本不一致'

// Damage that changes the number of objects fails on the count. Replacing an index or adding a
// column keeps the number, so only the comparison of the stored texts finds it. The trigger
// sqlitex counts like any other, because only SQLite's own tables are left out.
test.each([
  { damage: 'CREATE INDEX idx_extra ON vouchers(status)', message: WRONG_COUNT },
  { damage: 'CREATE VIEW totals AS SELECT 1', message: WRONG_COUNT },
  { damage: 'DROP TRIGGER users_security_revision', message: WRONG_COUNT },
  { damage: 'CREATE TRIGGER sqlitex AFTER INSERT ON users BEGIN SELECT 1; END', message: WRONG_COUNT },
  {
    damage: 'DROP INDEX idx_vouchers_date; CREATE INDEX idx_vouchers_date ON vouchers(period)',
    message: '数据库 schema 校验失败：index idx_vouchers_date',
  },
  {
    damage: 'ALTER TABLE periods ADD COLUMN note TEXT',
    message: '数据库 schema 校验失败：table periods',
  },
])('refuses books after $damage', ({ damage, message }) => {
  const db = openTestDatabase()
  validateSchema(db)
  db.exec(damage)
  // An Error object makes toThrow compare the whole message, where a string would accept a part of
  // it.
  expect(() => validateSchema(db)).toThrow(new Error(message))
})

test('compares tables alone where the indexes are still to come', () => {
  const db = openTestDatabase()
  // ANALYZE adds a sqlite_stat table, which must not count as an object of the schema.
  db.exec('DROP INDEX idx_vouchers_date; ANALYZE')
  validateSchema(db, false)
  expect(() => validateSchema(db)).toThrow(WRONG_COUNT)
})

test('sets a row aside whole, once, and in its first state', () => {
  const db = openTestDatabase()
  // The id is 2^53 + 1, which a JavaScript number would round to 9007199254740992. The second row
  // fails the condition and must stay out of the archive.
  db.exec(`INSERT INTO operation_logs (id, module, action, details_json, target_id)
    VALUES (9007199254740993, 'it''s', '登录', x'00ff', NULL), (2, 'other', 'other', '', '')`)
  archiveRows(db, 'operation_logs', 'id > 2', '原因', 1)
  db.exec(`UPDATE operation_logs SET module = 'changed'`)
  // The row now reads 'changed', but the same row and reason conflict with the first copy, which
  // stays.
  archiveRows(db, 'operation_logs', 'id > 2', '原因', 1)
  const rows = db.prepare('SELECT table_name, source_key, reason, row_json FROM migration_conflicts').all()
  expect(rows).toMatchObject([
    { table_name: 'operation_logs', source_key: '9007199254740993', reason: '原因' },
  ])
  const json = rows[0]!.row_json as string
  // The digits are checked in the raw text, since JSON.parse would round them.
  expect(json).toMatch(/^\{"id":9007199254740993,/)
  const { id, created_at, ...rest } = JSON.parse(json)
  expect(rest).toMatchObject({
    module: "it's",
    action: '登录',
    target_id: null,
    details_json: { __sqlite_blob_hex: '00FF' },
  })
  expect(Object.keys(JSON.parse(json))).toEqual(getColumnNames(db, 'operation_logs'))
})
