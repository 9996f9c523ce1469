/*
 * Lets a test send requests through the registered IPC handlers as a signed-in administrator,
 * while the ledger itself is made by a direct command on the same database, before the window
 * opens.
 */
import { registerIpcHandlers } from '../../../main/ipc/registerIpcHandlers.ts'
import { createTestLedger } from '../books.ts'
import { createTestContext } from '../commandContext.ts'
import { createTestIpc } from '../ipc.ts'
import { openTestDatabase } from '../testDatabase.ts'

/** An administrator's window on new books with one ledger. */
export async function openLedgerWindow() {
  const db = openTestDatabase()
  const admin = createTestContext({ db, isAdmin: true })
  const ledgerId = await createTestLedger(admin)
  const ipc = createTestIpc(db)
  registerIpcHandlers(ipc)
  const window = ipc.openWindow(admin.actor)
  return {
    ledgerId,
    call: (request: string, ...args: unknown[]) => ipc.messages.call(window, request, ...args),
  }
}
