/*
 * Runs startBrowser against a real headless browser and against shell scripts that take its place,
 * and checks which pages survive and with what error a start fails. Tests that need a page go
 * through openPage, which closes the browser when the test finishes; those that expect the start
 * to fail call startBrowser directly. ZELKACC_BROWSER is the state they share: whoever stubs it
 * also restores it at the end of the test.
 */
import { chmodSync, closeSync, mkdirSync, openSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { createTemporaryFolder } from '../../../test/support/temporaryFolder.ts'
import type { BrowserStart } from '../engine.ts'
import { findBrowser } from '../findBrowser.ts'
import { createPageLoader } from '../page/pageLoader.ts'
import { startBrowser } from './browserProcess.ts'

async function openPage(options: Omit<BrowserStart, 'headless'>) {
  const browser = await startBrowser({ headless: true, ...options })
  onTestFinished(() => browser.close())
  // watchPages pairs a new target with its request by the exact address, fragment included.
  const page = await browser.openPage({ url: 'about:blank#1', width: 800, height: 600 })
  return { ...browser, ...page }
}

test.each([
  [false, 0],
  [true, 1],
])("the browser's tools are a developer's alone (%s)", async (isDevelopment, count) => {
  const { root, targetId } = await openPage({ isDevelopment })
  await root.send('Target.openDevTools', { targetId })
  const readTools = async () => {
    const { targetInfos } = await root.send('Target.getTargets')
    return targetInfos.filter(({ url }) => url.startsWith('devtools:'))
  }
  // Targets come and go after the command has been answered, so the list is polled: without
  // isDevelopment, watchPages closes the tools again.
  await vi.waitFor(async () => expect(await readTools()).toHaveLength(count), 15_000)
})

const RESTRICTED = {
  name: 'WindowsUnavailableError',
  message: expect.stringMatching(/公司策略.*ZELKACC_BROWSER/),
}

test.each([
  ['its tools are forbidden', { devtools: { availability: 2 } }],
  ['it may open no address', { policy: { url_blocklist: ['*'] } }],
])('a browser that a company has restricted is named: %s', async (_, preferences) => {
  // Opening and loading share one promise, so the refusal may come from either step.
  const load = async () => {
    const { session, targetId } = await openPage({ preferences })
    await createPageLoader(session, targetId).load('https://app.invalid/')
  }
  await expect(load()).rejects.toMatchObject(RESTRICTED)
})

/** Puts a script into the place of the browser, and gives back how often it has been started. */
function chooseScript(...lines: string[]): () => number {
  const folder = createTemporaryFolder()
  const executable = join(folder, 'chromium')
  const starts = join(folder, 'starts')
  // Each start appends one line break before anything else runs, so two starts leave a file of
  // length 2.
  writeFileSync(executable, ['#!/bin/sh', `echo >>'${starts}'`, ...lines, ''].join('\n'))
  chmodSync(executable, 0o755)
  vi.stubEnv('ZELKACC_BROWSER', executable)
  onTestFinished(() => void vi.unstubAllEnvs())
  return () => readFileSync(starts).length
}

test.skipIf(process.platform === 'win32')(
  'a browser that may not be driven is not waited for, but named',
  async () => {
    const words = 'DevTools remote debugging is disallowed by the system admin.'
    // The script lives on after its words, so only their detection on standard error ends the
    // start early; otherwise it would last until the sleep is over.
    chooseScript(`echo '${words}' >&2`, 'exec sleep 50')
    await expect(startBrowser({ headless: true })).rejects.toMatchObject(RESTRICTED)
  },
)

const CANNOT_START = { name: 'WindowsUnavailableError', message: expect.stringContaining('浏览器无法启动') }

test.skipIf(process.platform === 'win32').each([
  ['first renews itself is started again', '[ -e "$0.new" ] || exec touch "$0.new"', 2, 'opens'],
  ['does nothing but that is started only twice', 'exit 0', 2, 'fails'],
  ['fails is not started again', 'exit 3', 1, 'fails'],
  ['drops its pipe and lives on is not waited for', 'exec 3<&- 4>&- && exec sleep 50', 1, 'fails'],
])('a browser that %s', async (_, line, count, outcome) => {
  // The real browser has to be looked up before the stub, or the script would end up executing
  // itself.
  const browser = findBrowser()
  const countStarts = chooseScript(line, `exec '${browser}' "$@"`)
  // A first run that only creates "$0.new" exits with 0 and is started once more; the second finds
  // the file and becomes the browser. Being headless, the page then opens over the pipe without a
  // further start, so the count stays 2.
  if (outcome === 'opens') await openPage({})
  else await expect(startBrowser({ headless: true })).rejects.toMatchObject(CANNOT_START)
  expect(countStarts()).toBe(count)
})

test.each<[string, (path: string) => void]>([
  ['is missing', () => {}],
  ['is a folder', (path) => mkdirSync(path)],
  ['is no program', (path) => writeFileSync(path, '')],
  [
    'is refused by the system, as one that is being written',
    (path) => {
      // Linux refuses to execute a file that is open for writing, so the descriptor stays open
      // until the test finishes.
      const file = openSync(path, 'w', 0o755)
      onTestFinished(() => closeSync(file))
    },
  ],
])('a browser that the user has chosen is named when it %s', async (_, make) => {
  const chosen = join(createTemporaryFolder(), 'browser')
  make(chosen)
  vi.stubEnv('ZELKACC_BROWSER', chosen)
  onTestFinished(() => void vi.unstubAllEnvs())
  // The path is in the message either way, whether no browser is found or the spawn fails.
  await expect(startBrowser({ headless: true })).rejects.toMatchObject({
    name: 'WindowsUnavailableError',
    message: expect.stringContaining(chosen),
  })
})
