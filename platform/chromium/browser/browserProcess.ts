import type { ChildProcess } from 'node:child_process'
import type { Readable, Writable } from 'node:stream'
import type { ChildProcessGone } from '../../application.ts'
import { createListeners } from '../../listeners.ts'
import { WindowsUnavailableError } from '../../windowsUnavailableError.ts'
import type { BrowserProcess, BrowserStart, PageRequest } from '../engine.ts'
import { findBrowser } from '../findBrowser.ts'
import { buildBrowserFlags, mergePreferences, PROFILE_PREFERENCES } from './browserFlags.ts'
import { type BrowserPipe, openBrowserPipe, type Session } from './browserPipe.ts'
import { createBrowserStarts } from './browserStarts.ts'
import { watchHelpers } from './helperLoss.ts'
import { watchPages } from './pageWatch.ts'
import {
  createProfileFolder,
  isProfileWhole,
  keepTemporaryFilesIn,
  removeProfileFolder,
  removeStatistics,
  restoreProfileFolder,
} from './profileFolder.ts'
import { findRestriction } from './restrictions.ts'
import { listWindowFlags, placeWindow, setPageSize } from './windowPlace.ts'

export interface BrowserExit {
  code: number | null
  signal: NodeJS.Signals | null
  /** The application itself closed the browser. */
  wasAsked: boolean
}

export interface RunningBrowser extends BrowserProcess {
  readonly pipe: BrowserPipe
  readonly version: string
  attach(targetId: string): Promise<Session>
  isRunning(): boolean
  /** A page is open, or will be. */
  hasPages(): boolean
  /** False once its temporary files have been cleared away. Its pages live on, but it opens no further one. */
  hasProfile(): boolean
  /** Lets it print even then. */
  readyForPrinting(): void
  onceGone(listener: (exit: BrowserExit) => void): void
  /** A helper of the browser has crashed; the browser itself goes on. */
  onHelperGone(listener: (gone: ChildProcessGone) => void): void
}

const NO_BROWSER =
  '未找到 Chromium 系列浏览器，窗口无法打开。请安装 Chromium、Chrome 或 Edge，或用环境变量 ZELKACC_BROWSER 指定浏览器路径。命令行 bin/zelkacc 只有导出 PDF 和打印时才需要浏览器。'
const WRONG_CHOICE = '环境变量 ZELKACC_BROWSER 指定的浏览器不存在或不能执行：'
const NO_DISPLAY =
  '没有图形显示，窗口无法打开。请在桌面环境中启动；在服务器或容器中可以安装 xvfb 后用 xvfb-run -a 启动。命令行 bin/zelkacc 中只有打开打印预览、以及不带 --silent 的打印需要图形显示。'
const CANNOT_START =
  '浏览器无法启动，窗口无法打开。命令行 bin/zelkacc 只有导出 PDF 和打印时才需要浏览器。浏览器：'

const START_TIMEOUT_MS = 60_000
const CLOSE_TIMEOUT_MS = 3000
/** A helper that outlives the browser may keep its line open. */
const LAST_WORDS_MS = 1000

/**
 * Starts the installed browser with a profile of its own. A first page that comes with the start is on screen sooner
 * than one that is asked for later, but such a browser ends with its last window. One without lives until it is closed.
 */
export async function startBrowser(
  options: BrowserStart,
  firstPage?: PageRequest,
  mayStartAgain = true,
): Promise<RunningBrowser> {
  const { headless, args = [], preferences = {}, isDevelopment = false } = options
  const executable = findBrowser()
  if (!executable) {
    const chosen = process.env.ZELKACC_BROWSER?.trim()
    throw new WindowsUnavailableError(chosen ? `${WRONG_CHOICE}${chosen}` : NO_BROWSER)
  }
  if (!headless && !hasDisplay()) throw new WindowsUnavailableError(NO_DISPLAY)

  const profileFolder = createProfileFolder(mergePreferences(PROFILE_PREFERENCES, preferences))
  const isRoot = process.getuid?.() === 0
  const flags = [...buildBrowserFlags({ profileFolder, headless, isRoot }), ...args]
  const starts = createBrowserStarts(executable, { flags, env: keepTemporaryFilesIn(profileFolder) })
  let child: ChildProcess
  try {
    child = starts.start(firstPage ? listWindowFlags(firstPage) : ['--no-startup-window'])
  } catch (error) {
    // Windows refuses at once what is no program.
    removeProfileFolder(profileFolder)
    throw new WindowsUnavailableError(`${CANNOT_START}${executable}\n${(error as Error).message}`)
  }
  const lastWords = keepLastWords(child.stderr!)
  const helperGone = createListeners<[ChildProcessGone]>()
  watchHelpers(child.stderr!, helperGone.tell)
  const pipe = openBrowserPipe(child.stdio[3] as Writable, child.stdio[4] as Readable)
  const { root } = pipe
  const pages = watchPages(root, { isDevelopment })
  const firstTarget = firstPage && pages.expect(firstPage.url)
  firstTarget?.catch(() => {})

  const gone = createListeners<[BrowserExit]>()
  const ended = new Promise<BrowserExit>((resolve) => void gone.add(resolve))
  let isRunning = true
  let wasAsked = false
  const endAtOnce = () => {
    starts.killAll()
    removeProfileFolder(profileFolder)
  }
  const afterExit = (code: number | null, signal: NodeJS.Signals | null) => {
    if (!isRunning) return
    isRunning = false
    process.off('exit', endAtOnce)
    endAtOnce()
    pages.fail(new Error('浏览器已退出'))
    gone.tell({ code, signal, wasAsked })
  }
  process.on('exit', endAtOnce)
  // Only at its close has everything been heard that it said, such as the end of its last window.
  child.once('close', afterExit)
  child.once('exit', (...exit) => setTimeout(afterExit, LAST_WORDS_MS, ...exit).unref())
  child.once('error', () => afterExit(null, null))

  const impatience = setTimeout(starts.killAll, START_TIMEOUT_MS)
  // One that may not be driven says so, and then never answers.
  const giveUp = () => void (findRestriction(lastWords()) && starts.killAll())
  child.stderr!.on('data', giveUp)
  const awaitEnd = () => {
    // It ends by itself as a rule. One that has only dropped its pipe would live on unseen.
    setTimeout(starts.killAll, CLOSE_TIMEOUT_MS).unref()
    return ended
  }
  const answer = await Promise.race([ended, root.send('Browser.getVersion').catch(awaitEnd)])
  clearTimeout(impatience)
  child.stderr!.off('data', giveUp)
  if ('code' in answer) {
    // The first start after an update only puts the new version into its place, and starts that one out of our reach.
    if (answer.code === 0 && mayStartAgain) return startBrowser(options, firstPage, false)
    const words = lastWords()
    throw (
      findRestriction(words) ?? new WindowsUnavailableError(`${CANNOT_START}${executable}\n${words}`.trim())
    )
  }
  // A browser that is packaged with temporary files of its own shows none of them.
  const showsProfile = isProfileWhole(profileFolder)
  await root.send('Target.setDiscoverTargets', { discover: true })

  async function openTarget(request: PageRequest): Promise<string> {
    if (firstTarget && request === firstPage) return firstTarget
    const opened = pages.expect(request.url)
    opened.catch(() => {
      // Whoever waits for the page learns of it.
    })
    if (headless) {
      const { url, width, height } = request
      await root.send('Target.createTarget', { url, width, height, newWindow: true })
    } else {
      // The running browser takes the window over from this second start, which then ends.
      const further = starts.start(listWindowFlags(request))
      further.once('error', (error) => pages.fail(error))
      further.once('exit', () => void removeStatistics(profileFolder))
    }
    return opened
  }

  async function attach(targetId: string): Promise<Session> {
    const { sessionId } = await root
      .send('Target.attachToTarget', { targetId, flatten: true })
      .catch((error: Error) => Promise.reject(findRestriction(error.message) ?? error))
    return pipe.session(sessionId)
  }

  return {
    root,
    pipe,
    version: answer.product.replace(/^.*\//, ''),
    isRunning: () => isRunning,
    hasPages: pages.hasPages,
    hasProfile: () => !showsProfile || isProfileWhole(profileFolder),
    readyForPrinting: () => restoreProfileFolder(profileFolder),
    onceGone: (listener) => void gone.add(listener),
    onHelperGone: (listener) => void helperGone.add(listener),
    async openPage(request) {
      const targetId = await openTarget(request)
      const session = await attach(targetId)
      if (headless) await setPageSize(session, request)
      else await placeWindow(root, { targetId, request })
      return { targetId, session }
    },
    attach,
    async close() {
      if (!isRunning) return
      wasAsked = true
      root.send('Browser.close').catch(() => {})
      const impatience = setTimeout(starts.killAll, CLOSE_TIMEOUT_MS)
      await ended
      clearTimeout(impatience)
    },
  }
}

function hasDisplay(): boolean {
  return process.platform !== 'linux' || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY)
}

/** What the browser says of itself is of interest only when it fails to start. */
function keepLastWords(stream: Readable): () => string {
  let words = ''
  stream.setEncoding('utf8').on('data', (text: string) => {
    words = (words + text).slice(-2000)
  })
  return () => words.trim()
}
