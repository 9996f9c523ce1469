import { mkdirSync, readFileSync, statSync, utimes, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { removeFile } from './removeFile.mjs'
import { tellWhile } from './run.mjs'
import { projectRoot } from './runtime.mjs'

const lockFile = join(projectRoot, 'build', '.preparing')
const wait = (ms) => new Promise((done) => setTimeout(done, ms))

/** Two starts at once must not install or build over each other: the second waits and finds all done. */
export async function withPreparationLock(work) {
  await takeLock()
  const release = () => removeFile(lockFile)
  const heartbeat = setInterval(() => utimes(lockFile, new Date(), new Date(), () => {}), 1000)
  process.once('exit', release)
  try {
    return await work()
  } finally {
    clearInterval(heartbeat)
    process.off('exit', release)
    release()
  }
}

async function takeLock() {
  if (createLock()) return
  const hasEnded = watchHolder()
  async function waitForLock() {
    while (!createLock()) {
      if (hasEnded()) removeFile(lockFile)
      await wait(200)
    }
  }
  if (hasEnded()) await waitForLock()
  else await tellWhile('另一个启动过程正在准备应用，请稍候', waitForLock)
}

function createLock() {
  try {
    mkdirSync(join(projectRoot, 'build'), { recursive: true })
    writeFileSync(lockFile, String(process.pid), { flag: 'wx' })
    return true
  } catch (error) {
    if (error.code === 'EEXIST') return false
    throw new Error(`应用尚未准备好，而本用户不能写入它的文件夹 ${projectRoot}（${error.code}）。`)
  }
}

const SILENCE_MS = 10_000

/**
 * A holder has ended when no process has its number, or when its heart has not beaten for a while: after a restart of
 * the machine the number may be another's.
 */
function watchHolder() {
  let lastBeat = 0
  let heardAt = performance.now()
  return () => {
    try {
      const { mtimeMs } = statSync(lockFile)
      if (mtimeMs !== lastBeat) heardAt = performance.now()
      lastBeat = mtimeMs
      const holder = Number(readFileSync(lockFile, 'utf8'))
      return (holder > 0 && !isAlive(holder)) || performance.now() - heardAt > SILENCE_MS
    } catch {
      return false
    }
  }
}

function isAlive(pid) {
  try {
    process.kill(pid, 0)
    return true
  } catch (error) {
    return error.code === 'EPERM'
  }
}
