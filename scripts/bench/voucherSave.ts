import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { DatabaseSync } from 'node:sqlite'
import { createCommandContext } from '../../main/commands/framework/context.ts'
import type { Command, CommandContext } from '../../main/commands/framework/types.ts'
import { createLedgerCommand } from '../../main/commands/ledgers/ledgerCommands.ts'
import { createVoucherCommand } from '../../main/commands/vouchers/voucherCommands.ts'
import { closeDatabase, getDatabase } from '../../main/database/connection.ts'
import { createNodeRuntimeContext, setRuntimeContext } from '../../main/runtime/runtimeContext.ts'
import { issueSession, resolveSessionActor } from '../../main/security/sessionAuthority.ts'
import { initializeDatabase } from '../../main/services/databaseStart/init.ts'
import type { Measurement } from './all.ts'
import { openLargeBooks } from './largeBooks.ts'
import { median } from './median.ts'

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
  const largeBooks = openContext(openLargeBooks())
  const newBooks = openContext(openNewBooks())
  await runCommand(newBooks, createLedgerCommand, {
    name: '新账套',
    standardType: 'enterprise',
    startPeriod: '2026-10',
  })
  const insertVoucher = prepareInserts(largeBooks.db)
  const times = { large: [] as number[], first: [] as number[], inserts: [] as number[] }
  for (let round = 0; round < ROUNDS; round += 1) {
    times.inserts.push(await measure(() => insertVoucher(round + 1)))
    times.large.push(await measure(() => saveVoucher(largeBooks)))
    times.first.push(await measure(() => saveVoucher(newBooks)))
  }
  closeDatabase()
  return [
    compare(
      'saving a voucher of five lines among 200,000, beside the bare inserts',
      times.large,
      times.inserts,
      3,
    ),
    compare('saving the 200,001st voucher, beside the first', times.large, times.first, 1.5),
  ]
}

function openNewBooks(): DatabaseSync {
  const appDataPath = mkdtempSync(join(tmpdir(), 'zelk-bench-'))
  process.on('exit', () => rmSync(appDataPath, { recursive: true, force: true }))
  setRuntimeContext(createNodeRuntimeContext({ appDataPath }))
  initializeDatabase({ initialAdminPassword: 'bench' })
  return getDatabase()
}

function openContext(db: DatabaseSync): CommandContext {
  const administrator = resolveSessionActor(db, issueSession(db, 1), 'cli')
  return createCommandContext({ db, runtime: createNodeRuntimeContext(), actor: administrator })
}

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

async function runCommand(context: CommandContext, command: Command, payload: object): Promise<unknown> {
  const { data, error } = await command(context, payload)
  if (error) throw new Error(error.message)
  return data
}

/** The rows that a save leaves behind, in a period where the command does not look for its next number. */
function prepareInserts(db: DatabaseSync): (voucherNumber: number) => void {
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
    db.exec('BEGIN IMMEDIATE')
    const voucherId = Number(insertVoucher.run(voucherNumber).lastInsertRowid)
    for (const [index, line] of LINES.entries()) insertEntry.run(voucherId, index + 1, SUMMARY, ...line)
    const after = { voucherId, voucherNumber, status: 0 }
    insertLog.run(voucherId, JSON.stringify({ after, period: '2026-11', entryCount: LINES.length }))
    db.exec('COMMIT')
  }
}

async function measure(action: () => unknown): Promise<number> {
  const startedAt = performance.now()
  await action()
  return performance.now() - startedAt
}

function compare(name: string, times: number[], yardstick: number[], limit: number): Measurement {
  const [ms, yardstickMs] = [median(times), median(yardstick)]
  const detail = `${ms.toFixed(2)} ms / ${yardstickMs.toFixed(2)} ms`
  return { name, ratio: ms / yardstickMs, limit, detail }
}
