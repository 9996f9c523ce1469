/** What a page can reach beside its own files: the main window's requests, the print preview's, or nothing. */
export type BridgeKind = 'main' | 'printPreview' | 'none'

export interface WindowOptions {
  width: number
  height: number
  minWidth?: number
  minHeight?: number
  x?: number
  y?: number
  /**
   * False: `show` follows once the page is ready; until then a window with a bridge stands there empty. Windows without
   * a bridge that are not shown, and those kept out of the taskbar, never reach the screen, and are laid out all the
   * same.
   */
  show: boolean
  skipTaskbar?: boolean
  focusable?: boolean
  bridge: BridgeKind
}

/** A page of the application's own UI, or one local page file by its absolute path. */
export type PageSource = { ui: 'main' } | { file: string }

export interface PageProcessGone {
  reason: string
  exitCode: number | null
  /** The address that the page had, where it can still be read. */
  url: string | null
}

/** What the pages of a window may ask of the user's machine: camera, notifications, devices. */
export interface PageSession {
  /** Answers every permission request, permission check and device question with a refusal. */
  refusePermissions(): void
}

/** The page inside a window. Its number is unique in the process and survives a reload. */
export interface WindowContents {
  readonly id: number
  isDestroyed(): boolean
  isCrashed(): boolean
  /** The current address, in the one normal form that `pageFileUrl` gives too. */
  url(): string
  send(message: string, ...args: unknown[]): void
  /** Runs a script in the page, whatever the page's own policy says, and awaits its promise. */
  runScript<Value>(script: string): Promise<Value>
  reload(): void
  onceDestroyed(listener: () => void): void
  onProcessGone(listener: (gone: PageProcessGone) => void): void
  /** Keeps the page and its frames at their addresses, redirects included. Loading by the main process still works. */
  refuseNavigation(): void
  refuseEmbeddedViews(): void
  refuseNewWindows(): void
  readonly session: PageSession
}

export interface PrintOptions {
  silent: boolean
  printBackground: boolean
  landscape: boolean
  /** The system's default printer when absent. */
  deviceName?: string
}

/** Success means that a job reached the printer's queue, or that the system's dialog took the pages, as for a file. */
export type PrintAnswer = { success: true } | { success: false; reason: string }

export interface PdfOptions {
  printBackground: boolean
  /** Absent: the page's own page rule decides. Given: it wins over that rule. */
  landscape?: boolean
  marginsMm?: { top: number; bottom: number; left: number; right: number }
}

export interface CloseAttempt {
  refuse(): void
}

export interface AppWindow {
  readonly contents: WindowContents
  isClosed(): boolean
  isVisible(): boolean
  /** Rejects when the page cannot be loaded. */
  load(page: PageSource): Promise<void>
  show(): void
  /** Brings the window to the front. */
  focus(): void
  /** Asks the window to close: close attempts are told and may be refused. */
  close(): void
  /** Closes the window without asking. */
  destroy(): void
  onceReadyToShow(listener: () => void): void
  onCloseAttempt(listener: (attempt: CloseAttempt) => void): void
  onceClosed(listener: () => void): void
  print(options: PrintOptions): Promise<PrintAnswer>
  /** Renders the page on A4. */
  toPdf(options: PdfOptions): Promise<Uint8Array>
}

export interface Windows {
  create(options: WindowOptions): AppWindow
  /** Runs for every window, whoever creates it, before it loads anything. */
  onCreated(listener: (window: AppWindow) => void): void
  /** The open windows, hidden ones too. Dialogs are no windows. */
  list(): AppWindow[]
  findByContentsId(id: number): AppWindow | undefined
}
