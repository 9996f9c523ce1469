// The whole desktop application without a screen. Whoever started this process speaks to its browser over the channel
// between the two.
import { registerHooks } from 'node:module'
import { resolve } from 'node:path'
import { pathToFileURL } from 'node:url'

type Entry = typeof import('../../main/startup/createPlatform.ts') &
  typeof import('../../main/startup/startUp.ts')

const START = 'await startUp(createPlatform())'

process.argv[1] = resolve(import.meta.dirname, '../..', process.argv.splice(2)[0]!)
const { createPlatform, startUp } = await loadWithoutStarting(process.argv[1])
const platform = createPlatform({ headless: true })
const isOpen = openBrowser()
await startUp({ ...platform, application: { ...platform.application, whenReady: () => isOpen } })

/** The application's own entry, built or not, up to its last line: that one would ask for a screen. */
function loadWithoutStarting(entry: string): Promise<Entry> {
  const entryUrl = pathToFileURL(entry).href
  registerHooks({
    load(url, context, loadAsUsual) {
      const loaded = loadAsUsual(url, context)
      if (url !== entryUrl) return loaded
      const source = String(loaded.source)
      if (!source.includes(START)) throw new Error(`${entry} no longer ends in “${START}”`)
      return { ...loaded, source: source.replace(START, 'export { createPlatform, startUp }') }
    },
  })
  return import(entryUrl)
}

/** The test is there before the first dialog, which a first start shows before any window. */
async function openBrowser(): Promise<void> {
  const { windows, engine } = platform
  const opener = windows.create({ width: 1, height: 1, show: false, bridge: 'none' })
  const browser = await engine.shareBrowserOf(opener)
  windows.onCreated(opener.destroy)
  browser.onmessage = (text) => void process.send!(text)
  process.on('message', browser.send)
  process.on('disconnect', () => process.exit())
  process.send!('open')
}
