/*
 * Prepares books for print tests: the database is opened on its own, while the runtime of the
 * administrator's context rests on the temporary folder.
 */
import { preparePrintCommand } from '../../../main/commands/printing/printCommands.ts'
import type { StandardType } from '../../../shared/accountingStandards.ts'
import { createTestLedger, runCommand } from '../books.ts'
import { createTestContext, createTestRuntime } from '../commandContext.ts'
import { createTemporaryFolder } from '../temporaryFolder.ts'
import { openTestDatabase } from '../testDatabase.ts'

/** An administrator's books with one ledger, and a folder for jobs and exports that goes with the test. */
export async function openPrintBooks(ledger: { name?: string; standard?: StandardType } = {}) {
  const folder = createTemporaryFolder()
  const db = openTestDatabase()
  const runtime = createTestRuntime(folder)
  const admin = createTestContext({ db, runtime, isAdmin: true, username: '王会计' })
  const ledgerId = await createTestLedger(admin, ledger)
  // Takes any payload, so malformed requests can be tried too, and another context in place of the
  // administrator's. Only the job id is handed back.
  const prepare = async (payload: unknown, context = admin) =>
    (await runCommand(context, preparePrintCommand, payload)).jobId
  return { folder, db, runtime, admin, ledgerId, prepare }
}
