// `npm start`: installs and builds what is needed, then opens the application.
import { realpathSync } from 'node:fs'
import { join } from 'node:path'
import { prepare, stopWith } from './prepare.mjs'
import { run } from './setup/run.mjs'
import { findShippedRuntime, projectRoot } from './setup/runtime.mjs'

await prepare().catch(stopWith)
const runtime = findShippedRuntime()
// Most versions of npm put the shipped Node.js first on their PATH, once it is installed.
if (realpathSync(process.execPath) === realpathSync(runtime)) await import('./open.mjs')
else process.exit(await run(runtime, [join(projectRoot, 'scripts', 'open.mjs'), ...process.argv.slice(2)]))
