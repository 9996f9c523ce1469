// `npm start`: installs and builds what is needed, then opens the application.
import { spawn } from 'node:child_process'
import { join } from 'node:path'
import { prepare, stopWith } from './prepare.mjs'
import { findShippedRuntime, projectRoot } from './setup/runtime.mjs'

await prepare().catch(stopWith)
const script = join(projectRoot, 'scripts', 'open.mjs')
const child = spawn(findShippedRuntime(), [script, ...process.argv.slice(2)], { stdio: 'inherit' })
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => child.kill(signal))
child.once('exit', (code, signal) => process.exit(code ?? (signal ? 1 : 0)))
