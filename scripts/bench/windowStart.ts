import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import type { Readable, Writable } from 'node:stream'
import { openBrowserPipe } from '../../platform/chromium/browser/browserPipe.ts'
import { findBrowser } from '../../platform/chromium/findBrowser.ts'
import type { Measurement } from './all.ts'
import { median } from './support/median.ts'

const ROUNDS = 5
const entry = resolve(import.meta.dirname, '../../build/main/start.js')

/** How long the user looks at nothing: the application beside its browser with an empty window. */
export async function run(): Promise<Measurement[]> {
  const folder = mkdtempSync(join(tmpdir(), 'bench-window-'))
  const screen = process.env.DISPLAY || process.platform !== 'linux' ? undefined : await openScreen()
  const env = {
    ...process.env,
    ...(screen && { DISPLAY: screen.display }),
    ZELKACC_E2E_APPDATA_PATH: folder,
    ZELKACC_INITIAL_ADMIN_PASSWORD: 'bench',
  }
  try {
    // The first start makes the books; later ones are what the user waits for every morning.
    await startApplication(env)
    const rounds: { bareMs: number; applicationMs: number }[] = []
    for (let round = 0; round < ROUNDS; round++)
      rounds.push({
        bareMs: await startBareBrowser(env, join(folder, `profile-${round}`)),
        applicationMs: await startApplication(env),
      })
    const bareMs = median(rounds.map((round) => round.bareMs))
    const applicationMs = median(rounds.map((round) => round.applicationMs))
    return [
      {
        name: 'start to a usable first page, beside a bare browser with an empty window',
        ratio: applicationMs / bareMs,
        limit: 2,
        detail: `${applicationMs.toFixed(0)} ms beside ${bareMs.toFixed(0)} ms`,
      },
    ]
  } finally {
    screen?.process.kill()
    rmSync(folder, { recursive: true, force: true, maxRetries: 10 })
  }
}

/** Until the built application's page has loaded, as the browser reports it over its pipe. */
async function startApplication(env: NodeJS.ProcessEnv): Promise<number> {
  const startedAt = performance.now()
  const child = spawn(
    process.execPath,
    ['--import', `data:text/javascript,${encodeURIComponent(WATCH_FIRST_PAGE)}`, entry],
    { env, stdio: ['ignore', 'inherit', 'inherit', 'ipc'] },
  )
  const ended = once(child, 'exit')
  await Promise.race([
    once(child, 'message'),
    ended.then(() => Promise.reject(new Error('The application has ended before its page was there'))),
  ])
  const ms = performance.now() - startedAt
  await ended
  return ms
}

/** Runs in the application's process before its own code: listens in on the browser that it starts. */
const WATCH_FIRST_PAGE = `
  const childProcess = process.getBuiltinModule('node:child_process')
  const { spawn } = childProcess
  childProcess.spawn = (...args) => {
    const browser = spawn(...args)
    let heard = ''
    browser.stdio[4]?.on('data', (data) => {
      heard += data
      const page = heard.indexOf('"Page.frameNavigated","params":{"frame":{"id"')
      const arrived = heard.indexOf('https://app.invalid/', page)
      if (page < 0 || arrived < 0 || !heard.includes('"name":"load"', arrived)) return
      process.send('usable')
      process.exit()
    })
    return browser
  }
  process.getBuiltinModule('node:module').syncBuiltinESMExports()`

/** Until the empty window has painted. */
async function startBareBrowser(env: NodeJS.ProcessEnv, profile: string): Promise<number> {
  const startedAt = performance.now()
  const flags = ['--remote-debugging-pipe', `--user-data-dir=${profile}`, '--no-first-run']
  if (process.getuid?.() === 0) flags.push('--no-sandbox')
  const child = spawn(findBrowser()!, [...flags, '--app=data:text/html,<title>empty</title>'], {
    env,
    stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
  })
  const ended = once(child, 'exit')
  const { root, session } = openBrowserPipe(child.stdio[3] as Writable, child.stdio[4] as Readable)
  const expression = 'new Promise((painted) => requestAnimationFrame(() => painted(document.title)))'
  let title: unknown
  while (title !== 'empty') {
    const { targetInfos } = await root.send('Target.getTargets')
    const page = targetInfos.find(({ type }) => type === 'page')
    if (!page) continue
    const { sessionId } = await root.send('Target.attachToTarget', { targetId: page.targetId, flatten: true })
    const evaluate = session(sessionId).send('Runtime.evaluate', { expression, awaitPromise: true })
    title = await evaluate.then(
      ({ result }) => result.value,
      // The page was just taking the place of the one before it.
      () => undefined,
    )
  }
  const ms = performance.now() - startedAt
  root.send('Browser.close').catch(() => {})
  await ended
  return ms
}

/** Where nobody sits before a screen, the windows open on one that only the memory holds. */
async function openScreen(): Promise<{ display: string; process: ChildProcess }> {
  const screen = spawn('Xvfb', ['-displayfd', '1', '-screen', '0', '1400x1000x24'], {
    stdio: ['ignore', 'pipe', 'ignore'],
  })
  const [number] = await once(screen.stdout!, 'data')
  return { display: `:${String(number).trim()}`, process: screen }
}
