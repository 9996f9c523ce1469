import { spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { needsInstall } from './decisions.mjs'
import { findShippedRuntime, projectRoot } from './runtime.mjs'

const markFile = join(projectRoot, 'node_modules', '.installed-lock')

const lockHash = () =>
  createHash('sha256')
    .update(readFileSync(join(projectRoot, 'package-lock.json')))
    .digest('hex')

export function isInstalled() {
  const installedHash = existsSync(markFile) ? readFileSync(markFile, 'utf8') : null
  return !needsInstall({ lockHash: lockHash(), installedHash, hasRuntime: findShippedRuntime() !== null })
}

/** Installs the locked packages with npm, whose progress stays visible. Standard output stays clean. */
export function installPackages() {
  console.error('正在安装依赖（首次约需一分钟）…')
  // npm tells its scripts where it lies; started without npm, the one on PATH serves.
  const npmScript = process.env.npm_execpath
  const [command, before] =
    npmScript && /npm-cli\.c?js$/.test(npmScript) ? [process.execPath, [npmScript]] : ['npm', []]
  const words = ['install', '--no-audit', '--no-fund', '--loglevel=error']
  const { status, error } = spawnSync(command, [...before, ...words], {
    cwd: projectRoot,
    stdio: ['ignore', 2, 2],
    shell: command === 'npm' && process.platform === 'win32',
  })
  if (error || status !== 0)
    throw new Error(`依赖安装失败${error ? `：${error.message}` : ''}。请检查网络和 npm 设置后重试。`)
  if (!findShippedRuntime())
    throw new Error(`没有适用于 ${process.platform}-${process.arch} 的运行环境，应用无法在本机启动。`)
  writeFileSync(markFile, lockHash())
}
