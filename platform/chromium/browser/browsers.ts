import type { WindowPage } from '../chromiumWindow.ts'
import type { PageRequest } from '../engine.ts'
import { buildBlankHtml, numberAddress } from '../page/pageDocuments.ts'
import { type BrowserExit, type RunningBrowser, startBrowser } from './browserProcess.ts'
import { buildSizeFlag } from './windowPlace.ts'

/** "screen" opens real windows; "hidden" lays pages out without one and needs no display. */
export type BrowserKind = 'screen' | 'hidden'

export interface Browsers {
  /** Starts the browser when it isn't running. Without an address that is served, the page opens empty. */
  openPage(kind: BrowserKind, place: Omit<PageRequest, 'url'>, servedAddress?: string): Promise<WindowPage>
  close(): Promise<void>
}

export interface BrowsersOptions {
  /** Runs before any page of the browser loads. */
  prepare(browser: RunningBrowser): Promise<void>
  afterGone(browser: RunningBrowser, exit: BrowserExit): void
  /** Names the application's windows to the system, which groups them by it. */
  applicationId?: string
  /** Shows nothing on the screen, for tests. */
  headless: boolean
  /** Stands in a window's title bar until its page has loaded. */
  title: string
}

export function createBrowsers({
  prepare,
  afterGone,
  applicationId,
  headless,
  title,
}: BrowsersOptions): Browsers {
  // Printing goes through the system's own dialog; the browser's preview would be a window that is none of ours.
  const args = ['--disable-print-preview', ...(applicationId ? [`--class=${applicationId}`] : [])]
  const running = new Map<BrowserKind, Promise<RunningBrowser>>()
  let pageCount = 0

  async function start(kind: BrowserKind, firstPage: PageRequest): Promise<RunningBrowser> {
    const isHeadless = headless || kind === 'hidden'
    // Nothing is served before the browser has been prepared, so such a page can't come with its start.
    // Its size does: a browser that was told none opens a preview maximized whenever the last one was.
    const browser = await (firstPage.url.startsWith('https:')
      ? startBrowser({ headless: isHeadless, args: [...args, buildSizeFlag(firstPage)] })
      : startBrowser({ headless: isHeadless, args }, firstPage))
    browser.onceGone((exit) => {
      running.delete(kind)
      afterGone(browser, exit)
    })
    await prepare(browser)
    return browser
  }

  function ensureRunning(kind: BrowserKind, firstPage: PageRequest): Promise<RunningBrowser> {
    const current = running.get(kind)
    if (current) return current
    const starting = start(kind, firstPage)
    running.set(kind, starting)
    starting.catch(() => running.delete(kind))
    return starting
  }

  return {
    async openPage(wanted, place, servedAddress) {
      const kind = headless ? 'hidden' : wanted
      const count = ++pageCount
      const url = servedAddress ? numberAddress(servedAddress, count) : buildBlankAddress(kind, title, count)
      const request = { url, ...place }
      const browser = await ensureRunning(kind, request)
      try {
        return { ...(await browser.openPage(request)), browser }
      } catch (error) {
        if (browser.isRunning()) throw error
        // It was just ending with its last window.
        const next = await ensureRunning(kind, request)
        return { ...(await next.openPage(request)), browser: next }
      }
    },
    async close() {
      const all = [...running.values()].map((starting) => starting.then((browser) => browser.close()))
      await Promise.allSettled(all)
    },
  }
}

/** A page that nobody sees takes its process over to the next one; a window needs a title and a ground. */
function buildBlankAddress(kind: BrowserKind, title: string, count: number): string {
  if (kind === 'hidden') return `about:blank#${count}`
  const html = `${buildBlankHtml(title)}<!--${count}-->`
  return `data:text/html;charset=utf-8,${encodeURIComponent(html)}`
}
