import type { Platform } from '../platform.ts'
import type { BridgeKind } from '../windows.ts'
import { type BrowserExit, type RunningBrowser, startBrowser } from './browser/browserProcess.ts'
import { createBrowsers } from './browser/browsers.ts'
import { sweepProfileFolders } from './browser/profileFolder.ts'
import { type ApplicationOptions, createChromiumApplication } from './chromiumApplication.ts'
import { createChromiumMessages } from './chromiumMessages.ts'
import { staysOffScreen } from './chromiumWindow.ts'
import { createChromiumWindows } from './chromiumWindows.ts'
import { createDialogs } from './dialogs/dialogs.ts'
import type { Engine } from './engine.ts'
import {
  BLANK_ADDRESS,
  describeBlankPage,
  describeLostPage,
  PAGE_GONE_ADDRESS,
} from './page/pageDocuments.ts'
import { createPageServer } from './page/pageServer.ts'
import { type PageEquipment, preparePage } from './page/preparePage.ts'
import { createPanels } from './panels/panels.ts'
import { printWindow } from './printing/printWindow.ts'
import { renderPdf } from './printing/renderPdf.ts'

export interface ChromiumPlatformOptions extends ApplicationOptions, PageEquipment {
  /** Stands in a window's title bar until its page has loaded. */
  title: string
  /** An SVG picture, for the windows whose pages bring no icon of their own. */
  iconFile?: string
  /** Names the application's windows to the system, which groups them by it. */
  applicationId?: string
  /** The folder of the built pages. */
  uiFolder: string
  /** What the pages of a kind of window are told of a request that nobody answers. */
  unansweredTexts?: Partial<Record<BridgeKind, string>>
  /** Shows nothing on the screen, for tests. */
  headless?: boolean
}

export interface ChromiumPlatform extends Platform {
  /** The browser beneath the windows, for tests that sit before a page as its user does. */
  engine: Engine
  /** Closes the browsers; the process goes on. */
  close(): Promise<void>
}

/** Starts nothing yet: the first window, dialog or PDF starts the browser that it needs. */
export function createChromiumPlatform(options: ChromiumPlatformOptions): ChromiumPlatform {
  const server = createPageServer(options.uiFolder)
  server.serve(PAGE_GONE_ADDRESS, describeLostPage(options.iconFile))
  server.serve(BLANK_ADDRESS, describeBlankPage(options.title, options.iconFile))
  const browsers = createBrowsers({
    headless: options.headless ?? false,
    isDevelopment: options.isDevelopment,
    title: options.title,
    applicationId: options.applicationId,
    async prepare({ root, onHelperGone }) {
      onHelperGone(application.tellChildProcessGone)
      await server.attach(root)
      void sweepProfileFolders()
    },
    afterGone,
  })
  const application = createChromiumApplication(options, browsers.close)
  const messages = createChromiumMessages()
  const windows = createChromiumWindows({
    uiFolder: options.uiFolder,
    iconFile: options.iconFile,
    server,
    openPage: (window) => {
      const { width, height, x: left, y: top } = window
      const kind = staysOffScreen(window) ? 'hidden' : 'screen'
      return browsers.openPage(kind, { width, height, left, top }, window.bridge === 'main')
    },
    preparePage: (page, window) => preparePage(page, window, options),
    askToStopPage,
    receive(said, { bridge }) {
      const offered = options.offeredRequests?.[bridge]
      messages.receive({
        ...said,
        isOffered: (name) => offered?.includes(name) ?? true,
        unansweredText: options.unansweredTexts?.[bridge],
      })
    },
    print: (window, printOptions) => printWindow(engine, window, printOptions),
    renderPdf,
  })
  windows.onAllClosed(application.tellAllWindowsClosed)
  const engine: Engine = {
    sessionOf: async (window) => (await windows.findOwn(window).whenOpen()).session,
    shareBrowserOf: async (window) => (await windows.findOwn(window).whenOpen()).browser.pipe.share(),
    startBrowser,
    ...createPanels({
      server,
      iconFile: options.iconFile,
      findWindow: windows.findOwn,
      openPage: (size) => browsers.openPage('screen', size),
    }),
  }
  const dialogs = createDialogs(engine, application)

  async function askToStopPage(): Promise<boolean> {
    // A developer may have stopped the page to look into it.
    if (options.isDevelopment) return false
    const answer = await dialogs.showMessage(null, {
      type: 'warning',
      title: '窗口没有响应',
      message: '窗口正在进行一项很长的处理。可以继续等待，也可以中止处理；窗口不会因此关闭。',
      buttons: ['继续等待', '中止处理'],
    })
    return answer === 1
  }

  async function afterGone(browser: RunningBrowser, { code, signal, wasAsked }: BrowserExit): Promise<void> {
    const lost = windows.list().filter((window) => windows.findOwn(window).isIn(browser))
    if (!wasAsked && lost.length > 0) {
      const reason = signal ? 'killed' : 'exited'
      application.tellChildProcessGone({
        type: 'browser',
        reason,
        exitCode: code,
        serviceName: null,
        name: signal,
      })
      if (lost.some((window) => window.isVisible()))
        await dialogs.showError(
          '窗口意外关闭',
          '显示窗口的浏览器已意外退出，尚未保存的修改可能已丢失。请重新打开应用。',
        )
    }
    for (const window of lost) windows.findOwn(window).end()
  }

  return { application, windows, messages, dialogs, engine, close: browsers.close }
}
