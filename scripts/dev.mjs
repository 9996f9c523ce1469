// `npm run dev`: the application straight from its sources, with data of its own; pages are rebuilt on every change.
import { spawn } from 'node:child_process'
import { join } from 'node:path'
import { prepare, stopWith } from './prepare.mjs'
import { findShippedRuntime, projectRoot } from './setup/runtime.mjs'

await prepare().catch(stopWith)
const run = (...words) => spawn(findShippedRuntime(), words, { cwd: projectRoot, stdio: 'inherit' })
const pages = run(
  join(projectRoot, 'node_modules', 'vite', 'bin', 'vite.js'),
  'build',
  '--watch',
  '--config',
  'vite.ui.config.ts',
)
const application = run('main/start.ts', ...process.argv.slice(2))
application.once('exit', (code) => {
  pages.kill()
  process.exit(code ?? 1)
})
