/*
 * Runs every registered command against a small set of books and checks that it is refused without
 * a session, without the right it needs, and for a ledger the user was not given. The setup
 * creates records whose numbers the shared payload names, so that a refusal comes from the check
 * and not from a missing record. Each case saves or clears the session, runs the command through
 * executeCliCommand, and compares the whole database before and after.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { createErrorResult } from '../main/commands/framework/result.ts'
import { exportArchiveCommand } from '../main/commands/packages/archiveCommands.ts'
import { createBackupCommand } from '../main/commands/packages/backupCommands.ts'
import { preparePrintCommand } from '../main/commands/printing/printCommands.ts'
import { closeDatabase, getDatabase } from '../main/database/connection.ts'
import { clearRuntimeContext, setRuntimeContext } from '../main/runtime/runtimeContext.ts'
import { initializeDatabase } from '../main/services/databaseStart/init.ts'
import type { PermissionKey, UserPermissions } from '../shared/contracts/permissions.ts'
import { createTestLedger, runCommand, saveTestVoucher } from '../test/support/books.ts'
import { createTestContext, createTestRuntime } from '../test/support/commandContext.ts'
import { addAttachment } from '../test/support/features/installation.ts'
import { insertTestSnapshot } from '../test/support/features/reportSnapshots.ts'
import { storeAuxiliaryItem } from '../test/support/features/storedVouchers.ts'
import { createSuiteFolder } from '../test/support/temporaryFolder.ts'
import { executeCliCommand, listCommands } from './executor.ts'
import { clearCliSession, saveCliSession } from './session/sessionStore.ts'

/**
 * The starting point for both signed-in tests: one switches off a single right, the other keeps
 * all five and gives no ledger.
 */
const EVERY_RIGHT: UserPermissions = {
  voucher_entry: true,
  audit: true,
  bookkeeping: true,
  system_settings: true,
  ledger_settings: true,
}
const folder = createSuiteFolder()
const runtime = createTestRuntime(folder)

// The order counts: the runtime context comes before the database, and the ledger before its
// records. In an empty database the first records get the number 1 that the payload uses.
beforeAll(async () => {
  setRuntimeContext(runtime)
  initializeDatabase({ initialAdminPassword: 'geheim' })
  const admin = createTestContext({ db: getDatabase(), runtime, isAdmin: true })
  const ledgerId = await createTestLedger(admin)
  await saveTestVoucher(admin, ledgerId)
  // The second voucher is there for voucherIds, which names 1 and 2.
  await saveTestVoucher(admin, ledgerId)
  storeAuxiliaryItem(admin.db, ledgerId, { code: 'P1' })
  insertTestSnapshot(admin.db, ledgerId)
  addAttachment(admin, ledgerId, { name: '发票.pdf', text: '发票' })
  const packing = { ledgerId, fiscalYear: '2026', directoryPath: join(folder, 'packages') }
  await runCommand(admin, createBackupCommand, packing)
  await runCommand(admin, exportArchiveCommand, packing)
  // The payload is declared further down, but this hook runs only after the whole module has been
  // evaluated. Laying the result of prepare over it gives the print commands a job that exists.
  Object.assign(payload, await runCommand(admin, preparePrintCommand, payload))
})
afterAll(() => {
  closeDatabase()
  clearRuntimeContext()
})

/** Whatever a command asks for, it finds a record of the client here. */
const payload = {
  id: 1,
  ledgerId: 1,
  voucherId: 1,
  voucherIds: [1, 2],
  subjectId: 1,
  cashFlowItemId: 1,
  period: '2026-01',
  year: 2026,
  voucherDate: '2026-01-01',
  standardType: 'enterprise',
  category: 'customer',
  code: '9',
  name: '新',
  parentCode: '1122',
  subjectCode: '1122',
  counterpartSubjectCode: '2202',
  entryDirection: 'inflow',
  keyword: '1',
  action: 'delete',
  riskAcknowledged: true,
  startPeriod: '2026-01',
  rules: [],
  type: 'voucher',
  snapshotId: 1,
  snapshotIds: [1],
  declarationType: 'annual',
  backupId: 1,
  exportId: 1,
  recordId: 1,
  filePath: join(folder, 'export.xlsx'),
  entries: [
    { summary: '新', subjectCode: '1122', debitAmount: 1 },
    { summary: '新', subjectCode: '2202', creditAmount: 1 },
  ],
}

/**
 * What each command asks for beside a session and the ledger. The first pattern that fits counts. Those that ask for
 * nothing stand here one by one: a new command that forgets its check must not pass for one of them.
 */
const NEEDS: [RegExp, PermissionKey | 'admin' | 'nothing'][] = [
  [/^(auth \w+-users?|audit-log .*|backup restore)$/, 'admin'],
  [/^settings \w+-template-(?!get|list|reference)/, 'admin'],
  [/^settings (system|diagnostics)-/, 'system_settings'],
  [/^(backup|archive|initial-balance) /, 'ledger_settings'],
  [/^(ledger|subject|auxiliary|cashflow) (create|update|delete|apply-template|risk)$/, 'ledger_settings'],
  [/^carry-forward save$/, 'ledger_settings'],
  [/^(evoucher |voucher (?!list|entries))/, 'voucher_entry'],
  [/^(period (close|reopen)|carry-forward execute)$/, 'bookkeeping'],
  [/^(auth (login|logout|whoami)|period status|carry-forward (rules|preview))$/, 'nothing'],
  [/^settings (runtime-defaults-get|preferences-(get|set))$/, 'nothing'],
  [/^settings wallpaper-(status|login-status|analyze|apply|restore)$/, 'nothing'],
  [/^settings (subject-template-(get|reference)|custom-template-(get|list))$/, 'nothing'],
  [/^(ledger (list|periods|overview|templates)|subject (list|search)|auxiliary list)$/, 'nothing'],
  [/^(cashflow (items|list)|voucher (list|entries))$/, 'nothing'],
  [/^print (prepare|status|model|update-settings|open-preview|print|export-(html|pdf)|dispose)$/, 'nothing'],
  [/^report (list|detail|generate|delete|export|export-(batch|tax-template))$/, 'nothing'],
  [/^book (subject-balances|detail-ledger|journal|aux-(balances|detail)|export)$/, 'nothing'],
]
/**
 * The order of NEEDS decides: 'backup restore' fits both the first pattern and the one for all
 * backup commands, and gets 'admin' from the first. A command that fits none gives undefined.
 */
const needOf = (key: string) => NEEDS.find(([pattern]) => pattern.test(key))?.[1]

/** Users and settings belong to no ledger; nor do these. */
const OF_NO_LEDGER = /^(auth .*|settings .*|ledger (list|create|templates))$/

// Login is left out because it is the command that works without a session.
test.each(listCommands().filter((key) => key !== 'auth login'))(
  '%s is refused without a session',
  async (key) => {
    // A session saved by an earlier case would otherwise still be there.
    clearCliSession(runtime)
    await expectRefusal(key, 'UNAUTHORIZED')
  },
)

// A command missing from NEEDS gives undefined, which is not 'nothing', so it is kept here and
// fails below with a message that names it.
test.each(listCommands().filter((key) => needOf(key) !== 'nothing'))(
  '%s is refused to a user who has every right but the one that it asks for',
  async (key) => {
    const need = needOf(key)
    if (!need) throw new Error(`Say in NEEDS what “${key}” asks for`)
    // Ledger 1 is given, so only the right can be the cause: for 'voucher save' the user lacks
    // voucher_entry and keeps the other four. For 'admin' the extra key is none of the five
    // rights, so the user keeps them all and is refused for not being an administrator.
    signIn({ ...EVERY_RIGHT, [need]: false }, [1])
    await expectRefusal(key, 'FORBIDDEN')
  },
)

// Commands that need no special right are tested too, such as 'voucher list'. Those for
// administrators are left out, since this user is none.
test.each(listCommands().filter((key) => !OF_NO_LEDGER.test(key) && needOf(key) !== 'admin'))(
  '%s is refused for a ledger that the user was not given',
  async (key) => {
    signIn(EVERY_RIGHT, [])
    // A ledger that was not given is answered with the same code as a missing session, not with
    // FORBIDDEN.
    await expectRefusal(key, 'UNAUTHORIZED')
  },
)

function signIn(permissions: UserPermissions, ledgerIds: number[]): void {
  // Saves the actor of a test context as the session, the same place from which the executed
  // command takes its user.
  saveCliSession(runtime, createTestContext({ db: getDatabase(), permissions, ledgerIds }).actor!)
}

async function expectRefusal(key: string, code: string): Promise<void> {
  const [domain, action] = key.split(' ') as [string, string]
  // Taken after the session was set, so that only the command itself can make a difference.
  const before = listBooks()
  const call = executeCliCommand(runtime, { domain, action, payload, outputMode: 'json' })
  // A call that succeeds skips the catch, and its result then fails the match on status 'error'.
  expect(await call.catch(createErrorResult)).toMatchObject({ status: 'error', error: { code } })
  // A refusal must come before the first write: a changed, added or deleted row in any table fails
  // here.
  expect(listBooks()).toEqual(before)
  // The database does not show files, so an export written before the check is caught by its path.
  expect(existsSync(payload.filePath)).toBe(false)
}

function listBooks(): unknown[] {
  const db = getDatabase()
  // The tables are read from the schema at each call, so a new table is compared without a change
  // here.
  const tables = db.prepare(`SELECT name FROM sqlite_schema WHERE type = 'table'`).all()
  return tables.map(({ name }) => db.prepare(`SELECT * FROM ${name}`).all())
}
