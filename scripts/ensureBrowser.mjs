// Finds a browser for the windows, or installs one where that is possible.
import { stopWith } from './prepare.mjs'
import { ensureBrowser } from './setup/browser.mjs'

await ensureBrowser().catch(stopWith)
