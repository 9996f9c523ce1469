/*
 * Shows HTML in a panel, either as a frame over an existing window or as a window of its own. Both
 * ways give the page a fresh address through `serve`, let the browser load it from there, and join
 * its script with the caller through `linkPanel`. They differ in order: a frame has to be open
 * before there is a target to link, while a window is linked first and navigated afterwards.
 */
import { randomUUID } from 'node:crypto'
import type { AppWindow } from '../../windows.ts'
import type { Session } from '../browser/browserPipe.ts'
import type { ChromiumWindow, WindowPage } from '../chromiumWindow.ts'
import type { Engine } from '../engine.ts'
import { PANEL_ORIGIN } from '../page/pageDocuments.ts'
import { addIcon } from '../page/pageIcon.ts'
import { navigate } from '../page/pageLoader.ts'
import { buildGuardScript } from '../page/pageScripts.ts'
import type { PageServer } from '../page/pageServer.ts'
import { addPanelFrame, type PanelFrame } from './panelFrame.ts'
import { linkPanel, panelScript } from './panelLink.ts'

export interface PanelHost {
  server: PageServer
  iconFile?: string
  findWindow(window: AppWindow): ChromiumWindow
  openPage(size: { width: number; height: number }): Promise<WindowPage>
}

/** Starts a process for the panel: on a busy machine that takes its time. */
const FRAME_TIMEOUT_MS = 10_000

const guardScript = buildGuardScript({ asksToClose: false, minWidth: 0, minHeight: 0, isDevelopment: false })

export function createPanels(host: PanelHost): Pick<Engine, 'coverWindow' | 'openPanelWindow'> {
  function serve(html: string): { address: string; stop(): void } {
    const address = `${PANEL_ORIGIN}/${randomUUID()}`
    // The scripts stand first in the head so that `panel` exists before the page's own scripts
    // run. The html must contain a plain `<head>`, or nothing is put in. The replacement is a
    // function because a string would have sequences such as `$&` in the scripts expanded.
    const whole = html.replace('<head>', () => `<head><script>${guardScript};${panelScript}</script>`)
    return {
      address,
      stop: host.server.serve(address, { read: () => addIcon(whole, host.iconFile), headers: {} }),
    }
  }

  return {
    async coverWindow(owner, { html, onMessage }) {
      const window = host.findWindow(owner)
      const { browser, session, targetId } = await window.whenOpen()
      const { address, stop } = serve(html)
      const uncover = window.cover()
      let frame: PanelFrame | undefined
      try {
        // Listens before the frame is added, since the event for its target may come before
        // `addPanelFrame` returns.
        const opened = whenFrameOpens(browser.root, address)
        // When adding the frame fails, nobody awaits this promise, and its timeout would end as an
        // unhandled rejection. The `await` below still gets the error.
        opened.catch(() => {
          // Whatever kept the frame out is told by its own error.
        })
        frame = await addPanelFrame(session, targetId, address)
        const frameId = await opened
        // The link gets the frame's own target, not the window's: `linkPanel` takes the end of
        // that target for the end of the panel.
        const own = { browser, targetId: frameId, session: await browser.attach(frameId) }
        const panel = await linkPanel(own, onMessage, frame.remove)
        panel.onceClosed(uncover)
        return panel
      } catch (error) {
        frame?.remove()
        uncover()
        throw error
      } finally {
        stop()
      }
    },

    async openPanelWindow({ html, onMessage, width, height }) {
      const page = await host.openPage({ width, height })
      const { address, stop } = serve(html)
      const remove = async () =>
        void (await page.browser.root.send('Target.closeTarget', { targetId: page.targetId }).catch(() => {}))
      // Linking comes before navigating, so that the page finds `__panelPost` and a listener from
      // its first script on.
      const panel = await linkPanel(page, onMessage, remove)
      panel.onceClosed(stop)
      try {
        await navigate(() => page.session.send('Page.navigate', { url: address }))
      } catch (error) {
        // Closing the target also ends the serving, through `onceClosed`.
        await remove()
        throw error
      }
      return panel
    },
  }
}

/** Resolves with the target of the frame: having an origin of its own, it lives in a process of its own. */
function whenFrameOpens(root: Session, address: string): Promise<string> {
  const opened = Promise.withResolvers<string>()
  // A target may be created with another URL and get this one later, so both events are looked at.
  // The random part of the address keeps other panels from matching.
  const look = ({ targetInfo }: { targetInfo: { url: string; targetId: string } }) => {
    if (targetInfo.url === address) opened.resolve(targetInfo.targetId)
  }
  const stops = [root.on('Target.targetCreated', look), root.on('Target.targetInfoChanged', look)]
  const timer = setTimeout(() => opened.reject(new Error('The page shows no dialog')), FRAME_TIMEOUT_MS)
  return opened.promise.finally(() => {
    clearTimeout(timer)
    for (const stop of stops) stop()
  })
}
