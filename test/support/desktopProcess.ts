// The whole desktop application without a screen. Whoever started this process speaks to its browser over the channel
// between the two.
import { resolve } from 'node:path'
import { createPlatform } from '../../main/startup/createPlatform.ts'
import { startUp } from '../../main/startup/startUp.ts'

process.argv[1] = resolve(import.meta.dirname, '../../main/start.ts')
const platform = createPlatform({ headless: true })
const isOpen = openBrowser()
await startUp({ ...platform, application: { ...platform.application, whenReady: () => isOpen } })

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
