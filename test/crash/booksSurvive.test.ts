/*
 * Starts the bookkeeper in a second process again and again on one folder, kills it after a random
 * time and opens the books here. Each round expects a sound database without half vouchers, gaps
 * in the numbers, unsettled operations or strays, and everything told in this round or an earlier
 * one. The connection is closed at the end of a round, before the next process takes the books
 * over.
 */
import { existsSync, readdirSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { expect, onTestFinished, test } from 'vitest'
import { closeDatabase, getDatabase, getDatabasePath } from '../../main/database/connection.ts'
import {
  clearRuntimeContext,
  createNodeRuntimeContext,
  setRuntimeContext,
} from '../../main/runtime/runtimeContext.ts'
import { initializeDatabase } from '../../main/services/databaseStart/init.ts'
import { FileOperationJournal } from '../../main/services/operations/fileOperationJournal.ts'
import { startSecondProcess } from '../support/secondProcess.ts'
import { createTemporaryFolder } from '../support/temporaryFolder.ts'

/** How long the application is started and killed; CRASH_TEST_SECONDS=600 looks for the rare moments. */
const SECONDS = Number(process.env.CRASH_TEST_SECONDS ?? 5)

/**
 * writeSync hands a line over before the work goes on. Lines still waiting inside the process
 * would be lost with the kill, and the test would check less than was done.
 */
const KEEP_BOOKS = `
  import { keepBooks } from './test/crash/bookkeeper.ts'
  import { createNodeRuntimeContext, setRuntimeContext } from './main/runtime/runtimeContext.ts'
  import { writeSync } from 'node:fs'
  setRuntimeContext(createNodeRuntimeContext({ appDataPath: process.env.BOOKS_ROOT }))
  ready()
  keepBooks((done) => writeSync(1, done + '\\n'))`

test(
  'whenever the application is killed, what it had told is there and nothing else stops it',
  async () => {
    const appDataPath = createTemporaryFolder()
    onTestFinished(() => {
      closeDatabase()
      clearRuntimeContext()
    })
    setRuntimeContext(createNodeRuntimeContext({ appDataPath }))
    const told: string[] = []
    const hasImported = () => told.some((line) => line.startsWith('import'))
    let longestLifeMs = 500
    // The rounds go on past the set time until an import has been told, since otherwise no told
    // import would have been checked. The test's timeout ends a run that does not get that far.
    for (const end = Date.now() + SECONDS * 1000; Date.now() < end || !hasImported(); ) {
      const application = startSecondProcess(KEEP_BOOKS, { BOOKS_ROOT: appDataPath })
      await application.ready
      await wait(Math.random() * longestLifeMs)
      await application.kill()
      const output = await application.ended
      // Drops what follows the last line break: nothing after a complete line, or a line that the
      // kill cut short.
      told.push(...output.split('\n').slice(0, -1))
      // A busy machine takes longer to get as far as an import.
      if (!hasImported()) longestLifeMs *= 1.5
      expect(told.filter((line) => !/^(voucher|import) [\w-]+$/.test(line))).toEqual([])

      // The faults are looked for after the application's own start, because that start is
      // expected to settle what the kill interrupted.
      initializeDatabase({ initialAdminPassword: 'crash' })
      expect(findFaults()).toEqual({
        check: 'ok',
        halfVouchers: 0,
        misnumbered: 0,
        unsettled: [],
        strays: [],
      })
      const kept = new Set(listKept())
      // Compares in one direction only: the books may hold a voucher or import that was finished
      // but not yet told.
      expect(told.filter((line) => !kept.has(line))).toEqual([])
      closeDatabase()
    }
  },
  SECONDS * 1000 + 30_000,
)

/** All vouchers and imports in the books, in the words in which the application tells them. */
function listKept(): string[] {
  const rows = getDatabase()
    .prepare(
      `SELECT 'voucher ' || voucher_number AS line FROM vouchers
       UNION ALL SELECT 'import ' || target_id FROM operation_logs WHERE action = 'import'`,
    )
    .all()
  return rows.map(({ line }) => line as string)
}

/**
 * Misnumbered is the larger of highest number and count, less the distinct numbers. Numbers 1, 2,
 * 4 give 4 - 3 = 1 for the gap, 1, 2, 2 give 3 - 2 = 1 for the double, and empty books give 0.
 * This works over the whole table because the bookkeeper uses one ledger. A voucher without its
 * log entry counts as half too.
 */
function findFaults() {
  const db = getDatabase()
  const { halfVouchers, misnumbered } = db
    .prepare(
      `SELECT max(coalesce(max(voucher_number), 0), count(*)) - count(DISTINCT voucher_number) AS misnumbered, count(*) FILTER (
         WHERE (SELECT count(*) <> 2 OR sum(debit_amount) <> sum(credit_amount)
                FROM voucher_entries WHERE voucher_id = vouchers.id)
           OR NOT EXISTS (SELECT 1 FROM operation_logs WHERE action = 'create' AND target_id = vouchers.id)
       ) AS halfVouchers FROM vouchers`,
    )
    .get()!
  const journal = new FileOperationJournal(getDatabasePath())
  const unsettled = journal.listUnsettled()
  journal.close()
  return {
    check: db.prepare('PRAGMA quick_check').get()!.quick_check,
    halfVouchers,
    misnumbered,
    unsettled,
    strays: listStrays(),
  }
}

/** What interrupted work has left beside the books, and attachments of imports that never happened. */
function listStrays(): string[] {
  const folder = dirname(getDatabasePath())
  const attachments = existsSync(join(folder, 'import-assets'))
    ? readdirSync(join(folder, 'import-assets'))
    : []
  // The folder of an import's attachments bears the operation's id, so one without a matching log
  // entry is a stray.
  const kept = new Set(listKept())
  return [
    ...readdirSync(folder).filter((name) => /recovery|staging|incoming|operation-/.test(name)),
    ...attachments.filter((operationId) => !kept.has(`import ${operationId}`)),
  ]
}
