/*
 * Runs the platform against a real headless browser and checks it from both ends: through the
 * window and message objects of the main side, and through scripts or DevTools commands inside the
 * page. One platform serves all tests, so handlers and listeners that a test adds stay for the
 * later ones. Each request name therefore gets its handler in one test only, as
 * chromiumMessages.ts throws on a second. Each test also has to close or destroy its windows,
 * because a later one counts those that are open.
 */
import { createSocket } from 'node:dgram'
import { mkdirSync, writeFileSync } from 'node:fs'
import { type AddressInfo, createServer } from 'node:net'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { mainBridgeScript } from '../../bridge/mainBridge.ts'
import { printPreviewBridgeScript } from '../../bridge/printPreviewBridge.ts'
import { PRINT_PREVIEW_REQUESTS } from '../../shared/contracts/ipc.ts'
import { drivePage } from '../../test/support/pageDriver.ts'
import { createSuiteFolder } from '../../test/support/temporaryFolder.ts'
import { pageFileUrl } from '../pageFileUrl.ts'
import type { AppWindow, BridgeKind } from '../windows.ts'
import { type ChromiumPlatform, createChromiumPlatform } from './chromiumPlatform.ts'

/** A loaded machine takes its time. */
const waitFor = (check: () => unknown) => vi.waitFor(check, { timeout: 15_000 })

const folder = createSuiteFolder()
const uiFolder = join(folder, 'ui')
const iconFile = join(folder, 'icon.svg')
let platform: ChromiumPlatform
/**
 * It is registered once for the whole suite, so its calls add up across tests. The first test can
 * expect exactly one call because no window has closed before it.
 */
const allClosed = vi.fn()

beforeAll(() => {
  mkdirSync(join(uiFolder, 'renderer'), { recursive: true })
  writeFileSync(join(uiFolder, 'renderer', 'index.html'), '<title>凭证</title><input id="summary">')
  // This file really exists, so a later test that fails to fetch it has not merely asked for a
  // missing one.
  writeFileSync(join(uiFolder, 'secret.json'), '{}')
  // The width of 64 is what the icon tests measure, which tells this picture from any default
  // icon.
  writeFileSync(iconFile, '<svg xmlns="http://www.w3.org/2000/svg" width="64" height="64"/>')
  // Only the preview bridge comes with a list of offered requests. Windows with the main bridge
  // have none here, and their requests still reach the handlers.
  platform = createChromiumPlatform({
    appData: folder,
    documents: folder,
    executable: join(folder, 'zelk-accounting'),
    isDevelopment: false,
    isPackaged: true,
    title: '凭证',
    uiFolder,
    iconFile,
    bridges: { main: mainBridgeScript, printPreview: printPreviewBridgeScript },
    offeredRequests: { printPreview: PRINT_PREVIEW_REQUESTS },
    headless: true,
  })
  platform.application.onAllWindowsClosed(allClosed)
  // The refusals are set by this listener and not by the platform's options. It has to be added
  // before the first window is created, or that window would go without them.
  platform.windows.onCreated(({ contents }) => {
    contents.refuseNavigation()
    contents.refuseEmbeddedViews()
    contents.refuseNewWindows()
    contents.session.refusePermissions()
  })
})

afterAll(async () => {
  await platform.close()
})

/**
 * The window is returned before any page is loaded into it; a test that needs a particular page
 * awaits load itself.
 */
function openWindow(bridge: BridgeKind = 'main'): AppWindow {
  return platform.windows.create({ width: 1024, height: 700, show: false, bridge })
}

/** Presses the window's close button, no sooner than a hand could after the last time. */
async function pressClose(window: AppWindow): Promise<void> {
  // The pause runs inside the page, and runScript comes back only when the promise has resolved.
  // It therefore needs a page that still runs scripts.
  await window.contents.runScript('new Promise((resolve) => setTimeout(resolve, 100))')
  await (await platform.engine.sessionOf(window)).send('Page.close')
}

test('a close attempt can be refused, also on a page that nobody has touched, and is told again', async () => {
  const window = openWindow()
  const closed = vi.fn()
  window.onceClosed(closed)
  const attempts = vi.fn()
  window.onCloseAttempt((attempt) => {
    attempts()
    // The call has been counted already, so attempts 1 and 2 are refused and attempt 3 lets the
    // window close.
    if (attempts.mock.calls.length < 3) attempt.refuse()
  })
  await window.load({ ui: 'main' })
  await pressClose(window)
  await waitFor(() => expect(attempts).toHaveBeenCalledTimes(1))
  // A mark on the old document. Once it reads as undefined, the reload has brought a new document,
  // and the next close meets a page that nobody has touched.
  await window.contents.runScript('window.isOld = true')
  window.contents.reload()
  // A script that fails while the documents change places only makes waitFor try again.
  await waitFor(async () => expect(await window.contents.runScript('window.isOld')).toBeUndefined())
  await pressClose(window)
  await waitFor(() => expect(attempts).toHaveBeenCalledTimes(2))
  // Being told of the attempt is not enough: the refusal must also have kept the window open.
  expect(window.isClosed()).toBe(false)

  await pressClose(window)
  await waitFor(() => expect(closed).toHaveBeenCalledOnce())
  // A closed window must also be gone from the lookup by contents id, not just report itself
  // closed.
  expect(platform.windows.findByContentsId(window.contents.id)).toBeUndefined()
  expect(allClosed).toHaveBeenCalledOnce()
})

test('of two loads at once the later one wins, also when both want the same page', async () => {
  const window = openWindow()
  // Both loads start before either is awaited. allSettled keeps the first one's rejection from
  // ending the test and returns the results in the order of the calls, so the earlier load is the
  // rejected one.
  const loads = await Promise.allSettled([window.load({ ui: 'main' }), window.load({ ui: 'main' })])
  expect(loads.map(({ status }) => status)).toEqual(['rejected', 'fulfilled'])
  expect(await window.contents.runScript('document.title')).toBe('凭证')
  window.destroy()
})

test('requests carry arguments and replies unchanged and fail with the exact message', async () => {
  const window = openWindow()
  await window.load({ ui: 'main' })
  // The handler sends its arguments back as the reply, so one call checks the way there and the
  // way back.
  platform.messages.handle('ledger:list', (_event, ...args) => args)
  platform.messages.handle('ledger:create', async () => {
    throw new Error('账套名称 不能为空')
  })
  // About 400,000 characters, with a Chinese one in each piece and digits that hardly repeat, so
  // that a lost, doubled or swapped part changes the text.
  const longText = Array.from({ length: 20_000 }, (_, index) => `记${Math.sin(index)}`).join()
  platform.messages.handle('voucher:list', () => [longText])
  // Each item is turned into text inside the page, before the reply leaves it. Joining alone would
  // make both undefined and null empty, and the two could not be told apart. A failed request
  // yields its message instead.
  const ask = (call: string) =>
    window.contents.runScript(
      `api.${call}.then((reply) => reply.map(String).join(), (error) => error.message)`,
    )
  expect(await ask('ledger.list()')).toBe('')
  // Plain JSON would turn the undefined in this array into null, so this fails if the arguments
  // travel that way without further care.
  expect(await ask('ledger.list(undefined, null, 1)')).toBe('undefined,null,1')
  // Two long replies are under way at once and must not get mixed. Comparing first and expecting
  // booleans keeps a failure from printing the whole texts.
  const long = await Promise.all([ask('voucher.list({})'), ask('voucher.list({})')])
  expect(long.map((text) => text === longText)).toEqual([true, true])
  // 800,000 plain characters, then 100,000 groups of three UTF-16 units, of which the first two
  // form one character. If a long text is cut into pieces of equal length, such a pair is likely
  // to be split somewhere, and it must come back whole.
  const picture = `${'QUJD'.repeat(200_000)}${'𠮷.'.repeat(100_000)}`
  platform.messages.handle('settings:wallpaper', () => [picture])
  // Now the two replies differ in content and length, so parts given to the wrong request would
  // show.
  const mixed = await Promise.all([ask('voucher.list({})'), ask('settings.wallpaper()')])
  expect([mixed[0] === longText, mixed[1] === picture]).toEqual([true, true])
  expect(await ask('ledger.create({})')).toBe('账套名称 不能为空')
  // This request has no handler, so the page gets the default text for unanswered requests.
  expect(await ask('ledger.delete({})')).toBe('此窗口不能执行该操作')

  const reply = vi.fn()
  platform.messages.onMessage('window-close:reply', (event, ...args) => reply(event.fromMainFrame, ...args))
  // The script is awaited so that the page listens before the message is sent. The void keeps the
  // return value of onRequest out of the script's result.
  await window.contents.runScript(`void closeGuard.onRequest((id) => closeGuard.reply(id, 'shown'))`)
  // The 7 goes to the page as the id and comes back in its reply, which shows both directions of
  // one-way messages.
  window.contents.send('window-close:request', 7)
  await waitFor(() => expect(reply).toHaveBeenCalledExactlyOnceWith(true, 7, 'shown'))
  window.destroy()
})

test('errors that no screen has caught are reported', async () => {
  const window = openWindow()
  await window.load({ ui: 'main' })
  const reports: Record<string, unknown>[] = []
  platform.messages.onMessage('renderer-error', (_event, report) =>
    reports.push(report as (typeof reports)[0]),
  )
  // The timer throws outside the script, so the error stays uncaught instead of failing runScript.
  // The final 0 is the script's value; without it the last rejected promise would be.
  await window.contents.runScript(`
    setTimeout(() => { throw new TypeError('合计不平') })
    Promise.reject(new Error('保存失败'))
    Promise.reject()
    0`)
  await waitFor(() => expect(reports).toHaveLength(3))
  const href = window.contents.url()
  // The stack varies, so only its type is compared. In the last row 'object' is what typeof gives
  // for null: a rejection without a reason has no stack, and no message either. The order of the
  // three reports is left open.
  expect(reports.map(({ stack, ...report }) => [typeof stack, report])).toEqual(
    expect.arrayContaining([
      ['string', expect.objectContaining({ type: 'error', message: 'Uncaught TypeError: 合计不平', href })],
      ['string', { type: 'unhandledrejection', message: '保存失败', reason: '保存失败', href }],
      ['object', { type: 'unhandledrejection', href }],
    ]),
  )
  window.destroy()
})

test('no shortcut reaches the browser, not even in the middle of a Chinese word', async () => {
  const window = openWindow()
  await window.load({ ui: 'main' })
  const session = await platform.engine.sessionOf(window)
  // The listener notes whether the default action was already prevented when the event reached the
  // window. The field gets the focus because a composition needs somewhere to go.
  await window.contents.runScript(`{
    window.keys = []
    addEventListener('keydown', (event) => keys.push([event.key, event.isComposing, event.defaultPrevented]))
    summary.focus()
  }`)
  // In the DevTools protocol modifiers is a sum of bits, with 2 for Ctrl and 8 for Shift. The
  // calls below thus press Ctrl+P, F7 and Shift+Escape.
  const press = (key: string, windowsVirtualKeyCode: number, modifiers = 0) =>
    session.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', key, windowsVirtualKeyCode, modifiers })
  await press('p', 80, 2)
  // This begins a composition and never commits it, so the keys that follow arrive with
  // isComposing set.
  await session.send('Input.imeSetComposition', { text: 'huo', selectionStart: 3, selectionEnd: 3 })
  await press('p', 80, 2)
  await press('F7', 118)
  await press('Escape', 27, 8)
  // The input method has taken this one.
  await press('Process', 229, 2)
  // Each row holds the key, whether a word was being composed, and whether the default was
  // prevented. Only the last key keeps its default, since the input method needs it.
  expect(await window.contents.runScript('keys')).toEqual([
    ['p', false, true],
    ['p', true, true],
    ['F7', true, true],
    ['Escape', true, true],
    ['Process', true, false],
  ])
  window.destroy()
})

test('the user answers the questions of the page itself', async () => {
  const window = openWindow()
  await window.load({ ui: 'main' })
  const page = await drivePage(platform.engine, window)
  // The listener must be there before confirm runs, because confirm holds up the page's script
  // until somebody answers.
  page.on('dialog', (dialog) => void dialog.accept())
  expect(await page.evaluate(() => confirm('确定删除该凭证吗？'))).toBe(true)
  window.destroy()
})

test('a page goes nowhere and reaches nothing but its own files', async () => {
  const visits = vi.fn()
  // This is a bare TCP server, so a connection counts as a visit even if no request ever follows.
  const server = createServer(visits)
  await new Promise<void>((resolve) => void server.listen(0, '127.0.0.1', resolve))
  // WebRTC asks its STUN server over UDP, which the TCP server would not notice. Both report to
  // the same mock.
  const calls = createSocket('udp4').on('message', visits)
  // Port 0 lets the system choose a free one, so it can be read only after binding.
  await new Promise<void>((resolve) => void calls.bind(0, '127.0.0.1', resolve))
  const outside = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`
  const window = openWindow()
  await window.load({ ui: 'main' })
  const address = window.contents.url()
  // The attempts run one after another in the same page, each with 50 ms to take effect. The one
  // to about:blank reaches no server and would show only in the address checked afterwards.
  for (const attempt of [
    `location.href = '${outside}'`,
    `location.href = 'about:blank'`,
    `open('${outside}')`,
    `fetch('${outside}').catch(() => {})`,
    `new WebSocket('${outside.replace('http', 'ws')}')`,
    `new Image().src = '${outside}'`,
    `window.call = new RTCPeerConnection({ iceServers: [{ urls: 'stun:127.0.0.1:${calls.address().port}' }] })
     call.createDataChannel('books'); call.setLocalDescription()`,
    `document.body.append(Object.assign(document.createElement('iframe'), { src: '${outside}' }))`,
    `document.body.append(Object.assign(document.createElement('a'), { href: '${outside}', id: 'out' })); out.click()`,
  ])
    await window.contents.runScript(`${attempt}; new Promise((resolve) => setTimeout(resolve, 50))`)
  expect(window.contents.url()).toBe(address)
  expect(await window.contents.runScript(`Notification.requestPermission()`)).toBe('denied')
  expect(visits).not.toHaveBeenCalled()
  // The call to open must not have made a second window. The count also relies on the earlier
  // tests having removed theirs.
  expect(platform.windows.list()).toHaveLength(1)
  window.destroy()
  server.close()
  calls.close()
})

test('a page that was led astray asks for nothing that its bridge does not offer', async () => {
  const remove = vi.fn()
  // With a handler in place, the request cannot fail for want of one. What must stop it is that
  // the preview window is not offered it.
  platform.messages.handle('user:delete', remove)
  const window = openWindow('printPreview')
  await window.load({ ui: 'main' })
  // The page swaps JSON.stringify for one that turns whatever it is given into a request to delete
  // a user. It keeps the real function first, because the substitute needs it to write that
  // request.
  const answer = await window.contents.runScript(`
    const { stringify } = JSON
    JSON.stringify = () => stringify({ message: ['request', 1, 'user:delete', [1]] })
    printPreview.print(1).catch(() => 'refused')`)
  expect(answer).toBe('refused')
  expect(remove).not.toHaveBeenCalled()
  window.destroy()
})

test('a local page file has one address, whatever its path, and sees no other file', async () => {
  // The space, the #, the quote, the % and the Chinese characters are the ones that a path and an
  // address may write differently. An unescaped # would even cut the address short.
  const file = join(folder, "用户 #1's 50%.html")
  writeFileSync(file, '<title>打印</title><script>window.ran = true</script>')
  const window = openWindow('none')
  await window.load({ file })
  expect(window.contents.url()).toBe(pageFileUrl(file))
  // The address belongs to the UI folder, where the file exists, but the page shown here comes
  // from a file of its own.
  const reached = `fetch('https://app.invalid/secret.json').then(() => true, () => false)`
  // The three values tell that the page's own script ran, that the bridge kind 'none' left no api
  // behind, and that the other file stayed out of reach.
  expect(await window.contents.runScript(`${reached}.then((other) => [ran, typeof api, other])`)).toEqual([
    true,
    'undefined',
    false,
  ])
  await expect(window.load({ file: join(folder, 'missing.html') })).rejects.toThrow('cannot be loaded')
  window.destroy()
})

/** Fails in a page that has no icon, or whose policy keeps it out. */
const MEASURE_ICON = `{
  const icon = Object.assign(new Image(), { src: document.querySelector('link[rel=icon]')?.href })
  icon.decode().then(() => icon.width)
}`

test('a preview has the icon and a name for people, also before its page has told a title', async () => {
  const window = openWindow('printPreview')
  const session = await platform.engine.sessionOf(window)
  // The title is read from the browser's target list and not from the document, as it is the name
  // people see on the window that matters.
  const readTitle = async () => (await session.send('Target.getTargetInfo')).targetInfo.title
  const measureIcon = () => window.contents.runScript(MEASURE_ICON)
  // Nothing has been loaded yet, so this looks at what a new window holds from the start. Until
  // the icon is there, measuring it fails and waitFor tries again.
  await waitFor(async () => expect([await readTitle(), await measureIcon()]).toEqual(['凭证', 64]))

  const file = join(folder, 'untitled.html')
  writeFileSync(file, '<title></title>')
  await window.load({ file })
  // The file's title is empty and it names no icon, so both values must come from the platform. No
  // waiting is needed, since load has ended.
  expect([await readTitle(), await measureIcon()]).toEqual(['打印预览', 64])
  window.destroy()
})

test('two previews show each its own file, and one outlives the loss of the other', async () => {
  const windows = [openWindow('printPreview'), openWindow('printPreview')] as const
  for (const [index, window] of windows.entries()) {
    // Each file carries its window's index as title, so 0 and 1 tell which file a window shows.
    const file = join(folder, `job-${index}.html`)
    writeFileSync(file, `<title>${index}</title>`)
    await window.load({ file })
  }
  const [first, second] = windows
  // The changed title exists only in the document. Reading 0 again therefore proves that the
  // reload took the first window's own file anew.
  await first.contents.runScript('document.title = "old"')
  first.contents.reload()
  await waitFor(async () => expect(await first.contents.runScript('document.title')).toBe('0'))
  ;(await platform.engine.sessionOf(first)).send('Page.crash').catch(() => {})
  await waitFor(() => expect(first.contents.isCrashed()).toBe(true))
  // The second page still runs scripts and shows its own file after the first one's process is
  // gone.
  expect(await second.contents.runScript('document.title')).toBe('1')
  for (const window of windows) window.destroy()
})

test('a lost page process is told, and the empty window still asks before it closes', async () => {
  const window = openWindow()
  await window.load({ ui: 'main' })
  const gone = vi.fn()
  const attempts = vi.fn()
  window.contents.onProcessGone(gone)
  window.onCloseAttempt((attempt) => {
    attempts()
    attempt.refuse()
  })
  const session = await platform.engine.sessionOf(window)
  // The command ends the process that would answer it, so it is not awaited and its failure is
  // ignored. The listener tells when the loss has been noticed.
  session.send('Page.crash').catch(() => {})
  await waitFor(() => expect(gone).toHaveBeenCalledOnce())
  expect(gone.mock.calls[0]![0]).toMatchObject({
    reason: 'crashed',
    url: 'https://app.invalid/renderer/index.html',
  })
  // Scripts go straight through the DevTools session, which was opened before the crash and must
  // still serve the page that takes the lost one's place.
  const run = async (expression: string) =>
    (await session.send('Runtime.evaluate', { expression, awaitPromise: true })).result.value
  // The substitute page comes some time after the loss is told, hence the wait. Once its title is
  // there, its icon is measured without one.
  await waitFor(async () => expect(await run('document.title')).toBe('页面已停止工作'))
  expect(await run(MEASURE_ICON)).toBe(64)
  await session.send('Page.close')
  await waitFor(() => expect(attempts).toHaveBeenCalledOnce())
  // The refusal kept the window open, and it still counts as crashed although the substitute page
  // runs scripts.
  expect([window.isClosed(), window.contents.isCrashed()]).toEqual([false, true])
  window.destroy()
})

// On Windows the browser keeps it to itself.
test.skipIf(process.platform === 'win32')(
  'a lost helper of the browser is told, and the page lives on',
  async () => {
    const gone = vi.fn()
    platform.application.onChildProcessGone(gone)
    const window = openWindow()
    await window.load({ ui: 'main' })
    const page = await drivePage(platform.engine, window)
    // Process details are given only to a session of the browser itself, not to one of a page.
    const browser = await page.browser().target().createCDPSession()
    const { processInfo } = await browser.send('SystemInfo.getProcessInfo')
    // Only the GPU process is killed, so the browser and the page's own process keep running.
    process.kill(processInfo.find(({ type }) => type === 'GPU')!.id, 'SIGKILL')
    await waitFor(() => expect(gone).toHaveBeenCalledOnce())
    // SIGKILL is signal 9, which is reported here as the exit code.
    expect(gone.mock.calls[0]![0]).toMatchObject({ type: 'GPU', reason: 'crashed', exitCode: 9 })
    expect(await window.contents.runScript('document.title')).toBe('凭证')
    window.destroy()
  },
)
