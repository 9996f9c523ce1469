/*
 * Stands for one browser page as a window of the application. The window object is returned at
 * once while its page still opens; whatever needs the page waits for the shared promise `opening`,
 * and the synchronous members go by `live`, which stays undefined until the browser's window is
 * there. A load describes its source, has the page server serve it and sends the loader to its
 * address. A crash puts a substitute page in place and leaves the window open. The ways to close
 * meet in `end`, which changes the state and tells the listeners once.
 */
import { createListeners } from '../listeners.ts'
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
} from '../windows.ts'
import { WindowsUnavailableError } from '../windowsUnavailableError.ts'
import type { Session } from './browser/browserPipe.ts'
import type { RunningBrowser } from './browser/browserProcess.ts'
import type { SaidByPage } from './chromiumMessages.ts'
import type { OpenedPage } from './engine.ts'
import { watchForHang } from './page/hangWatch.ts'
import { answerLeaveQuestions } from './page/leaveQuestions.ts'
import { describePage, PAGE_GONE_ADDRESS, type PageDocument, type Refusal } from './page/pageDocuments.ts'
import { linkPage, type PageLink } from './page/pageLink.ts'
import { createPageLoader, type PageLoader } from './page/pageLoader.ts'
import type { PageServer } from './page/pageServer.ts'
import { refusePermissions } from './page/permissions.ts'

export interface WindowHost {
  uiFolder: string
  iconFile?: string
  server: PageServer
  /** Opens the browser's window; nothing is loaded in it yet. */
  openPage(options: WindowOptions): Promise<WindowPage>
  /** Puts the bridge and the guard where they run before any script of the page. */
  preparePage(page: WindowPage, options: WindowOptions): Promise<void>
  /** Asks the user whether the script of a page that hangs is to be stopped. */
  askToStopPage(): Promise<boolean>
  /**
   * `isOffered` is left out because a window doesn't know which requests its bridge offers; the
   * host adds it.
   */
  receive(said: Omit<SaidByPage, 'isOffered'>, options: WindowOptions): void
  print(window: AppWindow, options: PrintOptions): Promise<PrintAnswer>
  renderPdf(session: Session, options: PdfOptions): Promise<Uint8Array>
  /**
   * Called once for a window, as the last step of its end.
   */
  afterClose(): void
}

export interface WindowPage extends OpenedPage {
  browser: RunningBrowser
}

export interface ChromiumWindow extends AppWindow {
  /**
   * Resolves only after the page has been prepared, and rejects if the browser's window could not
   * be opened.
   */
  whenOpen(): Promise<WindowPage>
  /** A dialog lies over the page: until the returned function is called the user can't close the window beneath. */
  cover(): () => void
  isIn(browser: RunningBrowser): boolean
  /** The browser has taken the window away. */
  end(): void
}

interface LivePage extends WindowPage {
  link: PageLink
  loader: PageLoader
}

export function createChromiumWindow(id: number, options: WindowOptions, host: WindowHost): ChromiumWindow {
  const ready = createListeners()
  const closing = createListeners<[CloseAttempt]>()
  const closedForGood = createListeners()
  const destroyed = createListeners()
  const pageGone = createListeners<[PageProcessGone]>()
  const refused = new Set<Refusal>()
  // Each dialog puts in an object of its own, so calling one dialog's function twice can't lift
  // the cover of another, as a plain counter would.
  const covers = new Set<object>()

  let isClosed = false
  let isCrashed = false
  let isReady = false
  let printingCount = 0
  let isVisible = options.show && !staysOffScreen(options)
  let live: LivePage | undefined
  let document: PageDocument | undefined
  let stopServing = () => {}
  let permissionsAnswered = Promise.resolve()

  // Runs up to its first await before `contents` and `window` further down have their values, so
  // `open` may use those two only in callbacks that fire later. The variables above must be
  // declared before this line.
  const opening = open()
  opening.catch(() => {
    // Whoever loads a page into the window learns of it.
  })

  async function open(): Promise<LivePage> {
    const page = await host.openPage(options)
    const { browser, session, targetId } = page
    const link = linkPage(session, targetId)
    const loader = createPageLoader(session, targetId)
    // Set before the page is prepared, so a crash or an end during the preparation already finds
    // the loader to fail.
    live = { ...page, link, loader }
    answerLeaveQuestions(session, targetId, {
      takesOwnLeave: loader.takesLeave,
      mayNavigate: () => !refused.has('navigation'),
      // While a dialog lies over the page the close listeners aren't even asked.
      mayClose: () => covers.size === 0 && tellCloseAttempt(),
    })
    link.onMessage((message, frame, answer) => {
      const event = {
        sender: contents,
        window: isClosed ? null : window,
        fromMainFrame: frame.isMain,
        frameUrl: nameUrl(frame.url),
      }
      host.receive({ event, message, answer }, options)
    })
    // The root session speaks of targets beyond this one, hence the comparison of ids.
    const stops = [
      browser.root.on('Target.targetDestroyed', (target) => void (target.targetId === targetId && end())),
      browser.root.on(
        'Target.targetCrashed',
        (target) => void (target.targetId === targetId && afterCrash(target)),
      ),
    ]
    destroyed.add(() => stops.forEach((stop) => void stop()))
    await host.preparePage(page, options)
    // A window destroyed before the browser had opened it had no target to close then; it is
    // closed here instead.
    if (isClosed) closeTarget()
    else if (!staysOffScreen(options)) {
      const { root } = browser
      watchForHang(session, {
        root,
        isOver: () => isClosed,
        isPrinting: () => printingCount > 0,
        askToStop: host.askToStopPage,
      }).catch(() => {
        // The browser has closed.
      })
    }
    return live
  }

  // The answer is read as soon as the listeners have been told, so a refusal that comes later, say
  // after an await, has no effect. Without listeners the window may close.
  function tellCloseAttempt(): boolean {
    let isRefused = false
    closing.tell({
      refuse() {
        isRefused = true
      },
    })
    return !isRefused
  }

  function afterCrash({ status, errorCode }: { status: string; errorCode: number }): void {
    // Read first, while the address is still that of the lost page and not of its substitute.
    const url = contents.url()
    isCrashed = true
    live?.loader.fail(new Error('页面已崩溃'))
    pageGone.tell({ reason: status, exitCode: errorCode, url })
    // Asked again because a listener told just above may have closed the window.
    if (!isClosed && live) replaceLostPage(live).catch(() => {})
  }

  /** Close attempts of a crashed page would not arrive; those of this one do. The keyboard went with the lost page. */
  async function replaceLostPage({ loader, session }: LivePage): Promise<void> {
    // Goes round `loadDocument`, so `document` stays the window's own page for a later reload and
    // `isCrashed` stays true.
    await loader.load(PAGE_GONE_ADDRESS)
    await session.send('Page.bringToFront')
  }

  function end(): void {
    // `destroy` ends the window by itself and the browser then reports the same target as
    // destroyed; the second call stops here.
    if (isClosed) return
    isClosed = true
    isVisible = false
    stopServing()
    live?.loader.fail(new Error('窗口已关闭'))
    destroyed.tell()
    closedForGood.tell()
    // Comes last, so the listeners above still run while the owner has the window in its list.
    host.afterClose()
  }

  function closeTarget(): void {
    live?.browser.root.send('Target.closeTarget', { targetId: live.targetId }).catch(() => {
      // It has closed already.
    })
  }

  /** Local page files go by the address that the application knows, not by the one that the browser loads. */
  function nameUrl(address: string): string {
    return document && address === document.address ? document.url : address
  }

  /** After a crash another page stands in the place of the window's own. */
  async function reachPage(): Promise<Session> {
    const { session } = await opening
    // Without this a script or a PDF would silently take the substitute page for the window's own.
    if (isCrashed) throw new Error('页面已崩溃')
    return session
  }

  function whilePrinting<Value>(work: Promise<Value>): Promise<Value> {
    // Counted because jobs may overlap: two raise it to 2, and when the first settles, even by
    // failing, the 1 that is left still says that the window prints.
    printingCount++
    live?.browser.readyForPrinting()
    return work.finally(() => printingCount--)
  }

  async function loadDocument(): Promise<void> {
    const { loader } = await opening
    await permissionsAnswered
    // The window may have closed during the two awaits, and a reload may come before any load has
    // set a document.
    if (isClosed || !document) throw new Error('窗口已关闭')
    const { address, url, read } = document
    try {
      await loader.load(address)
    } catch (error) {
      if (error instanceof WindowsUnavailableError) throw error
      // The browser only says that it got nothing.
      const reason = await read().then(
        () => error as Error,
        (cause: Error) => cause,
      )
      // If the source can be read, the browser's own error is the reason; if reading fails too,
      // that failure says more and takes its place.
      throw new Error(`The page ${url} cannot be loaded: ${reason.message}`)
    }
    isCrashed = false
  }

  const contents: WindowContents = {
    id,
    isDestroyed: () => isClosed,
    isCrashed: () => isCrashed,
    url: () => nameUrl(live?.link.mainUrl() ?? 'about:blank'),
    send: (message, ...args) => live?.link.say(['message', message, args]),
    async runScript<Value>(script: string) {
      // Calls the function at the end of the module, not this method, whose name isn't in scope
      // here.
      return (await runScript(await reachPage(), script)) as Value
    },
    reload: () =>
      void loadDocument().catch(() => {
        // The page that was there is lost all the same; its loss is told by its own event.
      }),
    onceDestroyed: (listener) => void destroyed.add(listener),
    onProcessGone: (listener) => void pageGone.add(listener),
    refuseNavigation: () => void refused.add('navigation'),
    refuseEmbeddedViews: () => void refused.add('embeddedViews'),
    refuseNewWindows: () => void refused.add('newWindows'),
    session: {
      refusePermissions() {
        refused.add('permissions')
        // `loadDocument` waits for this promise, so a page loaded after the call starts only once
        // the browser has answered.
        permissionsAnswered = opening.then(({ browser }) => refusePermissions(browser.root)).catch(() => {})
      },
    },
  }

  const window: ChromiumWindow = {
    contents,
    isClosed: () => isClosed,
    isVisible: () => isVisible,
    async load(source: PageSource) {
      stopServing()
      const { uiFolder, iconFile } = host
      document = describePage(source, { contentsId: id, uiFolder, iconFile, refused })
      stopServing = host.server.serve(document.address, document)
      await loadDocument()
      // Told after the first load that succeeds; a failed one throws before this line, and later
      // loads find `isReady` set.
      if (!isReady) ready.tell()
      isReady = true
    },
    show() {
      isVisible = !isClosed && !staysOffScreen(options)
    },
    focus: () => void opening.then(bringToFront).catch(() => {}),
    close() {
      // Covers don't count here: they hold back the user, not the application.
      if (!isClosed && tellCloseAttempt()) window.destroy()
    },
    destroy() {
      closeTarget()
      end()
    },
    onceReadyToShow: (listener) => void ready.add(listener),
    onCloseAttempt: (listener) => void closing.add(listener),
    onceClosed: (listener) => void closedForGood.add(listener),
    print: (printOptions) => whilePrinting(host.print(window, printOptions)),
    // A crashed page rejects before the count of printing jobs is raised.
    toPdf: async (pdfOptions) => whilePrinting(host.renderPdf(await reachPage(), pdfOptions)),
    whenOpen: () => opening,
    // False as long as the window is still opening, since `live` isn't set yet.
    isIn: (browser) => live?.browser === browser,
    cover() {
      const cover = {}
      covers.add(cover)
      return () => void covers.delete(cover)
    },
    end,
  }
  return window
}

/** Windows that nobody is to see live in a browser without a screen. */
export function staysOffScreen({ show, skipTaskbar, bridge }: WindowOptions): boolean {
  // With `show` false and bridge 'none' the answer is true; with `show` false and bridge 'main' it
  // is false, so that window gets a place on the screen. `skipTaskbar` decides alone, even when
  // `show` is true.
  return skipTaskbar === true || (!show && bridge === 'none')
}

async function bringToFront({ session }: OpenedPage): Promise<void> {
  const { windowId, bounds } = await session.send('Browser.getWindowForTarget')
  if (bounds.windowState === 'minimized')
    await session.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'normal' } })
  await session.send('Page.bringToFront')
}

async function runScript(session: Session, script: string): Promise<unknown> {
  const { result, exceptionDetails } = await session.send('Runtime.evaluate', {
    expression: script,
    awaitPromise: true,
    returnByValue: true,
  })
  if (!exceptionDetails) return result.value
  const { exception, text } = exceptionDetails
  // Keeps the message and drops the stack: 'Error: x\n    at f' becomes 'Error: x'. A thrown
  // string has no description and is taken by its value.
  throw new Error(exception?.description?.split('\n    at ')[0] ?? String(exception?.value ?? text))
}
