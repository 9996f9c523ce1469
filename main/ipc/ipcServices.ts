import type { DatabaseSync } from 'node:sqlite'
import type { Platform } from '../../platform/platform.ts'
import type { RuntimeContext } from '../runtime/runtimeContext.ts'
import type { SessionIdentity } from '../security/sessionIdentity.ts'

/**
 * Who is signed in on which page, by the page's number. Null stands for a page that has signed out: it is
 * known already, and forgotten when it goes. Sessions of windows live in memory only.
 */
export type WindowSessions = Map<number, SessionIdentity | null>

/** What the handlers of the windows' requests work with. There is one in the process. */
export interface IpcServices extends Platform {
  runtime: RuntimeContext
  /** Asked anew for every request: restoring a backup replaces the connection. */
  getDatabase(): DatabaseSync
  windowSessions: WindowSessions
}
