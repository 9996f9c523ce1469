import { type BrowserExit, type RunningBrowser, startBrowser } from './browserProcess.ts'
import type { OpenedPage, PageRequest } from './internal.ts'

/** "screen" opens real windows; "hidden" lays pages out without one and needs no display. */
export type BrowserKind = 'screen' | 'hidden'

export interface Browsers {
  /** Starts the browser when it isn't running. */
  openPage(kind: BrowserKind, request: PageRequest): Promise<OpenedPage & { browser: RunningBrowser }>
  close(): Promise<void>
}

export interface BrowsersOptions {
  /** Runs before any page of the browser loads. */
  prepare(browser: RunningBrowser): Promise<void>
  afterGone(browser: RunningBrowser, exit: BrowserExit): void
  /** Shows nothing on the screen, for tests. */
  headless: boolean
}

export function createBrowsers({ prepare, afterGone, headless }: BrowsersOptions): Browsers {
  const running = new Map<BrowserKind, Promise<RunningBrowser>>()

  async function start(kind: BrowserKind, firstPage: PageRequest): Promise<RunningBrowser> {
    const browser = await startBrowser({ headless: headless || kind === 'hidden' }, firstPage)
    browser.onceGone((exit) => {
      running.delete(kind)
      afterGone(browser, exit)
    })
    await prepare(browser)
    return browser
  }

  return {
    async openPage(wanted, request) {
      const kind = headless ? 'hidden' : wanted
      let starting = running.get(kind)
      if (!starting) {
        starting = start(kind, request)
        running.set(kind, starting)
        starting.catch(() => running.delete(kind))
      }
      const browser = await starting
      return { ...(await browser.openPage(request)), browser }
    },
    async close() {
      const all = [...running.values()].map((starting) => starting.then((browser) => browser.close()))
      await Promise.allSettled(all)
    },
  }
}
