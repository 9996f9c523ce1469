import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { needsBuild } from './decisions.mjs'
import { removeFile } from './removeFile.mjs'
import { run, tellWhile } from './run.mjs'
import { findShippedRuntime, projectRoot } from './runtime.mjs'

const SOURCES = ['platform', 'main', 'shared', 'bridge', 'cli', 'renderer', 'resources']
const SINGLE_FILES = ['package-lock.json', 'vite.ui.config.ts', 'vite.main.config.ts']
const markFile = join(projectRoot, 'build', '.built-sources')
const DAY_MS = 24 * 60 * 60 * 1000

function* listFiles(folder) {
  for (const entry of readdirSync(folder, { withFileTypes: true })) {
    const path = join(folder, entry.name)
    if (entry.isDirectory()) yield* listFiles(path)
    else if (!/\.test\.tsx?$/.test(entry.name)) yield path
  }
}

/** Changes whenever a source file is added, removed or written. */
function sourceMark() {
  const hash = createHash('sha256')
  const files = [
    ...SOURCES.map((name) => join(projectRoot, name))
      .filter(existsSync)
      .flatMap((folder) => [...listFiles(folder)]),
    ...SINGLE_FILES.map((name) => join(projectRoot, name)),
  ]
  for (const path of files.sort()) {
    const { size, mtimeMs } = statSync(path)
    hash.update(`${path}\n${size}\n${mtimeMs}\n`)
  }
  return hash.digest('hex')
}

export function isBuilt() {
  const builtMark = existsSync(markFile) ? readFileSync(markFile, 'utf8') : null
  return !needsBuild({ sourceMark: sourceMark(), builtMark })
}

async function runVite(config) {
  const vite = join(projectRoot, 'node_modules', 'vite', 'bin', 'vite.js')
  const words = [vite, 'build', '--config', config, '--logLevel', 'warn']
  const status = await run(findShippedRuntime(), words, {
    stdio: ['ignore', 2, 2],
    // A build started by a test would otherwise inherit its mode and give a development application.
    env: { ...process.env, NODE_ENV: 'production' },
  })
  if (status !== 0) throw new Error(`构建失败（${config}），原因见上文。`)
}

/**
 * A running application goes on loading its own chunks after a new build, so a build adds files and removes only
 * those that nothing has written for a day.
 */
function removeOldOutput(startedAt) {
  for (const path of listFiles(join(projectRoot, 'build')))
    if (statSync(path).mtimeMs < startedAt - DAY_MS) removeFile(path)
}

export async function build() {
  const startedAt = Date.now()
  const mark = sourceMark()
  mkdirSync(join(projectRoot, 'build'), { recursive: true })
  removeFile(markFile)
  await tellWhile('正在构建应用', () =>
    Promise.all(['vite.ui.config.ts', 'vite.main.config.ts'].map(runVite)),
  )
  removeOldOutput(startedAt)
  writeFileSync(markFile, mark)
}
