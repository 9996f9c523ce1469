import type { Session } from '../browser/browserPipe.ts'
import { findRestriction } from '../browser/restrictions.ts'

export interface PageLoader {
  /** Resolves when the page and all that belongs to it have loaded. */
  load(url: string): Promise<void>
  /** True once for each load: the page that stands there is asked whether it may be left. */
  takesLeave(): boolean
  /** Ends a load that will never finish. */
  fail(error: Error): void
}

/** What the browser says when something else has come between: on a busy machine the window's own blank page. */
const ABORTED = 'net::ERR_ABORTED'
const ATTEMPTS = 3

interface Load {
  loaderId?: string
  end: PromiseWithResolvers<void>
}

/** Gives the order again when something has come between. Resolves with the name of the load that has begun. */
export async function navigate(
  order: () => Promise<{ loaderId?: string; errorText?: string }>,
): Promise<string | undefined> {
  for (let attempt = 1; ; attempt++) {
    const { loaderId, errorText } = await order()
    if (!errorText) return loaderId
    if (errorText !== ABORTED || attempt === ATTEMPTS)
      throw findRestriction(errorText) ?? new Error(errorText)
  }
}

export function createPageLoader(session: Session, mainFrameId: string): PageLoader {
  let current: Load | undefined
  const finished = new Set<string>()
  let isLeaving = false

  function settle(): void {
    if (!current?.loaderId || !finished.has(current.loaderId)) return
    current.end.resolve()
    current = undefined
    finished.clear()
  }

  session.on('Page.lifecycleEvent', ({ frameId, loaderId, name }) => {
    if (frameId !== mainFrameId || name !== 'load' || !current) return
    finished.add(loaderId)
    settle()
  })

  function fail(error: Error): void {
    current?.end.reject(error)
    current = undefined
  }

  /** The page that is left is asked before the browser answers. */
  async function leaveFor(own: Load, url: string): Promise<void> {
    const loaderId = await navigate(async () => {
      isLeaving = true
      const answer = await session.send('Page.navigate', { url })
      if (current !== own) return {}
      isLeaving = false
      return answer
    })
    own.loaderId = loaderId
    settle()
  }

  return {
    async load(url) {
      const isInterrupting = current !== undefined
      fail(new Error('Another page was loaded'))
      const own: Load = { end: Promise.withResolvers() }
      current = own
      own.end.promise.catch(() => {})
      // The browser takes no order twice: on its way to an address it would refuse to go there.
      if (isInterrupting) await session.send('Page.stopLoading')
      await leaveFor(own, url).catch((error) => current === own && fail(error))
      await own.end.promise
      // Nothing lies behind the page to go back to, and its own script may close the window.
      await session.send('Page.resetNavigationHistory')
    },
    takesLeave() {
      const wasLeaving = isLeaving
      isLeaving = false
      return wasLeaving
    },
    fail,
  }
}
