/*
 * Holds what concerns the whole process: its folders, the moment it becomes ready, and the ways it
 * ends. Folders can be changed only until ready, which comes with the event loop's next immediate
 * phase. News of closed windows and lost helper processes enters through the two tell methods and
 * goes out to the listeners added here. Quitting waits for closeBrowsers within a time limit,
 * while exit ends the process at once.
 */
import { tmpdir } from 'node:os'
import type { Application, ApplicationPath, ChildProcessGone } from '../application.ts'
import { startApplication } from '../applicationProcess.ts'
import { createListeners } from '../listeners.ts'
import { openFolder } from './openFolder.ts'

export interface ApplicationOptions {
  appData: string
  documents: string
  /** The file with which the user starts the application. */
  executable: string
  isDevelopment: boolean
  isPackaged: boolean
  argv?: readonly string[]
}

export interface ChromiumApplication extends Application {
  tellAllWindowsClosed(): void
  tellChildProcessGone(gone: ChildProcessGone): void
}

/** A browser that does not close in time is ended with the process. */
const QUIT_TIMEOUT_MS = 5000

export function createChromiumApplication(
  { appData, documents, executable, isDevelopment, isPackaged, argv = process.argv }: ApplicationOptions,
  closeBrowsers: () => Promise<void>,
): ChromiumApplication {
  // userData starts with the same text as appData, but setting one later leaves the other as it
  // was.
  const paths: Record<ApplicationPath, string> = {
    appData,
    userData: appData,
    documents,
    executable,
    temp: tmpdir(),
  }
  const allWindowsClosed = createListeners()
  const childProcessGone = createListeners<[ChildProcessGone]>()
  // Everything that the main module fixes while it loads comes before "ready".
  const ready = new Promise<void>((resolve) => void setImmediate(resolve))
  let isReady = false
  // This is registered before anyone can call whenReady, so the folders are already fixed when
  // their callbacks run.
  ready.then(() => {
    isReady = true
  })

  return {
    isDevelopment,
    isPackaged,
    argv,
    getPath: (name) => paths[name],
    setPath(name, path) {
      if (isReady) throw new Error(`The folder ${name} is in use already`)
      paths[name] = path
    },
    whenReady: () => ready,
    onAllWindowsClosed: (listener) => void allWindowsClosed.add(listener),
    onChildProcessGone: (listener) => void childProcessGone.add(listener),
    quit() {
      setTimeout(() => process.exit(), QUIT_TIMEOUT_MS)
      // The process ends even when closing the browsers fails.
      closeBrowsers().finally(() => process.exit())
    },
    exit: (code) => process.exit(code),
    relaunch(args) {
      // The successor starts only while this process is ending; detached and unreferenced, it
      // lives on by itself.
      process.once('exit', () => startApplication(args, { detached: true, stdio: 'ignore' }).unref())
    },
    openFolder,
    tellAllWindowsClosed: allWindowsClosed.tell,
    tellChildProcessGone: childProcessGone.tell,
  }
}
