/*
 * Drives the platform's windows in a headless browser and checks the PDFs and print answers that
 * come out. The tests share one platform and one `page.html`, which `openPage` overwrites, so a
 * page has to be loaded before the next is written. The system's printers are replaced only where
 * a test needs a printer to accept a job.
 */
import { chmodSync, readFileSync, writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { createSuiteFolder } from '../../../test/support/temporaryFolder.ts'
import type { AppWindow, PdfOptions } from '../../windows.ts'
import { type ChromiumPlatform, createChromiumPlatform } from '../chromiumPlatform.ts'

const folder = createSuiteFolder()
let platform: ChromiumPlatform

beforeAll(() => {
  platform = createChromiumPlatform({
    appData: folder,
    documents: folder,
    executable: join(folder, 'zelk-accounting'),
    isDevelopment: false,
    isPackaged: true,
    title: '打印',
    uiFolder: folder,
    bridges: { main: '', printPreview: '' },
    headless: true,
  })
})

afterAll(async () => {
  await platform.close()
})

async function openPage(pageRule: string): Promise<AppWindow> {
  const file = join(folder, 'page.html')
  writeFileSync(file, `<!doctype html><title>记账凭证</title><style>${pageRule}</style>凭证`)
  const window = platform.windows.create({ width: 1120, height: 860, show: false, bridge: 'none' })
  await window.load({ file })
  return window
}

function isLandscape(pdf: Uint8Array): boolean {
  // Read as latin1, every byte becomes one character, so the binary parts of the file do no harm
  // to the search.
  const [, width, height] = /\/MediaBox \[0 0 ([\d.]+) ([\d.]+)\]/.exec(Buffer.from(pdf).toString('latin1'))!
  // A4 measures about 595 by 842 points, which gives 59 and 84 whichever way the sheet lies.
  // Sorting leaves the direction to the comparison below.
  expect([width, height].map((points) => Math.floor(Number(points) / 10)).sort()).toEqual([59, 84])
  return Number(width) > Number(height)
}

// The page's own rule decides only when the caller names no direction; otherwise the caller's
// wins.
test.each<[string, Pick<PdfOptions, 'landscape'>, boolean]>([
  ['@page { size: A4 landscape }', {}, true],
  ['@page { size: A4 landscape }', { landscape: false }, false],
  ['@page { size: A4 portrait }', { landscape: true }, true],
])('a PDF of a page with the rule "%s", asked for with %o', async (pageRule, asked, expected) => {
  const window = await openPage(pageRule)
  const margins = { top: 0, bottom: 0, left: 0, right: 0 }
  const pdf = await window.toPdf({ printBackground: true, marginsMm: margins, ...asked })
  expect(isLandscape(pdf)).toBe(expected)
  window.destroy()
})

test('a missing printer is a failure with its reason', async () => {
  const window = await openPage('')
  const options = { silent: true, printBackground: true, landscape: false, deviceName: '没有这台' }
  // The expected word is in the answer for an unknown printer and in the one for no printers at
  // all, so the test holds on machines with and without printers.
  expect(await window.print(options)).toEqual({ success: false, reason: expect.stringContaining('打印机') })
  window.destroy()
})

// On Windows silent printing goes through a browser of its own and never calls `lp`.
test.skipIf(process.platform === 'win32')('silent printing hands the page to the named printer', async () => {
  const queue = join(folder, 'queue')
  // This `lpstat` names one printer for `-e` and lists no jobs. This `lp` keeps its input as the
  // printed PDF, but fails unless its second argument, the one after `-d`, is that printer.
  const programs = {
    lpstat: '[ "$1" = -e ] && echo 财务室 || true',
    lp: `[ "$2" = 财务室 ] && cat > '${queue}'`,
  }
  for (const [name, script] of Object.entries(programs)) {
    writeFileSync(join(folder, name), `#!/bin/sh\n${script}\n`)
    chmodSync(join(folder, name), 0o755)
  }
  // The folder comes first so that its programs are found before the system's. The rest of the
  // path stays, since the scripts need `cat`.
  vi.stubEnv('PATH', `${folder}${delimiter}${process.env.PATH}`)
  const window = await openPage('@page { size: A4 portrait }')
  // The page asks for portrait and the options for landscape, so the check below also shows that
  // the options win.
  const options = { silent: true, printBackground: true, landscape: true, deviceName: '财务室' }
  expect(await window.print(options)).toEqual({ success: true })
  expect(isLandscape(readFileSync(queue))).toBe(true)
  vi.unstubAllEnvs()
})
