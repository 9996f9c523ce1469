/*
 * Checks the schema by its texts and by how its triggers and constraints behave. The behaviour
 * tests each fill a database with BOOKS and run one change, so their expected values depend on the
 * ids and links in that data.
 */
import { createHash } from 'node:crypto'
import { DatabaseSync } from 'node:sqlite'
import { expect, test } from 'vitest'
import { openTestDatabase } from '../../test/support/testDatabase.ts'
import { getSchemaObjects, normalizeSql } from './migrations/migrationSchema.ts'
import { createCurrentSchema } from './schema.ts'

// The version is given as 6 and not as the current one, so the digest keeps its meaning when the
// program moves on. The texts are joined in the order getSchemaObjects returns them, so a
// different order changes the digest as well.
test('version 6 has the texts that stand in every file of that version, which is refused when a single blank differs', () => {
  const db = new DatabaseSync(':memory:')
  createCurrentSchema(db, 6)
  const texts = getSchemaObjects(db).map(({ sql }) => normalizeSql(sql))
  const digest = createHash('sha256').update(texts.join('\n')).digest('hex')
  expect(digest).toBe('a5845ea406d90545603059c560af92790893b20dc0077dac179f9942835204fb')
})

/**
 * User 1 alone may use the ledger, while user 2 created both vouchers. Each user gets one session
 * that carries the user's present auth_revision, and printf pads the id to 64 digits to make a
 * distinct token_hash.
 */
const BOOKS = `
  INSERT INTO users (id, username) VALUES (1, 'wang'), (2, 'li');
  INSERT INTO ledgers (id, name, start_period, current_period) VALUES (1, '甲公司', '2026-01', '2026-01');
  INSERT INTO user_ledger_permissions (user_id, ledger_id) VALUES (1, 1);
  INSERT INTO vouchers (id, ledger_id, period, voucher_date, voucher_number, creator_id)
    VALUES (1, 1, '2026-01', '2026-01-05', 1, 2), (2, 1, '2026-01', '2026-01-06', 2, 2);
  INSERT INTO voucher_entries (voucher_id, subject_code) VALUES (1, '1001'), (2, '1001');
  INSERT INTO voucher_source_links (voucher_id, source_type, source_record_id) VALUES (1, 'electronic_voucher', 7);
  INSERT INTO auth_sessions (token_hash, user_id, auth_revision, created_at)
    SELECT printf('%064d', id), id, auth_revision, '2026-01-01' FROM users;`

// Writing the same password_hash again counts as no change. Moving the permission from user 1 to
// user 2 affects both of them, and deleting the ledger reaches user 1 through the permission that
// goes with it.
test.each<[change: string, endsSessionsOf: number[]]>([
  [`UPDATE users SET real_name = '王' WHERE id = 1`, []],
  ['UPDATE users SET password_hash = password_hash', []],
  [`UPDATE users SET password_hash = 'x' WHERE id = 1`, [1]],
  ['UPDATE users SET is_enabled = 0 WHERE id = 2', [2]],
  ['INSERT INTO user_ledger_permissions (user_id, ledger_id) VALUES (2, 1)', [2]],
  ['UPDATE user_ledger_permissions SET user_id = 2', [1, 2]],
  ['DELETE FROM ledgers', [1]],
])('%s ends the sessions of the users %j', (change, endsSessionsOf) => {
  const db = openTestDatabase()
  db.exec(BOOKS)
  const listUsers = () =>
    db
      .prepare(
        `SELECT id, auth_revision AS revision, (SELECT count(*) FROM auth_sessions WHERE user_id = users.id) AS sessions
         FROM users ORDER BY id`,
      )
      .all() as { id: number; revision: number; sessions: number }[]
  const before = listUsers()
  db.exec(change)
  // A listed user must have a revision higher by exactly 1 and no session left. The others must be
  // unchanged, so a trigger that ends too many sessions fails here too.
  expect(listUsers()).toEqual(
    before.map((user) =>
      endsSessionsOf.includes(user.id) ? { ...user, revision: user.revision + 1, sessions: 0 } : user,
    ),
  )
})

// In each case the second statement clears what blocks the first: voucher 1 gives up number 1 once
// its status is 3, its deletion frees source record 7, and deleting the ledger removes the
// vouchers that still name user 2 as creator.
test.each([
  {
    refused: `UPDATE vouchers SET voucher_number = 1 WHERE id = 2`,
    after: `UPDATE vouchers SET status = 3 WHERE id = 1`,
  },
  {
    refused: `INSERT INTO voucher_source_links (voucher_id, source_type, source_record_id) VALUES (2, 'electronic_voucher', 7)`,
    after: `DELETE FROM vouchers WHERE id = 1`,
  },
  { refused: `DELETE FROM users WHERE id = 2`, after: `DELETE FROM ledgers WHERE id = 1` },
])('"$refused" is possible only after "$after"', ({ refused, after }) => {
  const db = openTestDatabase()
  db.exec(BOOKS)
  // A statement that breaks a constraint is undone as a whole, so the data is still that of BOOKS
  // when the same statement is tried again below.
  expect(() => db.exec(refused)).toThrow(/constraint failed/)
  db.exec(after)
  db.exec(refused)
})
