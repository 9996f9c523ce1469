#!/usr/bin/env node
// Installs what is missing and builds what is stale. Runs on any Node.js from 18 on, with npm beside it; all its
// words go to standard error, so that a command's output stays clean.
import { build, isBuilt } from './setup/build.mjs'
import { installPackages, isInstalled } from './setup/install.mjs'
import { withPreparationLock } from './setup/lock.mjs'
import { projectRoot } from './setup/runtime.mjs'

export async function prepare() {
  if (isInstalled() && isBuilt()) return
  // The build tool takes these characters for the end of a file's name.
  if (/[#?]/.test(projectRoot))
    throw new Error(`请换一个名称中没有 # 和 ? 的文件夹来构建应用：${projectRoot}`)
  await withPreparationLock(async () => {
    if (!isInstalled()) await installPackages()
    if (!isBuilt()) await build()
  })
}

/** Ends the process with one sentence instead of a stack. */
export function stopWith(error) {
  console.error(error instanceof Error ? error.message : String(error))
  process.exit(10)
}

if (process.argv[1]?.endsWith('prepare.mjs')) await prepare().catch(stopWith)
