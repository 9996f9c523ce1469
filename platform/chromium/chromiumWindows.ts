/*
 * Creates the windows, numbers them from 1 and keeps the open ones in a map, from which each
 * window removes itself through `afterClose` when it ends.
 */
import { createListeners } from '../listeners.ts'
import type { AppWindow, WindowOptions, Windows } from '../windows.ts'
import { type ChromiumWindow, createChromiumWindow, type WindowHost } from './chromiumWindow.ts'

export interface ChromiumWindows extends Windows {
  findOwn(window: AppWindow): ChromiumWindow
  onAllClosed(listener: () => void): void
}

export function createChromiumWindows(host: Omit<WindowHost, 'afterClose'>): ChromiumWindows {
  const open = new Map<number, ChromiumWindow>()
  const created = createListeners<[AppWindow]>()
  const allClosed = createListeners()
  let lastId = 0

  return {
    create(options: WindowOptions) {
      const id = ++lastId
      const window = createChromiumWindow(id, options, {
        ...host,
        afterClose() {
          open.delete(id)
          // Told whenever the count falls to zero, so again if windows are opened and closed anew.
          if (open.size === 0) allClosed.tell()
        },
      })
      open.set(id, window)
      created.tell(window)
      return window
    },
    onCreated: (listener) => void created.add(listener),
    onAllClosed: (listener) => void allClosed.add(listener),
    list: () => [...open.values()],
    findByContentsId: (id) => open.get(id),
    findOwn(window) {
      // A closed window has left the map, so callers that hold on to one get an error here instead
      // of a dead window.
      const own = open.get(window.contents.id)
      if (!own) throw new Error('窗口已关闭')
      return own
    },
  }
}
