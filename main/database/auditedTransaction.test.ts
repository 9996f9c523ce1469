/*
 * Runs operations against a fresh in-memory database to show that a write transaction either
 * commits whole or leaves nothing behind. Each test ends by asking whether a transaction is still
 * open, since one left open would make the next BEGIN fail.
 */
import { DatabaseSync } from 'node:sqlite'
import { beforeEach, expect, test } from 'vitest'
import { assertSynchronousOperation, auditedTransaction } from './auditedTransaction.ts'

let db: DatabaseSync
const countRows = () => db.prepare('SELECT count(*) AS n FROM entries').get()!.n

beforeEach(() => {
  db = new DatabaseSync(':memory:')
  db.exec('CREATE TABLE entries (amount INTEGER NOT NULL)')
})

test('commits what the operation wrote and hands back its result', () => {
  expect(auditedTransaction(db, () => db.prepare('INSERT INTO entries VALUES (1)').run().changes)).toBe(1)
  expect([countRows(), db.isTransaction]).toEqual([1, false])
})

test('refuses an async operation before it runs', () => {
  let ran = false
  const operation = async () => {
    ran = true
  }
  expect(() => auditedTransaction(db, operation)).toThrow(new TypeError('审计事务不允许异步回调'))
  expect(() => assertSynchronousOperation(operation)).toThrow('审计事务不允许异步回调')
  expect([ran, db.isTransaction]).toEqual([false, false])
})

test.each<[string, () => unknown, string]>([
  ['throws', () => db.exec('INSERT INTO entries VALUES (NULL)'), 'NOT NULL'],
  ['returns a promise', () => Promise.resolve(), '审计事务不允许返回 Promise'],
  [
    'finds that SQLite has already rolled back',
    () => {
      // Ends the transaction from within, as SQLite itself may do on a full disk. Another ROLLBACK
      // would now fail with its own error; expecting the disk message proves that the first error
      // gets through.
      db.exec('ROLLBACK')
      throw new Error('database or disk is full')
    },
    'database or disk is full',
  ],
])('takes everything back when the operation %s', (_case, fail, message) => {
  const operation = () => {
    // This row is valid, so a count of 0 can only come from the rollback.
    db.exec('INSERT INTO entries VALUES (1)')
    return fail()
  }
  expect(() => auditedTransaction(db, operation)).toThrow(message)
  expect([countRows(), db.isTransaction]).toEqual([0, false])
})
