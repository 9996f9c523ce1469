import type { DatabaseSync } from 'node:sqlite'
import type { Platform } from '../../platform/platform.ts'
import type { RuntimeContext } from '../runtime/runtimeContext.ts'
import type { WindowSessions } from './windowSessions.ts'

/** What the handlers of the windows' requests work with. There is one in the process. */
export interface IpcServices extends Platform {
  runtime: RuntimeContext
  /** Asked anew for every request: restoring a backup replaces the connection. */
  getDatabase(): DatabaseSync
  windowSessions: WindowSessions
}
