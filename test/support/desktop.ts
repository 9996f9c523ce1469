import { fork } from 'node:child_process'
import { once } from 'node:events'
import { join } from 'node:path'
import puppeteer, {
  type ConnectionTransport,
  type ElementHandle,
  type Frame,
  type Page,
} from 'puppeteer-core'
import { onTestFinished, vi } from 'vitest'
import { prepareBuild } from './launcher.ts'
import { createTemporaryFolder } from './temporaryFolder.ts'

/** Somebody who sits before the running application: whatever shows the name, a window or a dialog, is used. */
export interface Desktop {
  /** Clicks the button, tab, entry or field of this name. */
  press(name: string): Promise<void>
  /** Types into the field with this label, in place of what it holds. */
  type(label: string, text: string): Promise<void>
  /** Waits until this text is on the screen. */
  see(text: string): Promise<void>
  /** Presses the close button of the main window. */
  closeWindow(): Promise<void>
  /** The page of the main window, for all else. */
  mainPage(): Promise<Page>
  /** The exit code, once the application has ended. */
  ended: Promise<number>
}

export const ADMIN_PASSWORD = 'Geheim-123'

/** A folder for the data of one application after the other; it goes with the test. */
export function createAppData(): string {
  return createTemporaryFolder()
}

/** The application as users get it. It keeps the books on which `openInstalledCli(appData)` works. */
export function startBuiltDesktop(appData: string): Promise<Desktop> {
  const belowHome = process.platform === 'darwin' ? 'Library/Application Support' : ''
  return startDesktop(join(appData, belowHome), 'build/main/start.js')
}

/** Starts the real application without a screen. It ends with the test at the latest. */
export async function startDesktop(appData = createAppData(), entry = 'main/start.ts'): Promise<Desktop> {
  prepareBuild()
  const application = fork(join(import.meta.dirname, 'desktopProcess.ts'), [entry], {
    execArgv: [],
    env: {
      ...process.env,
      NODE_OPTIONS: '',
      ZELKACC_E2E_APPDATA_PATH: appData,
      ZELKACC_INITIAL_ADMIN_PASSWORD: '',
    },
  })
  onTestFinished(() => void application.kill())
  const ended = once(application, 'exit').then(([code]) => code as number)
  const first = await Promise.race([once(application, 'message'), ended])
  if (typeof first === 'number') throw new Error('The application has ended before its first window')

  const transport: ConnectionTransport = { send: (text) => void application.send(text), close() {} }
  application.on('message', (text) => transport.onmessage?.(text as string))
  const browser = await puppeteer.connect({ transport, defaultViewport: null })

  const listFrames = async () =>
    (await browser.pages())
      .flatMap((page) => page.frames())
      .filter((frame) => frame.url().startsWith('https:'))

  async function readScreen(): Promise<string> {
    const texts = (await listFrames()).map((frame) => frame.evaluate('document.body.innerText'))
    return (await Promise.allSettled(texts))
      .map((text) => (text.status === 'fulfilled' ? text.value : ''))
      .join('\n')
  }

  async function reach(
    name: string,
    look: (frame: Frame, name: string) => Promise<ElementHandle | null>,
  ): Promise<ElementHandle> {
    for (const frame of await listFrames()) {
      const element = await look(frame, name).catch(() => null)
      if (element && !(await element.evaluate(isOutOfReach))) return element
    }
    throw new Error(`“${name}” cannot be reached on the screen, which reads:\n${await readScreen()}`)
  }

  const findMainPage = async () => {
    const page = (await browser.pages()).find((candidate) => candidate.url().startsWith('https://app.'))
    if (!page) throw new Error('The main window is not open')
    return page
  }

  return {
    async press(name) {
      const element = await patiently(() => reach(name, findByName))
      await element.click().catch(() => {
        // The window may close under the click. Whatever else went wrong shows at the next step.
      })
    },
    async type(label, text) {
      const field = await patiently(() => reach(label, findField))
      await field.evaluate((input) => (input as HTMLInputElement).select())
      await (text ? field.type(text) : field.press('Backspace'))
    },
    see: (text) =>
      patiently(async () => {
        const screen = await readScreen()
        if (!screen.includes(text)) throw new Error(`“${text}” is not on the screen, which reads:\n${screen}`)
      }),
    mainPage: () => patiently(findMainPage),
    closeWindow: async () => (await patiently(findMainPage)).close({ runBeforeUnload: true }),
    ended,
  }
}

/** The first start on new books asks for the administrator's password before any window opens. */
export async function choosePassword(desktop: Desktop): Promise<void> {
  await desktop.type('新密码', ADMIN_PASSWORD)
  await desktop.type('再次输入新密码', ADMIN_PASSWORD)
  await desktop.press('确定')
}

export async function signIn(desktop: Desktop): Promise<void> {
  await desktop.type('账号', 'admin')
  await desktop.type('密码', ADMIN_PASSWORD)
  await desktop.press('登录')
}

const findByName = (frame: Frame, name: string) => frame.$(`aria/${name}`)

/** Runs in the page. Like its user it waits while something moves: a dialog that fades still takes the focus away. */
async function isOutOfReach(element: Element): Promise<boolean> {
  const moves = document.getAnimations().filter(({ playState, effect }) => {
    return playState === 'running' && effect?.getComputedTiming().endTime !== Number.POSITIVE_INFINITY
  })
  await Promise.allSettled(moves.map((move) => move.finished))
  await new Promise((resolve) => setTimeout(resolve, 50))
  element.scrollIntoView({ block: 'nearest', behavior: 'instant' })
  const { x, y, width, height } = element.getBoundingClientRect()
  const isOff = element.matches(':disabled, [aria-disabled="true"]')
  return isOff || !element.contains(document.elementFromPoint(x + width / 2, y + height / 2))
}

/** A field's label may go on with a note or an error; the front most dialog comes last in the page. */
async function findField(frame: Frame, label: string): Promise<ElementHandle | null> {
  const field = await frame.evaluateHandle((wanted) => {
    const isWanted = (input: HTMLInputElement | HTMLTextAreaElement) =>
      input.ariaLabel === wanted || input.labels?.[0]?.firstChild?.textContent === wanted
    return [...document.querySelectorAll<HTMLInputElement>('input, textarea')].findLast(
      (input) => isWanted(input) && input.checkVisibility(),
    )
  }, label)
  return field.asElement() as ElementHandle | null
}

/** A loaded machine takes its time. */
function patiently<Result>(look: () => Promise<Result>): Promise<Result> {
  return vi.waitFor(look, { timeout: 45_000 })
}
