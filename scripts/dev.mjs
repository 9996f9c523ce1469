// `npm run dev`: the application straight from its sources, with data of its own; pages are rebuilt on every change.
import { spawn } from 'node:child_process'
import { join } from 'node:path'
import { prepare, stopWith } from './prepare.mjs'
import { run } from './setup/run.mjs'
import { findShippedRuntime, projectRoot } from './setup/runtime.mjs'

await prepare().catch(stopWith)
const runtime = findShippedRuntime()
const vite = join(projectRoot, 'node_modules', 'vite', 'bin', 'vite.js')
const pages = spawn(runtime, [vite, 'build', '--watch', '--config', 'vite.ui.config.ts'], {
  cwd: projectRoot,
  stdio: 'inherit',
})
process.once('exit', () => pages.kill())
process.exit(await run(runtime, ['main/start.ts', ...process.argv.slice(2)]))
