/*
 * Drives a headless page through an action that switches its control off, and checks which element
 * has the focus once the action is over.
 */
import type { Page } from 'puppeteer-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type {} from '../../../test/support/focusPage.tsx'
import { openHeadlessPage } from '../../../test/support/headlessPage.ts'

let page: Page

beforeAll(async () => {
  page = await openHeadlessPage('test/support/focusPage.tsx')
})

afterAll(() => page?.browser().close())

test.each([
  { isWatched: true, staysOff: false, goesOn: false, focused: 'action' },
  { isWatched: true, staysOff: true, goesOn: false, focused: 'neighbour' },
  { isWatched: false, staysOff: true, goesOn: false, focused: 'neighbour' },
  { isWatched: false, staysOff: true, goesOn: true, focused: 'other' },
])('the focus after an action: %o', async ({ isWatched, staysOff, goesOn, focused }) => {
  await page.evaluate((watched) => window.showFocusPage(watched), isWatched)
  await drawn()
  await page.click('#action')
  await drawn()
  // The user moves on while the action still runs, so its end must leave the focus at `other`.
  if (goesOn) await page.focus('#other')
  await page.evaluate((off) => window.endAction(off), staysOff)
  await drawn()
  await expect.poll(() => page.evaluate(() => document.activeElement?.id)).toBe(focused)
})

/**
 * Waits two frames: the first callback runs before its frame is painted, the second only after
 * that.
 */
function drawn(): Promise<unknown> {
  return page.evaluate(() => new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done))))
}
