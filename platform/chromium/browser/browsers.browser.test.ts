/*
 * Clears the profile folders of running browsers twice and follows which browser takes the next
 * page. The first still has a page and lives on beside its successor; the second has lost its page
 * by then, so the third request closes it.
 */
import { readdirSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { createBrowsers } from './browsers.ts'

function clearTemporaryFiles(): void {
  // The process id in the name spares the folders of other test processes.
  const own = readdirSync(tmpdir()).filter((name) => name.startsWith(`zelkacc-browser-${process.pid}-`))
  for (const name of own) rmSync(join(tmpdir(), name), { recursive: true, maxRetries: 5 })
}

test('a browser whose temporary files were cleared away ends with the next page, unless it has one', async () => {
  const afterGone = vi.fn()
  const browsers = createBrowsers({
    prepare: async () => {},
    afterGone,
    headless: true,
    isDevelopment: false,
    title: '',
  })
  onTestFinished(browsers.close)
  const openPage = () => browsers.openPage('hidden', { width: 800, height: 600 })

  const first = await openPage()
  clearTemporaryFiles()
  const second = await openPage()
  await second.browser.root.send('Target.closeTarget', { targetId: second.targetId })
  // The page counts as open until its targetDestroyed event arrives; asking for the third page
  // earlier would leave this browser running.
  await vi.waitFor(() => expect(second.browser.hasPages()).toBe(false), 15_000)
  clearTemporaryFiles()
  const third = await openPage()

  await vi.waitFor(() => expect(afterGone).toHaveBeenCalled(), 15_000)
  expect(afterGone.mock.calls.map(([browser]) => browser)).toEqual([second.browser])
  expect([first, third].map(({ browser }) => browser.isRunning())).toEqual([true, true])
})
