/*
 * Sets the package commands beside plain file and SQL work on the same data: copying rows,
 * hashing, checking, stepping through and inserting. All commands share one context on a copy of
 * the large books, and what they write goes to a scratch folder that is emptied between the steps.
 * The order matters: the log is filled before the first backup, validation and import read a
 * backup kept outside the scratch folder, and further ledgers are added only once the comparisons
 * with the bare work are done.
 */
import { copyFileSync, mkdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import type { Command, CommandContext } from '../../main/commands/framework/types.ts'
import { exportArchiveCommand } from '../../main/commands/packages/archiveCommands.ts'
import { createBackupCommand, validateBackupCommand } from '../../main/commands/packages/backupCommands.ts'
import { importBackupCommand } from '../../main/commands/packages/backupImportCommand.ts'
import { closeDatabase, getDatabase } from '../../main/database/connection.ts'
import { checkDatabaseIntegrity } from '../../main/database/databaseIntegrity.ts'
import { getColumnNames } from '../../main/database/migrations/migrationSchema.ts'
import { createCurrentSchema } from '../../main/database/schema.ts'
import { computeFileSha256 } from '../../main/files/fileIntegrity.ts'
import { createNodeRuntimeContext, setRuntimeContext } from '../../main/runtime/runtimeContext.ts'
import { initializeDatabase } from '../../main/services/databaseStart/init.ts'
import { runCommand } from '../../test/support/books.ts'
import { createTestContext } from '../../test/support/commandContext.ts'
import type { Measurement } from './all.ts'
import { copyLargeBooks } from './support/largeBooks.ts'
import { compareTimes, timeInTurns } from './support/sideBySide.ts'

const ROUNDS = 3

/** What a ledger of this size nearly all consists of, with how the rows of ledger 1 are found. */
const LARGE_TABLES = {
  vouchers: 'ledger_id = 1',
  voucher_entries: 'voucher_id <= 200000',
  operation_logs: 'ledger_id = 1',
}

type Action = () => unknown

/** Backup, validation, archive and import of a ledger with 200,000 vouchers and as many rows in the log. */
export async function run(): Promise<Measurement[]> {
  const { appDataPath, databasePath } = copyLargeBooks()
  const runtime = createNodeRuntimeContext({ appDataPath })
  setRuntimeContext(runtime)
  // The runtime has to be set before this, and `getDatabase` can be called only after it.
  initializeDatabase()
  const context = createTestContext({ db: getDatabase(), runtime, isAdmin: true })
  writeLog(context.db)
  const directoryPath = join(appDataPath, 'scratch')
  const scratchFile = join(directoryPath, 'scratch.db')
  // Only prepares the call; the command runs each time the returned function is called.
  const command = (toRun: Command, payload: object) => () => runCommand(context, toRun, payload)
  const emptyScratch = () => emptyFolder(directoryPath)
  // The command comes first, so index 0 of a result is its time and index 1 that of the bare work.
  const compare = (own: Action, bare: Action, rounds = ROUNDS) =>
    timeInTurns([own, bare], rounds, emptyScratch)
  // The folder must exist before the first step, as the emptying in `timeInTurns` comes only
  // later.
  emptyScratch()

  // This backup is read by later steps, so it lies in a folder that `emptyScratch` leaves alone.
  const { backupId, backupPath } = await runCommand(context, createBackupCommand, {
    ledgerId: 1,
    directoryPath: join(appDataPath, 'kept'),
  })
  const create = command(createBackupCommand, { ledgerId: 1, directoryPath })
  const createBare = () => copyBare(databasePath, scratchFile)
  const importBackup = command(importBackupCommand, { backupId })

  const creation = await compare(create, createBare)
  const validation = await compare(command(validateBackupCommand, { backupId }), () => checkBare(backupPath))
  const archive = await compare(
    command(exportArchiveCommand, { ledgerId: 1, fiscalYear: '2026', directoryPath }),
    () => stepThroughRows(context),
  )
  // Each import changes the books, so that there is one of each.
  const imported = await compare(importBackup, importBare(backupPath, appDataPath), 1)
  // The import has added one ledger already; these three make it four more.
  for (let ledgerId = 3; ledgerId <= 5; ledgerId += 1) addLedger(context.db, ledgerId)
  const [creationAmongMs] = await timeInTurns([create], ROUNDS, emptyScratch)
  const [importAmongMs] = await timeInTurns([importBackup], 1, emptyScratch)
  closeDatabase()

  // The second entry sets the backup against its own earlier time, so its ratio shows what the
  // other ledgers in the books add.
  return [
    compareTimes('backing up 200,000 vouchers, beside the bare copy with one SHA-256', creation, 2),
    compareTimes(
      'the same among four more such ledgers, beside the ledger alone',
      [creationAmongMs, creation[0]],
      1.5,
    ),
    compareTimes('validating that backup, beside one SHA-256 and one integrity check', validation, 2),
    compareTimes('archiving their year, beside stepping through its rows', archive, 4),
    compareTimes(
      'importing that backup, beside the bare inserts and one VACUUM INTO',
      imported,
      4,
      `; ${importAmongMs.toFixed(0)} ms among four more ledgers`,
    ),
  ]
}

function emptyFolder(folder: string): void {
  // `force` lets this pass when the folder isn't there yet.
  rmSync(folder, { recursive: true, force: true })
  mkdirSync(folder)
}

/**
 * One log row per voucher, dated up to 714 seconds into the voucher's day: voucher 716 gets one
 * second. The checkpoint then moves the write-ahead log into the database file, so that the timed
 * steps don't bear that work.
 */
function writeLog(db: DatabaseSync): void {
  db.exec(`
    INSERT INTO operation_logs (ledger_id, user_id, username, module, action, target_type, target_id, details_json, created_at)
    SELECT 1, 1, 'admin', 'voucher', 'create', 'voucher', id,
      json_object('period', period, 'voucherNumber', voucher_number),
      strftime('%Y-%m-%dT%H:%M:%fZ', voucher_date, printf('+%d seconds', id % 715))
    FROM vouchers;
    PRAGMA wal_checkpoint(TRUNCATE)`)
}

function addLedger(db: DatabaseSync, ledgerId: number): void {
  db.exec('BEGIN')
  insertLedger(db, { ledgerId, from: 'main' })
  // A checkpoint can't run inside a transaction, so it follows the commit.
  db.exec('COMMIT; PRAGMA wal_checkpoint(TRUNCATE)')
}

/** The large tables of ledger 1 once more, under ids that no other ledger has. */
function insertLedger(db: DatabaseSync, { ledgerId, from }: { ledgerId: number; from: string }): void {
  // `insertLedger` opens no transaction; its callers do. The ledger comes before the rows that
  // refer to it.
  db.exec(`INSERT INTO main.ledgers (id, name, start_period, current_period)
    VALUES (${ledgerId}, '客户 ${ledgerId}', '2026-01', '2026-10')`)
  // Voucher 7 becomes 30,000,007 in ledger 3. Ledgers stay apart as long as the ids copied are
  // below 10,000,000.
  const moved = (column: string) => `${column} + ${ledgerId * 10_000_000}`
  const newValues: Record<string, string> = {
    id: moved('id'),
    voucher_id: moved('voucher_id'),
    ledger_id: `${ledgerId}`,
  }
  for (const [table, condition] of Object.entries(LARGE_TABLES)) {
    // The INSERT names no columns, so the values must stand in the order of the table. A column
    // without a new value is copied as it is.
    const values = getColumnNames(db, table).map((column) => newValues[column] ?? column)
    // The conditions still find ledger 1 alone when it is copied within the same books, since the
    // copies have another ledger id and voucher ids far above 200,000.
    db.exec(`INSERT INTO main.${table} SELECT ${values.join(', ')} FROM ${from}.${table} WHERE ${condition}`)
  }
}

function copyBare(databasePath: string, targetPath: string): void {
  // The vouchers are copied without the ledger they refer to, which enforced foreign keys would
  // refuse.
  const db = new DatabaseSync(targetPath, { enableForeignKeyConstraints: false })
  db.exec('BEGIN')
  createCurrentSchema(db)
  db.prepare('ATTACH ? AS books').run(databasePath)
  for (const [table, condition] of Object.entries(LARGE_TABLES)) {
    db.exec(`INSERT INTO main.${table} SELECT * FROM books.${table} WHERE ${condition}`)
  }
  db.exec('COMMIT')
  // Closed before hashing, so that the hash covers the finished file.
  db.close()
  computeFileSha256(targetPath)
}

function checkBare(backupPath: string): void {
  computeFileSha256(backupPath)
  // Read-only, so the check can't alter the backup that later steps use.
  const db = new DatabaseSync(backupPath, { readOnly: true })
  checkDatabaseIntegrity(db)
  db.close()
}

function stepThroughRows({ db }: CommandContext): void {
  for (const [table, condition] of Object.entries(LARGE_TABLES)) {
    // `iterate` fetches the rows one by one, so the large tables are never held in memory as a
    // whole.
    for (const row of db.prepare(`SELECT * FROM ${table} WHERE ${condition}`).iterate()) void row
  }
}

/** Into books that hold the ledger once already, as the real import finds them. */
function importBare(backupPath: string, folder: string): Action {
  const booksPath = join(folder, 'bare.db')
  // This copy is made when the action is built, so it isn't part of the measured time. The action
  // can run only once on it, as a second run would insert ledger 2 again.
  copyFileSync(backupPath, booksPath)
  return () => {
    const db = new DatabaseSync(booksPath)
    db.prepare('ATTACH ? AS package').run(backupPath)
    db.exec('BEGIN')
    insertLedger(db, { ledgerId: 2, from: 'package' })
    db.exec('COMMIT')
    // VACUUM can't run inside a transaction and INTO wants a file that doesn't exist yet, hence
    // the commit before it and the target in the scratch folder.
    db.prepare('VACUUM main INTO ?').run(join(folder, 'scratch', 'vacuumed.db'))
    db.close()
  }
}
