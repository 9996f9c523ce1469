/*
 * Stands in for the running application in tests. Paths are kept in a record under one root, the
 * moments of the application are set off by hand, and its ends are only written down. Because
 * quit, exit and relaunch return like any other call, the code under test runs on after them, and
 * ends shows their full order.
 */
import { join } from 'node:path'
import type { Application, ApplicationPath, ChildProcessGone } from './application.ts'
import { createListeners } from './listeners.ts'

export interface FakeApplication extends Application {
  /** What the application was told to do with itself, oldest first. */
  readonly ends: ({ quit: true } | { exitCode: number } | { relaunchArgs: readonly string[] })[]
  readonly openedFolders: string[]
  becomeReady(): void
  closeAllWindows(): void
  loseChildProcess(gone: Partial<ChildProcessGone>): void
}

export interface FakeApplicationOptions {
  /** The folder under which all places of the application lie. */
  root: string
  /**
   * Without it the list holds the executable alone.
   */
  argv?: readonly string[]
  isDevelopment?: boolean
  isPackaged?: boolean
  /** The error text of every `openFolder`. */
  openFolderError?: string
}

export function createFakeApplication(options: FakeApplicationOptions): FakeApplication {
  // userData is a text of its own, not derived on reading: a new appData leaves it where it was
  // until setPath is called for it too.
  const paths: Record<ApplicationPath, string> = {
    appData: join(options.root, 'appData'),
    userData: join(options.root, 'appData', 'zelk-app'),
    documents: join(options.root, 'documents'),
    temp: join(options.root, 'temp'),
    executable: join(options.root, 'bin', 'zelk-accounting'),
  }
  // Stays open until becomeReady. It settles once, so whenReady may be called before or after
  // that, and further calls of becomeReady change nothing.
  const ready = Promise.withResolvers<void>()
  const allClosed = createListeners()
  const childGone = createListeners<[ChildProcessGone]>()
  const application: FakeApplication = {
    isDevelopment: options.isDevelopment ?? false,
    isPackaged: options.isPackaged ?? true,
    argv: options.argv ?? [paths.executable],
    ends: [],
    openedFolders: [],
    getPath: (name) => paths[name],
    setPath(name, path) {
      paths[name] = path
    },
    whenReady: () => ready.promise,
    // Adding a listener gives back the end of its subscription; void drops it, as the interface
    // returns nothing.
    onAllWindowsClosed: (listener) => void allClosed.add(listener),
    onChildProcessGone: (listener) => void childGone.add(listener),
    quit: () => void application.ends.push({ quit: true }),
    exit: (exitCode) => void application.ends.push({ exitCode }),
    relaunch: (relaunchArgs) => void application.ends.push({ relaunchArgs }),
    async openFolder(path) {
      application.openedFolders.push(path)
      // An empty text means success, and the path is recorded even when an error text is returned.
      return options.openFolderError ?? ''
    },
    becomeReady: () => ready.resolve(),
    closeAllWindows: () => allClosed.tell(),
    loseChildProcess(gone) {
      // The given fields go over the nulls: { exitCode: 1 } arrives with that code and null in the
      // other four.
      childGone.tell({ type: null, reason: null, exitCode: null, serviceName: null, name: null, ...gone })
    },
  }
  return application
}
