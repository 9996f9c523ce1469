import type { WindowPage } from '../chromiumWindow.ts'
import type { PageRequest } from '../engine.ts'
import { BLANK_ADDRESS, buildBlankHtml, numberAddress } from '../page/pageDocuments.ts'
import { type BrowserExit, type RunningBrowser, startBrowser } from './browserProcess.ts'
import { buildSizeFlag } from './windowPlace.ts'

/** "screen" opens real windows; "hidden" lays pages out without one and needs no display. */
export type BrowserKind = 'screen' | 'hidden'

export interface Browsers {
  /**
   * Starts the browser when it isn't running. The page opens empty. It may come with that start, which is quicker,
   * unless work goes on after its window.
   */
  openPage(
    kind: BrowserKind,
    place: Omit<PageRequest, 'url'>,
    mayComeWithStart?: boolean,
  ): Promise<WindowPage>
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
  isDevelopment: boolean
  /** Stands in the title bar of the window that comes with the start. */
  title: string
}

export function createBrowsers({
  prepare,
  afterGone,
  applicationId,
  headless,
  isDevelopment,
  title,
}: BrowsersOptions): Browsers {
  // Printing goes through the system's own dialog; the browser's preview would be a window that is none of ours.
  const args = ['--disable-print-preview', ...(applicationId ? [`--class=${applicationId}`] : [])]
  const running = new Set<Promise<RunningBrowser>>()
  /** Those that take new pages. */
  const current = new Map<BrowserKind, Promise<RunningBrowser>>()
  let pageCount = 0

  function start(kind: BrowserKind, firstPage: PageRequest): Promise<RunningBrowser> {
    const starting = startPrepared()
    running.add(starting)
    current.set(kind, starting)
    starting.catch(forget)
    return starting

    async function startPrepared(): Promise<RunningBrowser> {
      // A browser that was told no size opens a preview maximized whenever the last one was.
      const options = { args: [...args, buildSizeFlag(firstPage)], isDevelopment }
      const comesWithStart = firstPage.url.startsWith('data:')
      const browser = await startBrowser(
        { headless: headless || kind === 'hidden', ...options },
        comesWithStart ? firstPage : undefined,
      )
      browser.onceGone((exit) => {
        forget()
        afterGone(browser, exit)
      })
      await prepare(browser)
      return browser
    }

    function forget(): void {
      running.delete(starting)
      if (current.get(kind) === starting) current.delete(kind)
    }
  }

  /**
   * One whose temporary files the system has cleared away keeps its pages, and the next ones go to another. Without any
   * it is of no more use.
   */
  async function ensureRunning(kind: BrowserKind, firstPage: PageRequest): Promise<RunningBrowser> {
    const starting = current.get(kind)
    if (!starting) return start(kind, firstPage)
    const browser = await starting
    if (browser.hasProfile()) return browser
    if (current.get(kind) === starting) current.delete(kind)
    if (!browser.hasPages()) void browser.close()
    return ensureRunning(kind, firstPage)
  }

  return {
    async openPage(wanted, place, mayComeWithStart = false) {
      const kind = headless ? 'hidden' : wanted
      const count = ++pageCount
      // Nothing is served before the browser has been prepared.
      const comesWithStart = mayComeWithStart && kind === 'screen' && !current.has(kind)
      // A page that nobody sees takes its process over to the next one; a window needs a title and an icon.
      const url = comesWithStart
        ? `data:text/html;charset=utf-8,${encodeURIComponent(buildBlankHtml(title))}`
        : wanted === 'hidden'
          ? `about:blank#${count}`
          : numberAddress(BLANK_ADDRESS, count)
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
      await Promise.allSettled([...running].map((starting) => starting.then((browser) => browser.close())))
    },
  }
}
