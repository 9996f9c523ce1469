import type { WindowPage } from '../chromiumWindow.ts'
import type { Panel, PanelOptions } from '../engine.ts'
import { LONGEST_PLAIN_TEXT, packText, unpackText } from '../page/packedText.ts'

/**
 * Joins the script of a panel's page with the main process. The way there is a function that only this page has.
 * `remove` takes the panel off the screen; what it was then reports itself as gone.
 */
export async function linkPanel(
  { browser, session, targetId }: WindowPage,
  onMessage: PanelOptions['onMessage'],
  remove: () => Promise<void>,
): Promise<Panel> {
  async function tell(text: string): Promise<void> {
    const receive = 'globalThis.__panelReceive?.'
    const expression =
      text.length > LONGEST_PLAIN_TEXT
        ? `(${unpackText})('${await packText(text)}').then((text) => ${receive}(JSON.parse(text)))`
        : `${receive}(${text})`
    await session.send('Runtime.evaluate', { expression })
  }

  const gone = Promise.withResolvers<void>()
  const panel: Panel = {
    send(value) {
      tell(JSON.stringify(value)).catch(() => {
        // The panel has closed.
      })
    },
    async close() {
      await remove()
      await gone.promise
    },
    onceClosed: (listener) => void gone.promise.then(listener),
  }
  const stops = [
    browser.root.on('Target.targetDestroyed', (target) => {
      if (target.targetId === targetId) gone.resolve()
    }),
    // An empty panel must not stand between the user and the window.
    browser.root.on('Target.targetCrashed', (target) => {
      if (target.targetId === targetId) panel.close()
    }),
  ]
  browser.onceGone(() => gone.resolve())
  panel.onceClosed(() => stops.forEach((stop) => void stop()))
  session.on('Runtime.bindingCalled', ({ payload }) => onMessage(JSON.parse(payload), panel))
  await session.send('Runtime.enable')
  await session.send('Runtime.addBinding', { name: '__panelPost' })
  await session.send('Runtime.evaluate', { expression: 'globalThis.__panelConnected?.()' })
  return panel
}

/** Gives a panel's page its `panel`. What it says before it is joined waits. */
export const panelScript = `(${function offerPanel() {
  type PanelGlobals = { __panelPost?: (text: string) => void } & Record<string, unknown>
  const globals = globalThis as unknown as PanelGlobals
  const waiting: string[] = []
  const listeners: ((value: unknown) => void)[] = []
  globals.panel = {
    send(value: unknown) {
      const text = JSON.stringify(value)
      if (globals.__panelPost) globals.__panelPost(text)
      else waiting.push(text)
    },
    onMessage: (listener: (value: unknown) => void) => void listeners.push(listener),
  }
  globals.__panelReceive = (value: unknown) => {
    for (const listener of listeners) listener(value)
  }
  globals.__panelConnected = () => {
    for (const text of waiting.splice(0)) globals.__panelPost?.(text)
  }
}})()`
