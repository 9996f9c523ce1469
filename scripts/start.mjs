// `npm start`: installs and builds what is needed, then opens the application.
import { spawn } from 'node:child_process'
import { realpathSync } from 'node:fs'
import { join } from 'node:path'
import { prepare, stopWith } from './prepare.mjs'
import { findShippedRuntime, projectRoot } from './setup/runtime.mjs'

await prepare().catch(stopWith)
const runtime = findShippedRuntime()
if (realpathSync(process.execPath) === realpathSync(runtime)) await import('./open.mjs')
else openWithShippedRuntime()

/** Only the very first start runs on another Node.js: npm puts the shipped one first on its PATH. */
function openWithShippedRuntime() {
  const script = join(projectRoot, 'scripts', 'open.mjs')
  const child = spawn(runtime, [script, ...process.argv.slice(2)], { stdio: 'inherit' })
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => child.kill(signal))
  child.once('exit', (code, signal) => process.exit(code ?? (signal ? 1 : 0)))
}
