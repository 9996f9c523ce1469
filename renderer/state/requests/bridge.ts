import type { CloseGuard, MainWindowObjects } from '../../../bridge/mainBridge.ts'
import type { Api } from '../../../shared/contracts/api.ts'

/** What the application's window hands to its page. A page opened in an ordinary browser has none of it. */
export type DesktopObjects = Partial<MainWindowObjects>

const page = globalThis as DesktopObjects

/** The one way from a screen to the main process: `bridge.api.ledger.list()`. */
export const bridge = {
  /** False in an ordinary browser, where no request can be sent. */
  get isDesktop(): boolean {
    return Boolean(page.versions)
  },
  get api(): Api {
    if (!page.api) throw new Error('浏览器预览模式不支持此操作，请使用桌面客户端')
    return page.api
  },
  get closeGuard(): CloseGuard | undefined {
    return page.closeGuard
  },
}

/** Puts scripted objects in the place of the window's own, for tests. */
export function setDesktopObjects(objects: DesktopObjects): void {
  Object.assign(page, { api: undefined, closeGuard: undefined, versions: undefined }, objects)
}
