// `npm run bench`: measures the application against the bare tools it stands on, side by side in one run.
import { join } from 'node:path'
import { prepare, stopWith } from './prepare.mjs'
import { run } from './setup/run.mjs'
import { findShippedRuntime, projectRoot } from './setup/runtime.mjs'

await prepare().catch(stopWith)
const words = [join(projectRoot, 'scripts', 'bench', 'all.ts'), ...process.argv.slice(2)]
process.exit(await run(findShippedRuntime(), words))
