import puppeteer, { type Page } from 'puppeteer-core'
import type { Engine } from '../../platform/chromium/engine.ts'
import type { AppWindow } from '../../platform/windows.ts'

/**
 * Sits before the page of a window as its user does, with clicks, keys and `page.on('dialog', …)` for the page's own
 * questions. Close attempts are the window's affair and none of the driver's.
 */
export async function drivePage(engine: Engine, window: AppWindow): Promise<Page> {
  const transport = await engine.shareBrowserOf(window)
  const browser = await puppeteer.connect({ transport, defaultViewport: null })
  const mark = `page-${window.contents.id}`
  await window.contents.runScript(`window.__driven = '${mark}'`)
  for (const page of await browser.pages()) if ((await page.evaluate('window.__driven')) === mark) return page
  throw new Error('The page of the window was not found')
}
