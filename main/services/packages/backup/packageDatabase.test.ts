/*
 * Runs the private-database helpers on real files in a temporary folder: one test puts an old
 * journal back beside the database after a commit, the other checks the finished file anew after
 * each change to it.
 */
import { copyFileSync, existsSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { createTemporaryFolder } from '../../../../test/support/temporaryFolder.ts'
import { assertHoldsLedger, withPrivateDatabase } from './packageDatabase.ts'

test('a virus scanner that keeps an old journal alive undoes nothing', () => {
  const path = join(createTemporaryFolder(), 'package.db')
  const [journal, kept] = [`${path}-journal`, `${path}-kept`]
  const count = withPrivateDatabase(path, (db) => {
    db.exec('CREATE TABLE vouchers (id); BEGIN; INSERT INTO vouchers VALUES (1)')
    // With its journal in memory SQLite leaves no such file here, and both copies are skipped. A
    // journal on disk would come back after the commit and could make the next read undo the
    // insert.
    if (existsSync(journal)) copyFileSync(journal, kept)
    db.exec('COMMIT')
    if (existsSync(kept)) copyFileSync(kept, journal)
    return db.prepare('SELECT count(*) AS count FROM vouchers').get()!.count
  })
  expect(count).toBe(1)
})

test('a finished file that lacks a voucher, the ledger or everything is no backup', () => {
  const path = join(createTemporaryFolder(), 'package.db')
  const check = () => assertHoldsLedger(path, { ledgerId: 7, voucherCount: 2 })
  const write = (sql: string) => withPrivateDatabase(path, (db) => db.exec(sql))
  const missing = '备份文件没有完整写入磁盘'
  write('')
  expect(check).toThrow(missing)
  // Both vouchers are there, but no ledger has id 7, so the query answers no row and its count is
  // undefined, not 2.
  write('CREATE TABLE ledgers (id); CREATE TABLE vouchers (id); INSERT INTO vouchers VALUES (1), (2)')
  expect(check).toThrow(missing)
  write('INSERT INTO ledgers VALUES (7)')
  check()
  write('DELETE FROM vouchers WHERE id = 2')
  expect(check).toThrow(missing)
})
