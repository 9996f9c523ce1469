/*
 * Checks what remains of the browser and its files when the main process ends, is killed, or loses
 * its browser. The code under test runs in a second process, which can be ended without ending the
 * test. Where files matter, `TMPDIR` points that process to an empty folder, from which the test
 * reads the browser's process number and later sees what was left behind.
 */
import { mkdtempSync, readdirSync, readFileSync, readlinkSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { type SecondProcess, startSecondProcess } from '../../test/support/secondProcess.ts'

/**
 * Source for the second process. `ready()` comes last, once the window has a session and so the
 * browser has written its profile. Code appended to it can use `platform` and `window`.
 */
const OPEN_WINDOW = `
  import { createChromiumPlatform } from './platform/chromium/chromiumPlatform.ts'
  const platform = createChromiumPlatform({
    appData: '/', documents: '/', executable: '/', uiFolder: '/', title: '', headless: true,
    isDevelopment: false, isPackaged: true, bridges: { main: '', printPreview: '' },
  })
  platform.application.onAllWindowsClosed(() => platform.application.quit())
  const window = platform.windows.create({ width: 800, height: 600, show: false, bridge: 'none' })
  await platform.engine.sessionOf(window)
  ready()`

/** A folder in which the process puts its temporary files, and nobody else. Sockets in it need a short name. */
function createTemp(): string {
  const folder = mkdtempSync(join(process.platform === 'win32' ? tmpdir() : '/tmp', 'process-test-'))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true, maxRetries: 5 }))
  return folder
}

/** The browser writes its own process number into its profile. */
function findBrowserPid(temp: string): number {
  const profile = readdirSync(temp).find((name) => readdirSync(join(temp, name)).includes('SingletonLock'))!
  // The link points to the host's name and the process number, and the name may hold hyphens
  // itself: `my-pc-1234` gives 1234.
  return Number(
    readlinkSync(join(temp, profile, 'SingletonLock'))
      .split('-')
      .at(-1),
  )
}

function isRunning(pid: number): boolean {
  try {
    // Signal 0 sends nothing and throws when there is no such process. A process that has ended
    // but was not collected still accepts it; its state `Z` in `/proc` tells it apart. If that
    // file vanishes in between, the read throws, which counts as ended too.
    process.kill(pid, 0)
    // In a container nobody may ask after a process whose parent was killed: it has ended all the same.
    return process.platform !== 'linux' || !/\) Z /.test(readFileSync(`/proc/${pid}/stat`, 'utf8'))
  } catch {
    return false
  }
}

async function killWithBrowser(main: SecondProcess, temp: string): Promise<void> {
  // The number is read before the kill, because the profile that holds it may be gone afterwards.
  const browser = findBrowserPid(temp)
  await main.kill()
  await vi.waitFor(() => expect(isRunning(browser)).toBe(false), 15_000)
}

test('closing the last window ends the browser and the process, and leaves no file', async () => {
  const temp = createTemp()
  // The delay leaves time to read the browser's number after `ready`, before closing removes the
  // profile.
  const main = startSecondProcess(`${OPEN_WINDOW}; setTimeout(() => window.close(), 200)`, { TMPDIR: temp })
  await main.ready
  const browser = findBrowserPid(temp)
  await main.ended
  expect(isRunning(browser)).toBe(false)
  expect(readdirSync(temp)).toEqual([])
})

test('a process that has closed its browser waits for nothing more', async () => {
  const main = startSecondProcess(`
    import { startBrowser } from './platform/chromium/browser/browserProcess.ts'
    const browser = await startBrowser({ headless: true })
    await browser.close()
    console.log(process.getActiveResourcesInfo().filter((resource) => resource === 'Timeout'))
    process.disconnect()`)
  // The list names what still keeps the process alive, so a timer left behind by the browser's
  // start or end would show up as `Timeout`. The script disconnects from its parent because that
  // channel would keep it running as well.
  expect(await main.ended).toBe('[]\n')
})

test('a killed process takes its browser along, and the next start clears up after it', async () => {
  const temp = createTemp()
  const killed = startSecondProcess(OPEN_WINDOW, { TMPDIR: temp })
  await killed.ready
  await killWithBrowser(killed, temp)
  // The killed process had no chance to remove this folder, so the next start has to.
  const [left] = readdirSync(temp)
  const next = startSecondProcess(OPEN_WINDOW, { TMPDIR: temp })
  await next.ready
  // Exactly one folder may remain, and not the old one: the new browser's own profile.
  await vi.waitFor(() => expect(readdirSync(temp)).toEqual([expect.not.stringMatching(left!)]), 15_000)
  // A browser that still writes would bring the folder back.
  await killWithBrowser(next, temp)
})

test('a killed browser is told, ends the process instead of leaving it waiting, and leaves no file', async () => {
  const temp = createTemp()
  // The listener is added in the same turn as `ready()`, so it is in place before the kill below
  // can be noticed.
  const code = `${OPEN_WINDOW}
    platform.application.onChildProcessGone((gone) => console.log(gone.type, gone.reason))`
  const main = startSecondProcess(code, { TMPDIR: temp })
  await main.ready
  process.kill(findBrowserPid(temp), 'SIGKILL')
  expect(await main.ended).toContain('browser killed')
  expect(readdirSync(temp)).toEqual([])
})

test('when the temporary files are cleared away, a window still prints, and the next one opens', async () => {
  const temp = createTemp()
  // The first `ready()` is cut out so that the signal comes only after both PDFs and the second
  // window. An error in any of these steps would keep it from being sent.
  const main = startSecondProcess(
    `import { readdirSync, rmSync } from 'node:fs'
    import { tmpdir } from 'node:os'
    const clearAway = () => {
      for (const name of readdirSync(tmpdir())) rmSync(tmpdir() + '/' + name, { recursive: true, maxRetries: 5 })
    }
    ${OPEN_WINDOW.replace('ready()', '')}
    // A browser that is still starting makes its folder anew by itself, once.
    for (const round of [1, 2]) {
      clearAway()
      await window.toPdf({ printBackground: true })
    }
    clearAway()
    await platform.engine.sessionOf(platform.windows.create({ width: 800, height: 600, show: false, bridge: 'none' }))
    ready()`,
    { TMPDIR: temp },
  )
  await main.ready
  // A browser without its files is found by no further start, and opens no further window.
  expect(isRunning(findBrowserPid(temp))).toBe(true)
})
