/*
 * Exercises the two envelopes around a command's operation, the plain one and the audited one that
 * runs it in a write transaction. Failures must come back as a result instead of a rejection, an
 * ended session must stop the operation, and a failed audited operation must leave no row. Every
 * test works on its own fresh database.
 */
import type { DatabaseSync } from 'node:sqlite'
import { beforeEach, expect, test } from 'vitest'
import { createTestContext } from '../../../test/support/commandContext.ts'
import { openTestDatabase } from '../../../test/support/testDatabase.ts'
import { CommandError } from '../../runtime/commandError.ts'
import { withAuditedCommandResult } from './auditedResult.ts'
import { requireCommandActor } from './authz.ts'
import { createCommandContext } from './context.ts'
import { withCommandResult } from './result.ts'

const SESSION_DENIED = {
  status: 'error',
  data: null,
  error: { code: 'UNAUTHORIZED', message: '登录态已失效或无权访问，请重新登录', details: null },
}

let db: DatabaseSync

beforeEach(() => {
  db = openTestDatabase()
})

test.each<[what: string, thrown: unknown, error: object]>([
  [
    'a refusal',
    new CommandError('CONFLICT', '期间已结账', { period: '2025-01' }),
    { code: 'CONFLICT', message: '期间已结账', details: { period: '2025-01' } },
  ],
  [
    'a bug',
    new TypeError('x is undefined'),
    { code: 'INTERNAL_ERROR', message: 'x is undefined', details: null },
  ],
  [
    'a full disk',
    Object.assign(new Error('ENOSPC: no space left'), { code: 'ENOSPC', syscall: 'write', path: '/a.xlsx' }),
    { code: 'INTERNAL_ERROR', message: '磁盘空间不足：/a.xlsx', details: null },
  ],
  ['no error at all', 'text', { code: 'INTERNAL_ERROR', message: '未知错误', details: null }],
])('%s comes back as a failed result, thrown at once or later', async (_, thrown, error) => {
  const context = createTestContext({ db })
  // The callback throws synchronously, yet the envelope must still give a promise that resolves,
  // just as for the rejected one below.
  const atOnce = withCommandResult(context, () => {
    throw thrown
  })
  const later = withCommandResult(context, () => Promise.reject(thrown))
  expect(await atOnce).toEqual({ status: 'error', data: null, error })
  expect(await later).toEqual(await atOnce)
})

test.each([withCommandResult, withAuditedCommandResult])(
  'no command starts once its session has ended',
  async (envelope) => {
    const context = createTestContext({ db, permissions: { audit: true } })
    // The change comes after the context was made, so the envelope has to look at the database
    // again; the actor held in the context still carries the old rights.
    db.exec(`UPDATE users SET permissions = '{}'`)
    let ran = false
    const result = await envelope(context, () => {
      ran = true
    })
    expect(result).toEqual(SESSION_DENIED)
    expect(ran).toBe(false)
  },
)

test('a session that ends while the command waits for the write lock stops it before it writes', async () => {
  const context = createTestContext({ db })
  const userId = requireCommandActor(context.actor).id
  // The original method is kept because db.exec is replaced next; calling db.exec inside the
  // replacement would recurse without end.
  const execute = db.exec.bind(db)
  // The user is disabled after any check made before the transaction and just before the lock is
  // taken, so only a check made under the lock can notice it. The update runs outside the
  // transaction and is not undone by its rollback.
  db.exec = (sql) => {
    // Another process changes the user just before this one gets the lock.
    if (sql === 'BEGIN IMMEDIATE') execute(`UPDATE users SET is_enabled = 0 WHERE id = ${userId}`)
    execute(sql)
  }
  const result = await withAuditedCommandResult(context, () => insertLogRow(db))
  expect(result).toEqual(SESSION_DENIED)
  expect(countLogRows(db)).toBe(0)
})

// In the promise case the row is already inserted when the promise is seen, so refusing it is not
// enough: the transaction must be rolled back too. A callback declared async is told apart by its
// own message.
test.each<[what: string, operation: () => unknown, message: string]>([
  [
    'throws after it has written',
    () => {
      insertLogRow(db)
      throw new Error('写入失败')
    },
    '写入失败',
  ],
  ['answers a promise', () => Promise.resolve(insertLogRow(db)), '审计事务不允许返回 Promise'],
  ['is declared asynchronous', async () => insertLogRow(db), '审计事务不允许异步回调'],
  ['needs a user and has none', () => requireCommandActor(null), SESSION_DENIED.error.message],
])('an operation that %s leaves nothing behind', async (_, operation, message) => {
  // With no actor there is no session to check, so the operations do start and the last case fails
  // only when it asks for its user.
  const context = createCommandContext({ db, actor: null })
  const result = await withAuditedCommandResult(context, operation)
  expect(result.error?.message).toBe(message)
  expect(countLogRows(db)).toBe(0)
  // An open transaction left on this connection would make the next BEGIN fail.
  expect(db.isTransaction).toBe(false)
})

function insertLogRow(db: DatabaseSync): void {
  db.exec(`INSERT INTO operation_logs (module, action) VALUES ('test', 'write')`)
}

function countLogRows(db: DatabaseSync): unknown {
  return db.prepare('SELECT COUNT(*) AS count FROM operation_logs').get()?.count
}
