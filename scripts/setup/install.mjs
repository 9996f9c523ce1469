import { spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { aptInstall } from './apt.mjs'
import { explainInstallFailure, needsInstall, planRuntime } from './decisions.mjs'
import { removeFile } from './removeFile.mjs'
import { run, tellWhile } from './run.mjs'
import { findShippedRuntime, projectRoot } from './runtime.mjs'

const markFile = join(projectRoot, 'node_modules', '.installed-lock')

/** Lies there while npm works. Packages that an ended installation has written in part would pass for whole ones. */
const unfinishedMark = join(projectRoot, 'build', '.installing')
const preload = join(projectRoot, 'scripts', 'setup', 'asShippedNode.cjs')

const lockHash = () =>
  createHash('sha256')
    .update(readFileSync(join(projectRoot, 'package-lock.json')))
    .digest('hex')

export function isInstalled() {
  const installedHash = existsSync(markFile) ? readFileSync(markFile, 'utf8') : null
  return !needsInstall({ lockHash: lockHash(), installedHash, hasRuntime: findShippedRuntime() !== null })
}

/** Installs the locked packages, and what the shipped Node.js needs of the system. */
export async function installPackages() {
  await tellWhile('正在安装依赖（首次约需一分钟）', runNpmInstall)
  if (!findShippedRuntime())
    throw new Error(`没有适用于 ${process.platform}-${process.arch} 的运行环境，应用无法在本机启动。`)
  await ensureRuntimeStarts()
  writeFileSync(markFile, lockHash())
}

async function runNpmInstall() {
  // npm tells its scripts where it lies; started without npm, the one on PATH serves.
  const npmScript = process.env.npm_execpath
  const [command, before] =
    npmScript && /npm-cli\.c?js$/.test(npmScript) ? [process.execPath, [npmScript]] : ['npm', []]
  const words = [
    'install',
    // Older versions of npm would write the lock file in their own manner.
    '--no-save',
    // Some machines leave out what a build needs.
    '--include=dev',
    '--include=optional',
    '--no-audit',
    '--no-fund',
    '--loglevel=error',
    // Without a network npm would wait more than a minute before it says so.
    '--fetch-retries=3',
    '--fetch-retry-factor=2',
    '--fetch-retry-mintimeout=1000',
  ]
  if (existsSync(unfinishedMark))
    await rm(join(projectRoot, 'node_modules'), { recursive: true, force: true })
  writeFileSync(unfinishedMark, '')
  let output = ''
  const status = await run(command, [...before, ...words], {
    stdio: ['ignore', 'pipe', 'pipe'],
    shell: command === 'npm' && process.platform === 'win32',
    env: {
      ...process.env,
      NODE_OPTIONS: `${process.env.NODE_OPTIONS ?? ''} --require=${JSON.stringify(preload)}`.trim(),
    },
    // npm would take half a minute to undo what it has done.
    endsAtOnce: true,
    onOutput(text) {
      output += text
    },
  }).catch((error) => {
    throw new Error(`依赖安装失败，npm 无法启动：${error.message}`)
  })
  removeFile(unfinishedMark)
  if (status !== 0) throw new Error(explainInstallFailure(output))
}

async function ensureRuntimeStarts() {
  const plan = planRuntime({
    startError: findStartError(),
    isRoot: process.getuid?.() === 0,
    hasApt: existsSync('/usr/bin/apt-get'),
  })
  if (plan.action === 'apt') await aptInstall(['libatomic1'])
  if (plan.action === 'stop') throw new Error(plan.message)
}

function findStartError() {
  const { status, stderr, error } = spawnSync(findShippedRuntime(), ['--version'], { encoding: 'utf8' })
  return status === 0 ? null : (error?.message ?? stderr).trim()
}
