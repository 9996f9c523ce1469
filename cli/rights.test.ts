import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { createErrorResult } from '../main/commands/framework/result.ts'
import { closeDatabase, getDatabase } from '../main/database/connection.ts'
import { clearRuntimeContext, setRuntimeContext } from '../main/runtime/runtimeContext.ts'
import { initializeDatabase } from '../main/services/databaseStart/init.ts'
import type { UserPermissions } from '../shared/contracts/permissions.ts'
import { createTestLedger, saveTestVoucher } from '../test/support/books.ts'
import { createTestContext, createTestRuntime } from '../test/support/commandContext.ts'
import { createSuiteFolder } from '../test/support/temporaryFolder.ts'
import { executeCliCommand, listCommands } from './executor.ts'
import { saveCliSession } from './session/sessionStore.ts'

const EVERY_RIGHT: UserPermissions = {
  voucher_entry: true,
  audit: true,
  bookkeeping: true,
  system_settings: true,
  ledger_settings: true,
}
const folder = createSuiteFolder()
const runtime = createTestRuntime(folder)

beforeAll(async () => {
  setRuntimeContext(runtime)
  initializeDatabase({ initialAdminPassword: 'geheim' })
  const admin = createTestContext({ db: getDatabase(), isAdmin: true })
  const ledgerId = await createTestLedger(admin)
  await saveTestVoucher(admin, ledgerId)
  await saveTestVoucher(admin, ledgerId)
  saveCliSession(runtime, createTestContext({ db: getDatabase(), permissions: EVERY_RIGHT }).actor!)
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
  filePath: join(folder, 'export'),
  entries: [
    { summary: '新', subjectCode: '1122', debitAmount: 1 },
    { summary: '新', subjectCode: '2202', creditAmount: 1 },
  ],
}

/** Users and settings belong to no ledger; nor do these. */
const OPEN_TO_ALL = ['ledger list', 'ledger create', 'ledger templates', 'print dispose']

test.each(listCommands().filter((key) => !/^(auth|settings) /.test(key) && !OPEN_TO_ALL.includes(key)))(
  '%s is refused for a ledger that the user was not given',
  async (key) => {
    const [domain, action] = key.split(' ') as [string, string]
    const before = listBooks()
    const call = executeCliCommand(runtime, { domain, action, payload, outputMode: 'json' })
    expect(await call.catch(createErrorResult)).toMatchObject({ status: 'error' })
    expect(listBooks()).toEqual(before)
    expect(existsSync(payload.filePath)).toBe(false)
  },
)

function listBooks(): unknown[] {
  const db = getDatabase()
  const tables = db.prepare(`SELECT name FROM sqlite_schema WHERE type = 'table'`).all()
  return tables.map(({ name }) => db.prepare(`SELECT * FROM ${name}`).all())
}
