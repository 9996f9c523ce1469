/*
 * Holds the integrity check against sound databases, which must pass without an error, and against
 * an orphaned row and a damaged page, which must each be reported.
 */
import { closeSync, openSync, writeSync } from 'node:fs'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { expect, onTestFinished, test } from 'vitest'
import { createTemporaryFolder } from '../../test/support/temporaryFolder.ts'
import { openTestDatabase } from '../../test/support/testDatabase.ts'
import { checkDatabaseIntegrity } from './databaseIntegrity.ts'
import { createCurrentSchema } from './schema.ts'

test('names the rows whose parent is missing, whether or not foreign keys are enforced', () => {
  const db = openTestDatabase()
  // Enforcement is off so that a period of the absent ledger 5 can be inserted. Its id is 2^53 +
  // 1, which a JavaScript number would round to 9007199254740992.
  db.exec(`PRAGMA foreign_keys = OFF;
    INSERT INTO periods (id, ledger_id, period) VALUES (9007199254740993, 5, '2026-01')`)
  expect(() => checkDatabaseIntegrity(db)).toThrow(
    new Error(
      '数据库外键校验失败：[{"table":"periods","rowid":9007199254740993,"parent":"ledgers","fkid":0}]',
    ),
  )
  db.exec('DELETE FROM periods')
  checkDatabaseIntegrity(db)
})

test('finds a damaged page in the file', () => {
  const folder = createTemporaryFolder()
  const path = join(folder, 'books.db')
  let db = new DatabaseSync(path)
  createCurrentSchema(db)
  db.exec('PRAGMA wal_checkpoint')
  checkDatabaseIntegrity(db)
  const { rootpage } = db.prepare(`SELECT rootpage FROM sqlite_schema WHERE name = 'vouchers'`).get()!
  db.close()

  const file = openSync(path, 'r+')
  // Pages count from 1, so page 3 of 4096 bytes starts at byte 8192. Overwriting its first 64
  // bytes destroys the header of the table's root page.
  writeSync(file, Buffer.alloc(64, 0xee), 0, 64, ((rootpage as number) - 1) * 4096)
  closeSync(file)
  db = new DatabaseSync(path)
  onTestFinished(() => db.close())
  expect(() => checkDatabaseIntegrity(db)).toThrow(/^数据库 quick_check 失败：\[\{"quick_check":"/)
})
