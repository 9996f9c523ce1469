import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { projectRoot } from './runtime.mjs'

const lockFile = join(projectRoot, 'build', '.preparing')
const wait = (ms) => new Promise((done) => setTimeout(done, ms))

function isAlive(pid) {
  try {
    process.kill(pid, 0)
    return true
  } catch (error) {
    return error.code === 'EPERM'
  }
}

/** Two starts at once must not install or build over each other: the second waits and finds all done. */
export async function withPreparationLock(work) {
  mkdirSync(join(projectRoot, 'build'), { recursive: true })
  for (let told = false; ; ) {
    try {
      writeFileSync(lockFile, String(process.pid), { flag: 'wx' })
      break
    } catch (error) {
      if (error.code !== 'EEXIST') throw error
    }
    let holder = Number.NaN
    try {
      holder = Number(readFileSync(lockFile, 'utf8') || Number.NaN)
    } catch {
      continue
    }
    if (holder > 0 && !isAlive(holder)) rmSync(lockFile, { force: true })
    else if (!told) {
      told = true
      console.error('另一个启动过程正在准备应用，请稍候…')
    }
    await wait(200)
  }
  try {
    return await work()
  } finally {
    rmSync(lockFile, { force: true })
  }
}
