import type { AppWindow } from '../windows.ts'
import type { Session, SharedPipe } from './browser/browserPipe.ts'

/**
 * A page of the application's own, for dialogs: it covers a window's page or has a small window to itself. Its HTML
 * finds two functions: `panel.send(value)` tells the main process, `panel.onMessage(listener)` hears it. Values are
 * plain JSON. No other page can read it, press it or speak for it.
 */
export interface Panel {
  send(value: unknown): void
  /** Takes the panel away and gives the focus back to the element that had it. */
  close(): Promise<void>
  /** The panel is gone: closed here, by the user, or with the window beneath it. Told once. */
  onceClosed(listener: () => void): void
}

export interface PanelOptions {
  /** The whole page with its `<head>`, its styles and scripts inline. */
  html: string
  onMessage(value: unknown, panel: Panel): void
}

export interface PanelWindowOptions extends PanelOptions {
  width: number
  height: number
}

export interface BrowserStart {
  /** Headless browsers show nothing and need no display. */
  headless: boolean
  args?: readonly string[]
  /** Written into the fresh profile's `Default/Preferences`, over the application's own. */
  preferences?: Record<string, unknown>
  /** Developers keep the browser's tools. */
  isDevelopment?: boolean
}

export interface PageRequest {
  /** Each open page needs an address of its own: by it the browser's windows are told apart. */
  url: string
  width: number
  height: number
  left?: number
  top?: number
}

export interface OpenedPage {
  targetId: string
  session: Session
}

/** A browser process with a profile folder of its own, which is removed with it. */
export interface BrowserProcess {
  /** Commands and events of the browser as a whole. */
  readonly root: Session
  /** Opens a page in a window of its own. */
  openPage(request: PageRequest): Promise<OpenedPage>
  close(): Promise<void>
}

/** What dialogs, printing and PDF need of the browser. */
export interface Engine {
  /** A second way to the browser of a window, for tests that sit before its page with a driver of their own. */
  shareBrowserOf(window: AppWindow): Promise<SharedPipe>
  /** Speaks to the page of a window, once it exists: `session.send('Page.printToPDF', …)`. */
  sessionOf(window: AppWindow): Promise<Session>
  /** Lays a panel over the page of an open window, which can't be used until the panel closes. */
  coverWindow(window: AppWindow, options: PanelOptions): Promise<Panel>
  /** Opens a panel in a small window of its own; it counts as no window. Rejects where no window can open. */
  openPanelWindow(options: PanelWindowOptions): Promise<Panel>
  /** A further browser, for printers that need a profile of their own. */
  startBrowser(options: BrowserStart): Promise<BrowserProcess>
}
