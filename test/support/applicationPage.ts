import type { DatabaseSync } from 'node:sqlite'
import type { Page } from 'puppeteer-core'
import { registerIpcHandlers } from '../../main/ipc/registerIpcHandlers.ts'
import type { CommandActor } from '../../main/security/sessionIdentity.ts'
import type { RequestName } from '../../shared/contracts/ipc.ts'
import type {} from './applicationPageStart.tsx'
import { openHeadlessPage } from './headlessPage.ts'
import { createTestIpc } from './ipc.ts'

export interface ApplicationPage {
  page: Page
  /** The names of the requests so far, in their order. */
  sent: RequestName[]
  /** Keeps back the answer to the next such request until the returned function is called. */
  hold(request: RequestName): () => void
  /** Refuses the next such request in these words. It does not reach the books. */
  refuse(request: RequestName, error: string): void
}

/**
 * The whole application of a signed-in user in a headless browser, working on real books. Close it with
 * `application.page.browser().close()`.
 */
export async function openApplicationPage(
  db: DatabaseSync,
  actor: CommandActor,
  size?: { width: number; height: number },
): Promise<ApplicationPage> {
  const ipc = createTestIpc(db)
  registerIpcHandlers(ipc)
  const asker = ipc.openWindow(actor)
  const sent: RequestName[] = []
  const held = new Map<string, Promise<void>>()
  const refusals = new Map<string, string>()

  const page = await openHeadlessPage('test/support/applicationPageStart.tsx', size)
  await page.exposeFunction('askMain', async (request: RequestName, args: unknown[]) => {
    sent.push(request)
    const isReleased = held.get(request)
    held.delete(request)
    const error = refusals.get(request)
    refusals.delete(request)
    const reply = error ? { success: false, error } : ipc.messages.call(asker, request, ...args)
    const [answer] = await Promise.allSettled([reply, isReleased])
    if (answer.status === 'rejected') throw answer.reason
    return answer.value
  })
  const { id, username, permissions, isAdmin } = actor
  const user = { id, username, realName: username, permissions, isAdmin, isEnabled: true, ledgerIds: [] }
  await page.evaluate((signedIn) => window.startPage(signedIn), user)

  return {
    page,
    sent,
    hold(request) {
      const { promise, resolve } = Promise.withResolvers<void>()
      held.set(request, promise)
      return resolve
    },
    refuse: (request, error) => void refusals.set(request, error),
  }
}
