/*
 * Bundles a script with Vite in memory and shows it in a headless browser without any server.
 * Every request of the page is intercepted and answered from the map of built files, where the
 * empty name stands for the HTML page. The browser works in a temporary profile folder that goes
 * when it exits.
 */
import { resolve } from 'node:path'
import puppeteer, { type Browser, type Page } from 'puppeteer-core'
import { build, type Rolldown } from 'vite'
import {
  createProfileFolder,
  keepTemporaryFilesIn,
  removeProfileFolder,
} from '../../platform/chromium/browser/profileFolder.ts'
import { findBrowser } from '../../platform/chromium/findBrowser.ts'

/**
 * The `.invalid` domain is reserved and never resolves, so nothing can be loaded from it except
 * what the interception answers.
 */
const ORIGIN = 'https://app.invalid/'

/** Builds a page of the UI from its first script and opens it in a headless browser. Close it with `page.browser().close()`. */
export async function openHeadlessPage(script: string, { width = 1280, height = 800 } = {}): Promise<Page> {
  const files = await buildPage(script)
  const browser = await launchBrowser()
  const page = await browser.newPage()
  await page.setViewport({ width, height })
  // Must be on, with its listener, before `goto`: the page itself comes from the map too.
  await page.setRequestInterception(true)
  page.on('request', (request) => {
    const name = request.url().slice(ORIGIN.length)
    const body = files.get(name)
    request.respond(body === undefined ? { status: 404 } : { contentType: contentType(name), body })
  })
  await page.goto(ORIGIN)
  return page
}

/** Even a test run that is killed takes its browser along, and leaves no files longer than to the next start. */
async function launchBrowser(): Promise<Browser> {
  const userDataDir = createProfileFolder({})
  const browser = await puppeteer.launch({
    executablePath: findBrowser(),
    args: ['--no-sandbox'],
    pipe: true,
    userDataDir,
    env: { ...process.env, ...keepTemporaryFilesIn(userDataDir) },
  })
  // Waits for the exit because a running browser still uses the folder.
  browser.process()!.once('exit', () => removeProfileFolder(userDataDir))
  return browser
}

async function buildPage(script: string): Promise<Map<string, string | Buffer>> {
  // Paths are resolved from the working directory, so tests must start where `vite.ui.config.ts`
  // lies. With `write: false` nothing reaches the disk.
  const { output } = (await build({
    configFile: resolve('vite.ui.config.ts'),
    logLevel: 'error',
    build: { write: false, rolldownOptions: { input: { main: resolve(script) } } },
  })) as Rolldown.RolldownOutput
  // The name is taken from the output, as the configuration decides how files are called.
  const start = output.find((file) => file.type === 'chunk' && file.isEntry)!.fileName
  const styles = output.filter(({ fileName }) => fileName.endsWith('.css'))
  const links = styles.map(({ fileName }) => `<link rel="stylesheet" href="/${fileName}">`).join('')
  const html = `<!doctype html>${links}<div id="root"></div><script type="module" src="/${start}"></script>`
  return new Map([
    ['', html],
    ...output.map(
      (file) => [file.fileName, file.type === 'chunk' ? file.code : Buffer.from(file.source)] as const,
    ),
  ])
}

function contentType(name: string): string {
  if (!name) return 'text/html; charset=utf-8'
  if (name.endsWith('.css')) return 'text/css'
  // Browsers refuse a module script without a JavaScript type, so that is what all remaining names
  // get.
  return name.endsWith('.svg') ? 'image/svg+xml' : 'text/javascript'
}
