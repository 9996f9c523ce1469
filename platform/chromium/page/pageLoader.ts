import type { Session } from '../browser/browserPipe.ts'

export interface PageLoader {
  /** Resolves when the page and all that belongs to it have loaded. */
  load(url: string): Promise<void>
  /** True once for each load: the page that stands there is asked whether it may be left. */
  takesLeave(): boolean
  /** Ends a load that will never finish. */
  fail(error: Error): void
}

export function createPageLoader(session: Session, mainFrameId: string): PageLoader {
  let current: { loaderId?: string; end: PromiseWithResolvers<void> } | undefined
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

  session.on('Page.frameNavigated', ({ frame }) => {
    if (frame.id === mainFrameId) isLeaving = false
  })

  function fail(error: Error): void {
    current?.end.reject(error)
    current = undefined
  }

  return {
    async load(url) {
      fail(new Error('Another page was loaded'))
      const own = { loaderId: undefined as string | undefined, end: Promise.withResolvers<void>() }
      current = own
      isLeaving = true
      own.end.promise.catch(() => {})
      const { loaderId, errorText } = await session.send('Page.navigate', { url })
      own.loaderId = loaderId
      if (errorText) fail(new Error(errorText))
      settle()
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
