/*
 * Measures what saving a voucher costs beyond its bare inserts, and whether that cost grows with
 * the number of vouchers. Two databases are open: the large books on a connection of their own,
 * and new books on the process-wide one. Each round runs the inserts, a save in the large books
 * and a save in the new ones; the median of the large saves then goes into both comparisons.
 */
import type { DatabaseSync } from 'node:sqlite'
import type { CommandContext } from '../../main/commands/framework/types.ts'
import { createLedgerCommand } from '../../main/commands/ledgers/ledgerCommands.ts'
import { createVoucherCommand } from '../../main/commands/vouchers/voucherCommands.ts'
import { closeDatabase, getDatabase } from '../../main/database/connection.ts'
import { createNodeRuntimeContext, setRuntimeContext } from '../../main/runtime/runtimeContext.ts'
import { initializeDatabase } from '../../main/services/databaseStart/init.ts'
import { UNAUDITED } from '../../shared/vouchers/voucherStatus.ts'
import { runCommand } from '../../test/support/books.ts'
import { createTestContext } from '../../test/support/commandContext.ts'
import type { Measurement } from './all.ts'
import { createBenchFolder } from './support/benchFolder.ts'
import { openLargeBooks } from './support/largeBooks.ts'
import { compareTimes, timeInTurns } from './support/sideBySide.ts'

/**
 * The books grow as they are measured: by the end the new ones hold 500 vouchers and the large
 * ones 1,000 more than before.
 */
const ROUNDS = 500

/** The five lines of the measured voucher: subject, debit and credit in cents. */
const LINES = [
  ['1403', 100_00, 0],
  ['1405', 200_00, 0],
  ['6601', 300_00, 0],
  ['6602', 400_00, 0],
  ['2202', 0, 1000_00],
] as const

const SUMMARY = '支付供应商货款'

/**
 * Saves vouchers in turn through the command, on books with 200,000 of them and on new ones, and by nothing but
 * the inserts. All three flush the disk at every voucher.
 */
export async function run(): Promise<Measurement[]> {
  const largeBooks = createTestContext({ db: openLargeBooks(), isAdmin: true })
  const newBooks = createTestContext({ db: openNewBooks(), isAdmin: true })
  // The new books need a ledger before a voucher can be saved; `saveVoucher` addresses it as id 1,
  // as in the large books.
  await runCommand(newBooks, createLedgerCommand, {
    name: '新账套',
    standardType: 'enterprise',
    startPeriod: '2026-10',
  })
  const insertVoucher = prepareInserts(largeBooks.db)
  let voucherNumber = 0
  // The times come back in the order of the actions. The counter rises before each insert, so the
  // bare vouchers are numbered from 1 without repeats.
  const [insertsMs, largeMs, firstMs] = await timeInTurns(
    [() => insertVoucher(++voucherNumber), () => saveVoucher(largeBooks), () => saveVoucher(newBooks)],
    ROUNDS,
  )
  // Closes the shared connection that `openNewBooks` has opened.
  closeDatabase()
  return [
    compareTimes(
      'saving a voucher of five lines among 200,000, beside the bare inserts',
      [largeMs, insertsMs],
      3,
    ),
    compareTimes('saving the 200,001st voucher, beside the first', [largeMs, firstMs], 1.5),
  ]
}

function openNewBooks(): DatabaseSync {
  // The calls below take no path, so the runtime context has to name the new folder before the
  // database is initialized.
  const appDataPath = createBenchFolder()
  setRuntimeContext(createNodeRuntimeContext({ appDataPath }))
  initializeDatabase({ initialAdminPassword: 'bench' })
  return getDatabase()
}

/**
 * The date is the last one in the generated books, so in the large ones the voucher joins a month
 * that already holds 20,000. The command takes amounts as text in whole currency units: 400_00
 * cents become "400". The four debits add up to the credit of 1,000, which keeps the voucher
 * balanced.
 */
function saveVoucher(context: CommandContext): Promise<unknown> {
  return runCommand(context, createVoucherCommand, {
    ledgerId: 1,
    voucherDate: '2026-10-28',
    entries: LINES.map(([subjectCode, debitCents, creditCents]) => ({
      summary: SUMMARY,
      subjectCode,
      debitAmount: String(debitCents / 100),
      creditAmount: String(creditCents / 100),
    })),
  })
}

/** The rows that a save leaves behind, in a period where the command does not look for its next number. */
function prepareInserts(db: DatabaseSync): (voucherNumber: number) => void {
  // The three statements are prepared once and reused, so that parsing SQL does not count in the
  // rounds.
  const insertVoucher = db.prepare(
    `INSERT INTO vouchers (ledger_id, period, voucher_date, voucher_number, creator_id)
     VALUES (1, '2026-11', '2026-11-28', ?, 1)`,
  )
  const insertEntry = db.prepare(
    `INSERT INTO voucher_entries (voucher_id, row_order, summary, subject_code, debit_amount, credit_amount)
     VALUES (?, ?, ?, ?, ?, ?)`,
  )
  const insertLog = db.prepare(
    `INSERT INTO operation_logs (ledger_id, user_id, username, module, action, target_type, target_id, details_json)
     VALUES (1, 1, 'admin', 'voucher', 'create', 'voucher', ?, ?)`,
  )
  return (voucherNumber) => {
    // One transaction around all seven inserts means one flush per voucher; without it, each
    // insert would commit by itself. `IMMEDIATE` takes the write lock at the start.
    db.exec('BEGIN IMMEDIATE')
    // The entries and the log refer to this id, so the voucher goes in first. `Number` also rules
    // out a bigint, which `JSON.stringify` below would reject.
    const voucherId = Number(insertVoucher.run(voucherNumber).lastInsertRowid)
    // Spreading a line fills the last three placeholders: the fifth becomes row 5 with subject
    // 2202, debit 0 and credit 100000, in cents.
    for (const [index, line] of LINES.entries()) insertEntry.run(voucherId, index + 1, SUMMARY, ...line)
    const after = { voucherId, voucherNumber, status: UNAUDITED }
    insertLog.run(voucherId, JSON.stringify({ after, period: '2026-11', entryCount: LINES.length }))
    db.exec('COMMIT')
  }
}
