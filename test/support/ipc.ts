/*
 * Assembles the services of request handlers from fakes, around a given database and runtime, and
 * opens windows whose pages can send requests. The returned object is the very one that
 * `openWindow` signs users in on, so handlers have to be given this object for a session to count.
 */
import type { DatabaseSync } from 'node:sqlite'
import type { IpcServices } from '../../main/ipc/ipcServices.ts'
import { setSessionByEvent } from '../../main/ipc/windowSessions.ts'
import type { RuntimeContext } from '../../main/runtime/runtimeContext.ts'
import type { CommandActor } from '../../main/security/sessionIdentity.ts'
import { createFakeApplication, type FakeApplication } from '../../platform/application.fake.ts'
import { createFakeDialogs, type FakeDialogs } from '../../platform/dialogs.fake.ts'
import { createFakeMessages, type FakeMessages } from '../../platform/messages.fake.ts'
import { createFakeWindows, type FakeWindow, type FakeWindows } from '../../platform/windows.fake.ts'
import { createTestRuntime } from './commandContext.ts'

/**
 * Names the fakes instead of the plain services, so that tests can also use what only the fakes
 * offer.
 */
export interface TestIpc extends IpcServices {
  application: FakeApplication
  windows: FakeWindows
  messages: FakeMessages
  dialogs: FakeDialogs
  /** A window whose page asks with `messages.call(window, …)`, signed in when a user is given. */
  openWindow(actor?: CommandActor | null): FakeWindow
}

/** The services of request handlers on a desktop without a screen. */
export function createTestIpc(db: DatabaseSync, runtime: RuntimeContext = createTestRuntime()): TestIpc {
  const windows = createFakeWindows()
  const services: TestIpc = {
    application: createFakeApplication({ root: runtime.appDataPath }),
    windows,
    messages: createFakeMessages(),
    dialogs: createFakeDialogs(),
    runtime,
    // Handlers get the same open connection that the test holds; closing it stays with the test.
    getDatabase: () => db,
    windowSessions: new Map(),
    openWindow(actor) {
      const window = windows.create({ width: 1280, height: 800, show: true, bridge: 'main' })
      // Without a user the window stays signed out, for requests that come before a login.
      if (actor) {
        // Sessions are set by event, so this describes a request as the window's own main frame
        // would send it, with the address it shows at this moment.
        const event = {
          sender: window.contents,
          window,
          fromMainFrame: true,
          frameUrl: window.contents.url(),
        }
        setSessionByEvent(services, event, actor)
      }
      return window
    },
  }
  return services
}
