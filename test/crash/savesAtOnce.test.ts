/*
 * Checks what happens when several programs write to one database. In the first test four
 * processes save 25 vouchers each, held back by a lock until all are ready, and the numbers they
 * print must fit together without gap or double. In the second, another connection keeps the lock
 * until the save gives up. Both begin with new books and one ledger from beforeEach.
 */
import { DatabaseSync } from 'node:sqlite'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { createCommandContext } from '../../main/commands/framework/context.ts'
import type { CommandContext } from '../../main/commands/framework/types.ts'
import { closeDatabase, getDatabase, getDatabasePath } from '../../main/database/connection.ts'
import {
  clearRuntimeContext,
  createNodeRuntimeContext,
  setRuntimeContext,
} from '../../main/runtime/runtimeContext.ts'
import { issueSession, resolveSessionActor } from '../../main/security/sessionAuthority.ts'
import { initializeDatabase } from '../../main/services/databaseStart/init.ts'
import { createTestLedger, saveTestVoucher } from '../support/books.ts'
import { startSecondProcess } from '../support/secondProcess.ts'
import { createTemporaryFolder } from '../support/temporaryFolder.ts'

const PROCESSES = 4
const VOUCHERS = 25

let appDataPath: string
let context: CommandContext
let ledgerId: number

beforeEach(async () => {
  appDataPath = createTemporaryFolder()
  onTestFinished(() => {
    closeDatabase()
    clearRuntimeContext()
  })
  setRuntimeContext(createNodeRuntimeContext({ appDataPath }))
  initializeDatabase({ initialAdminPassword: 'many' })
  context = createCommandContext({
    actor: resolveSessionActor(getDatabase(), issueSession(getDatabase(), 1), 'cli'),
  })
  ledgerId = await createTestLedger(context)
})

/**
 * Each process opens the database that beforeEach has already set up and resolves its actor from
 * the session passed on. It reports ready before its first save, because that save has to wait for
 * the lock.
 */
const SAVE_VOUCHERS = `
  import { saveTestVoucher } from './test/support/books.ts'
  import { createCommandContext } from './main/commands/framework/context.ts'
  import { getDatabase } from './main/database/connection.ts'
  import { createNodeRuntimeContext, setRuntimeContext } from './main/runtime/runtimeContext.ts'
  import { resolveSessionActor } from './main/security/sessionAuthority.ts'
  setRuntimeContext(createNodeRuntimeContext({ appDataPath: process.env.BOOKS_ROOT }))
  const actor = resolveSessionActor(getDatabase(), JSON.parse(process.env.SESSION), 'cli')
  ready()
  for (let count = 0; count < ${VOUCHERS}; count += 1) {
    const { voucherNumber } = await saveTestVoucher(createCommandContext({ actor }), 1)
    console.log(voucherNumber)
  }
  process.exit()`

test('several processes save at once, each voucher under a number of its own', async () => {
  const env = { BOOKS_ROOT: appDataPath, SESSION: JSON.stringify(context.actor!.session) }
  const processes = Array.from({ length: PROCESSES }, () => startSecondProcess(SAVE_VOUCHERS, env))
  // All wait for the lock and start together when it is given up.
  getDatabase().exec('BEGIN IMMEDIATE')
  await Promise.all(processes.map(({ ready }) => ready))
  getDatabase().exec('ROLLBACK')
  const outputs = await Promise.all(processes.map(({ ended }) => ended))
  // Every number is printed with a line break, so the outputs can simply be joined. A line that is
  // no number becomes NaN and fails the comparison.
  const numbers = outputs.join('').trim().split('\n').map(Number)
  // The numbers 1 to 100 must each occur once, whichever process received them. Two saves that
  // read the same highest number would show as a double.
  const all = Array.from({ length: PROCESSES * VOUCHERS }, (_, index) => index + 1)
  expect(numbers.sort((left, right) => left - right)).toEqual(all)
})

test('a save that waits too long for another program says so', async () => {
  // A second connection stands in for the other program, since SQLite locks between connections
  // even within one process.
  const other = new DatabaseSync(getDatabasePath())
  onTestFinished(() => other.close())
  other.exec('BEGIN IMMEDIATE')
  // Shortens the wait for the lock to 10 milliseconds, so the refusal comes at once.
  getDatabase().exec('PRAGMA busy_timeout = 10')
  await expect(saveTestVoucher(context, ledgerId)).rejects.toThrow('账簿正被其他程序使用，请稍后重试')
  other.exec('ROLLBACK')
  // The failed save has used up no number: the first one to succeed gets 1.
  expect(await saveTestVoucher(context, ledgerId)).toMatchObject({ voucherNumber: 1 })
})
