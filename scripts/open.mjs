// The second half of `npm start`, on the shipped runtime: a browser for the windows, then the application itself.
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { stopWith } from './prepare.mjs'
import { ensureBrowser } from './setup/browser.mjs'
import { projectRoot } from './setup/runtime.mjs'

await ensureBrowser().catch(stopWith)
console.error('正在打开 Zelk Accounting…')
const entry = join(projectRoot, 'build', 'main', 'start.js')
process.argv[1] = entry
await import(pathToFileURL(entry).href)
