import type { PrintAnswer, PrintOptions } from '../../windows.ts'
import type { Session } from '../browser/browserPipe.ts'
import type { Engine } from '../engine.ts'
import { awaitPrinter } from './printQueue.ts'
import { printRules } from './printRules.ts'

/**
 * Prints a copy of the page in a browser that asks nothing. Its printer can only be named in the settings that a fresh
 * profile starts with. For Windows, which has no program of its own that prints a PDF.
 */
export async function printInOwnBrowser(
  engine: Pick<Engine, 'startBrowser'>,
  session: Session,
  options: PrintOptions,
  latestJob: number,
): Promise<PrintAnswer> {
  const expression = `(${copyPage})(${JSON.stringify(printRules(options))})`
  const { result } = await session.send('Runtime.evaluate', { expression })
  const browser = await engine.startBrowser({
    headless: false,
    args: ['--kiosk-printing'],
    preferences: { printing: { print_preview_sticky_settings: { appState: buildPrintSettings(options) } } },
  })
  try {
    const place = { width: 1120, height: 860, left: -10_000, top: -10_000 }
    const page = await browser.openPage({ url: 'data:text/html,', ...place })
    const { frameTree } = await page.session.send('Page.getFrameTree')
    await page.session.send('Page.setDocumentContent', { frameId: frameTree.frame.id, html: result.value })
    await page.session.send('Runtime.evaluate', { expression: 'setTimeout(() => print())' })
    return await awaitPrinter(latestJob)
  } finally {
    await browser.close()
  }
}

function buildPrintSettings({ deviceName, landscape, printBackground }: PrintOptions): string {
  const printer = { id: deviceName, origin: 'local', account: '', capabilities: {}, displayName: deviceName }
  return JSON.stringify({
    version: 2,
    recentDestinations: deviceName ? [printer] : [],
    isCssBackgroundEnabled: printBackground,
    isHeaderFooterEnabled: false,
    isLandscapeEnabled: landscape,
  })
}

/** Runs in the page. The copy looks the same and runs nothing. */
function copyPage(rules: string): string {
  // The page may ready itself for the paper, which its copy can't.
  dispatchEvent(new Event('beforeprint'))
  const copy = document.documentElement.cloneNode(true) as HTMLElement
  dispatchEvent(new Event('afterprint'))
  for (const script of copy.querySelectorAll('script, meta[http-equiv]')) script.remove()
  const sheets = document.adoptedStyleSheets.flatMap((sheet) =>
    [...sheet.cssRules].map((rule) => rule.cssText),
  )
  const style = document.createElement('style')
  style.textContent = [...sheets, rules].join('\n')
  copy.append(style)
  return `<!doctype html>${copy.outerHTML}`
}
