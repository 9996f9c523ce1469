/*
 * Checks the candidate paths for each platform and the rule for a browser named in the
 * environment. Platform, variables and home folder are arguments of the listing, so every system's
 * paths can be checked on any machine.
 */
import { expect, test } from 'vitest'
import { findBrowser, listBrowserPaths } from './findBrowser.ts'

test.each<[NodeJS.Platform, Record<string, string>, string]>([
  [
    'win32',
    { ProgramFiles: 'C:\\Program Files' },
    'C:\\Program Files\\Google\\Chrome\\Application\\chrome.exe',
  ],
  ['win32', { LOCALAPPDATA: 'C:\\张三' }, 'C:\\张三\\Microsoft\\Edge\\Application\\msedge.exe'],
  ['darwin', {}, '/home/Applications/Google Chrome.app/Contents/MacOS/Google Chrome'],
  ['linux', { PATH: '/opt/browsers:/bin' }, '/opt/browsers/chromium'],
  ['linux', {}, '/usr/bin/google-chrome-stable'],
])('on %s with %o the browser may lie at %s', (platform, env, path) => {
  expect(listBrowserPaths(platform, env, '/home')).toContain(path)
})

test('a browser that the user names is taken, or none', () => {
  expect(findBrowser({ ...process.env, ZELKACC_BROWSER: process.execPath })).toBe(process.execPath)
  // A named path that doesn't exist must not fall back to an installed browser.
  expect(findBrowser({ ...process.env, ZELKACC_BROWSER: '/missing/browser' })).toBeUndefined()
})
