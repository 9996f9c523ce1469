import type { Application } from './application.ts'
import type { Dialogs } from './dialogs.ts'
import type { Messages } from './messages.ts'
import type { Windows } from './windows.ts'

/** The desktop as the main process sees it. */
export interface Platform {
  application: Application
  windows: Windows
  messages: Messages
  dialogs: Dialogs
}
