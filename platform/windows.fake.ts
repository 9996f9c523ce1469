/*
 * Keeps windows as plain state in closures, so that a test can play the user, the page and the
 * printer without a screen. Calls such as load, print, toPdf and send are recorded in arrays, and
 * what the page or printer replies comes from the replaceable functions in `answers`. A window and
 * its contents share the same flags and address. Closing runs from the attempt, which listeners
 * may refuse, to a single final step that tells the listeners and then the collection of windows.
 */
import { createListeners } from './listeners.ts'
import { pageFileUrl } from './pageFileUrl.ts'
import type {
  AppWindow,
  CloseAttempt,
  PageProcessGone,
  PageSource,
  PdfOptions,
  PrintAnswer,
  PrintOptions,
  WindowContents,
  WindowOptions,
  Windows,
} from './windows.ts'

export type Refusal = 'navigation' | 'embeddedViews' | 'newWindows' | 'permissions'

export interface FakeContents extends WindowContents {
  /** The messages that the main process sent to this page, oldest first. */
  readonly sent: { message: string; args: unknown[] }[]
  /**
   * Filled by the refuse methods and never emptied, so a test can check which protections were
   * asked for; the fake itself blocks nothing.
   */
  readonly refused: Set<Refusal>
}

/** A window without a screen: the test is its user, its page and its browser. */
export interface FakeWindow extends AppWindow {
  readonly contents: FakeContents
  readonly options: WindowOptions
  readonly loaded: PageSource[]
  readonly printed: PrintOptions[]
  readonly pdfs: PdfOptions[]
  focusCount: number
  /** What the page and the printer answer; each can be replaced by the test. */
  answers: {
    load: (page: PageSource) => void | Promise<void>
    script: (script: string) => unknown
    print: (options: PrintOptions) => PrintAnswer | Promise<PrintAnswer>
    pdf: (options: PdfOptions) => Uint8Array | Promise<Uint8Array>
  }
  /** The user presses the close button; true when the window has closed. */
  attemptClose(): boolean
  becomeReadyToShow(): void
  /** The page's process is lost; the window stays open and empty. */
  crashPage(gone?: Partial<PageProcessGone>): void
}

export interface FakeWindows extends Windows {
  /** Every window that was ever created, closed ones too. */
  readonly created: FakeWindow[]
  create(options: WindowOptions): FakeWindow
  onAllClosed(listener: () => void): void
}

export function createFakeWindows(): FakeWindows {
  const created: FakeWindow[] = []
  const creation = createListeners<[AppWindow]>()
  const allClosed = createListeners()
  // Filters anew at each call: closed windows stay in `created` and drop out only here.
  const listOpen = () => created.filter((window) => !window.isClosed())

  return {
    created,
    create(options) {
      // Closed windows still count, so ids run 1, 2, 3 and are never used twice. The callback runs
      // after the window is marked closed: of two open windows the first to close leaves one in
      // the list and tells nobody, the second leaves none and tells the listeners.
      const window = createFakeWindow(created.length + 1, options, () => {
        if (listOpen().length === 0) allClosed.tell()
      })
      created.push(window)
      // Told after the push, so a listener already finds the window in `list`, and before the
      // return, so it can set the window up before the caller loads a page.
      creation.tell(window)
      return window
    },
    onCreated: (listener) => void creation.add(listener),
    onAllClosed: (listener) => void allClosed.add(listener),
    list: listOpen,
    findByContentsId: (id) => listOpen().find((window) => window.contents.id === id),
  }
}

function createFakeWindow(id: number, options: WindowOptions, afterClose: () => void): FakeWindow {
  const ready = createListeners()
  const closing = createListeners<[CloseAttempt]>()
  const closedForGood = createListeners()
  const destroyed = createListeners()
  const pageGone = createListeners<[PageProcessGone]>()
  let closed = false
  let crashed = false
  let visible = options.show
  let url = 'about:blank'

  // The only place where a window becomes closed. The flags change before anyone is told, so
  // listeners see a closed, hidden window, and a listener that calls `destroy` again returns at
  // the first line instead of telling everybody twice.
  const end = () => {
    if (closed) return
    closed = true
    visible = false
    destroyed.tell()
    closedForGood.tell()
    afterClose()
  }

  const attemptClose = () => {
    if (closed) return true
    let refused = false
    // Listeners run one after the other before the next line, so a refusal counts only when it is
    // made during the call. One is enough, and later listeners are still told.
    closing.tell({
      refuse() {
        refused = true
      },
    })
    if (!refused) end()
    return closed
  }

  const refused = new Set<Refusal>()
  const contents: FakeContents = {
    id,
    sent: [],
    refused,
    isDestroyed: () => closed,
    isCrashed: () => crashed,
    url: () => url,
    send: (message, ...args) => void (closed || contents.sent.push({ message, args })),
    runScript: async <Value>(script: string) => (await window.answers.script(script)) as Value,
    reload() {
      crashed = false
    },
    onceDestroyed: (listener) => void destroyed.add(listener),
    onProcessGone: (listener) => void pageGone.add(listener),
    refuseNavigation: () => void refused.add('navigation'),
    refuseEmbeddedViews: () => void refused.add('embeddedViews'),
    refuseNewWindows: () => void refused.add('newWindows'),
    session: { refusePermissions: () => void refused.add('permissions') },
  }

  const window: FakeWindow = {
    contents,
    options,
    loaded: [],
    printed: [],
    pdfs: [],
    focusCount: 0,
    answers: {
      load: () => {},
      script: () => undefined,
      print: () => ({ success: true }),
      pdf: () => new TextEncoder().encode('%PDF-1.7'),
    },
    isClosed: () => closed,
    isVisible: () => visible,
    async load(page) {
      window.loaded.push(page)
      // Set before the answer is awaited, so the page has its new address while loading and keeps
      // it when the load rejects.
      url = 'file' in page ? pageFileUrl(page.file) : `https://app.invalid/${page.ui}`
      await window.answers.load(page)
    },
    show() {
      // A closed window stays hidden, whoever shows it.
      visible = !closed
    },
    focus: () => void window.focusCount++,
    close: () => void attemptClose(),
    destroy: end,
    onceReadyToShow: (listener) => void ready.add(listener),
    onCloseAttempt: (listener) => void closing.add(listener),
    onceClosed: (listener) => void closedForGood.add(listener),
    async print(printOptions) {
      window.printed.push(printOptions)
      return window.answers.print(printOptions)
    },
    async toPdf(pdfOptions) {
      window.pdfs.push(pdfOptions)
      return window.answers.pdf(pdfOptions)
    },
    attemptClose,
    becomeReadyToShow: () => ready.tell(),
    crashPage(gone) {
      // Set before the listeners are told, so one that calls `reload` clears the flag for good.
      // Fields in `gone` win over the defaults: `{ exitCode: 5 }` still reports the reason
      // "crashed" and the current address.
      crashed = true
      pageGone.tell({ reason: 'crashed', exitCode: null, url, ...gone })
    },
  }
  return window
}
