/*
 * Makes sure a browser is there: a plan decides whether to do nothing, install through apt-get or
 * throw its message.
 */
import { existsSync } from 'node:fs'
import { aptInstall } from './apt.mjs'
import { BROWSER_PACKAGES, planBrowser } from './decisions.mjs'
import { withPreparationLock } from './lock.mjs'

/** Runs on the shipped runtime, which reads the application's own TypeScript: there is one search for browsers. */
export async function ensureBrowser() {
  // Loaded on call, so that importing this module doesn't yet need a Node.js that reads
  // TypeScript.
  const { findBrowser } = await import('../../platform/chromium/findBrowser.ts')
  const makePlan = () =>
    planBrowser({
      browser: findBrowser(),
      chosen: process.env.ZELKACC_BROWSER?.trim(),
      platform: process.platform,
      isRoot: process.getuid?.() === 0,
      hasApt: existsSync('/usr/bin/apt-get'),
    })
  const plan = makePlan()
  if (plan.action === 'stop') throw new Error(plan.message)
  if (plan.action === 'none') return
  await withPreparationLock(async () => {
    // Another start may have installed the browser while this one waited for the lock.
    if (makePlan().action === 'none') return
    console.error('未找到 Chromium 系列浏览器。')
    await aptInstall(BROWSER_PACKAGES)
  })
}
