import { type ChildProcess, spawn } from 'node:child_process'
import { constants } from 'node:os'
import type { Readable, Writable } from 'node:stream'
import { createListeners } from '../listeners.ts'
import { WindowsUnavailableError } from '../windowsUnavailableError.ts'
import { buildBrowserFlags, mergePreferences, PROFILE_PREFERENCES } from './browserFlags.ts'
import { type BrowserPipe, openBrowserPipe, type Session } from './browserPipe.ts'
import { findBrowser } from './findBrowser.ts'
import type { BrowserProcess, BrowserStart, PageRequest } from './internal.ts'
import { watchPages } from './pageWatch.ts'
import { createProfileFolder, removeProfileFolder } from './profileFolder.ts'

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
  onceGone(listener: (exit: BrowserExit) => void): void
}

const NO_BROWSER =
  '未找到 Chromium 系列浏览器，窗口无法打开。请安装 Chromium、Chrome 或 Edge，或用环境变量 ZELKACC_BROWSER 指定浏览器路径。命令行 bin/zelkacc 不需要窗口。'
const NO_DISPLAY =
  '没有图形显示，窗口无法打开。请在桌面环境中启动；在服务器或容器中可以安装 xvfb 后用 xvfb-run -a 启动。命令行 bin/zelkacc 不需要图形显示。'
const CANNOT_START = '浏览器无法启动，窗口无法打开。命令行 bin/zelkacc 不需要窗口。浏览器：'

const CLOSE_TIMEOUT_MS = 3000

/**
 * Starts the installed browser with a profile of its own. A first page that comes with the start is on screen sooner
 * than one that is asked for later.
 */
export async function startBrowser(
  { headless, args = [], preferences = {} }: BrowserStart,
  firstPage?: PageRequest,
): Promise<RunningBrowser> {
  const executable = findBrowser()
  if (!executable) throw new WindowsUnavailableError(NO_BROWSER)
  if (!headless && !hasDisplay()) throw new WindowsUnavailableError(NO_DISPLAY)

  const profileFolder = createProfileFolder(mergePreferences(PROFILE_PREFERENCES, preferences))
  const isRoot = process.getuid?.() === 0
  const flags = [...buildBrowserFlags({ profileFolder, headless, isRoot }), ...args]
  const opensFirstPage = firstPage !== undefined && !headless
  const children = new Set<ChildProcess>()
  const spawnBrowser = (windowFlags: string[]): ChildProcess => {
    // In a group of its own, so that all its helpers can be ended with it. With the pipe it also ends with us.
    const spawned = spawn(executable, ['--remote-debugging-pipe', ...flags, ...windowFlags], {
      detached: process.platform !== 'win32',
      stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
    })
    spawned.stderr!.resume()
    children.add(spawned)
    return spawned.once('exit', () => void children.delete(spawned))
  }
  const child = spawnBrowser(opensFirstPage ? listWindowFlags(firstPage) : ['--no-startup-window'])
  const lastWords = keepLastWords(child.stderr!)
  const pipe = openBrowserPipe(child.stdio[3] as Writable, child.stdio[4] as Readable)
  const { root } = pipe
  const pages = watchPages(root)
  const firstTarget = opensFirstPage ? pages.expect(firstPage.url) : undefined
  firstTarget?.catch(() => {})

  const gone = createListeners<[BrowserExit]>()
  let isRunning = true
  let wasAsked = false
  const endAtOnce = () => {
    children.forEach(killWithHelpers)
    removeProfileFolder(profileFolder)
  }
  const afterExit = (code: number | null, signal: NodeJS.Signals | null) => {
    if (!isRunning) return
    isRunning = false
    process.off('exit', endAtOnce)
    endAtOnce()
    pages.fail(new Error('The browser has closed'))
    gone.tell({ code, signal, wasAsked })
  }
  process.on('exit', endAtOnce)
  endOnSignals()
  child.once('exit', afterExit)
  child.once('error', () => afterExit(null, null))

  const { product } = await root.send('Browser.getVersion').catch(() => {
    throw new WindowsUnavailableError(`${CANNOT_START}${executable}\n${lastWords()}`.trim())
  })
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
      spawnBrowser(listWindowFlags(request)).once('error', (error) => pages.fail(error))
    }
    return opened
  }

  async function attach(targetId: string): Promise<Session> {
    const { sessionId } = await root.send('Target.attachToTarget', { targetId, flatten: true })
    return pipe.session(sessionId)
  }

  return {
    root,
    pipe,
    version: product.replace(/^.*\//, ''),
    isRunning: () => isRunning,
    onceGone: (listener) => void gone.add(listener),
    async openPage(request) {
      const targetId = await openTarget(request)
      const session = await attach(targetId)
      if (headless) await setPageSize(session, request)
      else if (request !== firstPage) await placeWindow(session, request)
      return { targetId, session }
    },
    attach,
    async close() {
      if (!isRunning) return
      wasAsked = true
      const ended = new Promise<void>((resolve) => void gone.add(() => resolve()))
      root.send('Browser.close').catch(() => {})
      const impatience = setTimeout(() => killWithHelpers(child), CLOSE_TIMEOUT_MS)
      await ended
      clearTimeout(impatience)
    },
  }
}

/** Without a screen the browser still takes some of the height for a frame that nobody sees. */
async function setPageSize(session: Session, { width, height }: PageRequest): Promise<void> {
  const metrics = { width, height, deviceScaleFactor: 0, mobile: false }
  await session.send('Emulation.setDeviceMetricsOverride', metrics)
}

/** A running browser gives a further window the size of the last one. */
async function placeWindow(session: Session, { width, height, left, top }: PageRequest): Promise<void> {
  const { windowId } = await session.send('Browser.getWindowForTarget')
  await session.send('Browser.setWindowBounds', { windowId, bounds: { width, height, left, top } })
}

let endsOnSignals = false

/** A process that a signal ends would leave the profile folder behind, unless it ends by its own hand. */
function endOnSignals(): void {
  if (endsOnSignals) return
  endsOnSignals = true
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
    process.on(signal, () => {
      // Whoever else listens decides what the signal means.
      if (process.listenerCount(signal) === 1) process.exit(128 + constants.signals[signal])
    })
  }
}

function listWindowFlags({ url, width, height, left, top }: PageRequest): string[] {
  return [
    `--app=${url}`,
    `--window-size=${width},${height}`,
    ...(left === undefined || top === undefined ? [] : [`--window-position=${left},${top}`]),
  ]
}

function hasDisplay(): boolean {
  return process.platform !== 'linux' || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY)
}

function killWithHelpers(child: ChildProcess): void {
  try {
    if (process.platform === 'win32') child.kill()
    else if (child.pid) process.kill(-child.pid, 'SIGKILL')
  } catch {
    // It has ended already.
  }
}

/** What the browser says of itself is of interest only when it fails to start. */
function keepLastWords(stream: Readable): () => string {
  let words = ''
  stream.setEncoding('utf8').on('data', (text: string) => {
    words = (words + text).slice(-2000)
  })
  return () => words.trim()
}
