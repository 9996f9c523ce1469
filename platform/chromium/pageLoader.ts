import type { Session } from './browserPipe.ts'

export interface PageLoader {
  /** Resolves when the page and all that belongs to it have loaded. */
  load(url: string): Promise<void>
  /** True while the main process itself replaces the page. */
  isLoading(): boolean
  /** Ends a load that will never finish. */
  fail(error: Error): void
}

export function createPageLoader(session: Session, mainFrameId: string): PageLoader {
  let current: { loaderId?: string; end: PromiseWithResolvers<void> } | undefined
  const finished = new Set<string>()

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

  return {
    async load(url) {
      fail(new Error('Another page was loaded'))
      const own = { loaderId: undefined as string | undefined, end: Promise.withResolvers<void>() }
      current = own
      own.end.promise.catch(() => {})
      const { loaderId, errorText } = await session.send('Page.navigate', { url })
      own.loaderId = loaderId
      if (errorText) fail(new Error(errorText))
      settle()
      await own.end.promise
      // Nothing lies behind the page to go back to, and its own script may close the window.
      await session.send('Page.resetNavigationHistory')
    },
    isLoading: () => current !== undefined,
    fail,
  }
}
