import { spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { planBrowser } from './decisions.mjs'

function aptInstall() {
  console.error('未找到浏览器，正在用 apt-get 安装 chromium 和 fonts-noto-cjk…')
  const run = (...words) =>
    spawnSync('apt-get', words, {
      stdio: ['ignore', 2, 2],
      env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    }).status === 0
  run('-qq', 'update')
  if (!run('-qq', '-y', 'install', 'chromium', 'fonts-noto-cjk'))
    throw new Error('浏览器安装失败，请手动执行 apt-get install chromium fonts-noto-cjk 后重试。')
}

/** Runs on the shipped runtime, which reads the application's own TypeScript: there is one search for browsers. */
export async function ensureBrowser() {
  const { findBrowser } = await import('../../platform/chromium/findBrowser.ts')
  const plan = planBrowser({
    browser: findBrowser(),
    platform: process.platform,
    isRoot: process.getuid?.() === 0,
    hasApt: existsSync('/usr/bin/apt-get'),
  })
  if (plan.action === 'stop') throw new Error(plan.message)
  if (plan.action === 'apt') aptInstall()
}
