/*
 * Calls guards from inside a message handler, for pages where an administrator, a clerk, a guest
 * or nobody is signed in. An actor returned by the guard becomes 'passes', and a refusal comes
 * back as the message of the rejected call. Table rows differ only in what clerk and guest get:
 * the administrator has to pass and the signed-out page has to be refused every time.
 */
import { expect, test } from 'vitest'
import type { RequestEvent } from '../../platform/messages.ts'
import { createTestLedger } from '../../test/support/books.ts'
import { createTestContext } from '../../test/support/commandContext.ts'
import { createTestIpc, type TestIpc } from '../../test/support/ipc.ts'
import { openTestDatabase } from '../../test/support/testDatabase.ts'
import { requireAdmin, requireAuth, requireLedgerAccess, requirePermission } from './windowSessions.ts'

const SESSION_DENIED = '登录态已失效或无权访问，请重新登录'

test.each<
  [guard: string, (ipc: TestIpc, event: RequestEvent) => unknown, forClerk: string, forGuest: string]
>([
  ['requireAuth', requireAuth, 'passes', 'passes'],
  ['requireAdmin', requireAdmin, '无权限：仅管理员可执行该操作', '无权限：仅管理员可执行该操作'],
  ['requirePermission', (ipc, event) => requirePermission(ipc, event, 'audit'), 'passes', '无权限执行该操作'],
  ['requireLedgerAccess', (ipc, event) => requireLedgerAccess(ipc, event, 1), 'passes', SESSION_DENIED],
])('%s looks at who is signed in on the page', async (_, guard, forClerk, forGuest) => {
  const db = openTestDatabase()
  const admin = createTestContext({ db, isAdmin: true })
  // The requireLedgerAccess row asks for ledger 1, so this has to be the first one in the new
  // database. The clerk is given it, the guest is not.
  const ledgerIds = [await createTestLedger(admin)]
  const clerk = createTestContext({ db, permissions: { audit: true }, ledgerIds })
  const guest = createTestContext({ db })
  const ipc = createTestIpc(db)
  ipc.messages.handle('guarded', async (event) => guard(ipc, event) && 'passes')
  const answers = [admin.actor, clerk.actor, guest.actor, null].map((actor) =>
    ipc.messages.call(ipc.openWindow(actor), 'guarded').catch((error: Error) => error.message),
  )
  expect(await Promise.all(answers)).toEqual(['passes', forClerk, forGuest, SESSION_DENIED])
})
