import type { BridgeKind, WindowOptions } from '../../windows.ts'
import type { WindowPage } from '../chromiumWindow.ts'
import { BINDING, buildBridgeScript, buildGuardScript } from './pageScripts.ts'

export interface PageEquipment {
  /** Source text of a function that takes a `BridgePort` and offers the page what it may use. */
  bridges: Record<Exclude<BridgeKind, 'none'>, string>
  /** All that the pages of a bridge may ask for, whatever their scripts have become; without a list, everything. */
  offeredRequests?: Partial<Record<BridgeKind, readonly string[]>>
  isDevelopment: boolean
}

/** Puts the guard and the bridge where they run before any script of the window's pages. */
export async function preparePage(
  { browser, session }: WindowPage,
  { bridge, minWidth = 0, minHeight = 0 }: WindowOptions,
  { bridges, isDevelopment }: PageEquipment,
): Promise<void> {
  const scripts = [buildGuardScript({ asksToClose: true, minWidth, minHeight, isDevelopment })]
  if (bridge !== 'none') {
    const versions = { node: process.versions.node, chromium: browser.version }
    scripts.push(buildBridgeScript(bridges[bridge], versions))
    await session.send('Runtime.addBinding', { name: BINDING })
  }
  await Promise.all([
    session.send('Runtime.enable'),
    session.send('Page.enable'),
    session.send('Page.setLifecycleEventsEnabled', { enabled: true }),
    ...scripts.map((source) => session.send('Page.addScriptToEvaluateOnNewDocument', { source })),
  ])
}
