import type { RequestEvent } from '../../../../platform/messages.ts'
import type { WindowContents } from '../../../../platform/windows.ts'
import { refusal } from '../../../runtime/commandError.ts'

/** Throws when whoever started the work may no longer use its job, or the job is gone. */
export type AssertAccess = () => void

interface PrintWindowGrant {
  jobId: string
  /** The address of the page that the window was given. */
  url: string
  /** Checks the rights of whoever opened the window. */
  assertAccess: AssertAccess
}

/** Null for a window that has lost its grant: it never falls back to a sign-in. */
const grants = new WeakMap<WindowContents, PrintWindowGrant | null>()

/** Lets a preview, in which nobody is signed in, act on its own job. */
export function bindPrintWindow(contents: WindowContents, grant: PrintWindowGrant): void {
  grants.set(contents, grant)
  const withdraw = () => void grants.set(contents, null)
  contents.onceDestroyed(withdraw)
  contents.onProcessGone(withdraw)
}

/** True for a preview that may act on this job, false for any other kind of window; else the request is refused. */
export function authorizePrintWindow(
  { sender, fromMainFrame, frameUrl }: RequestEvent,
  jobId: string | undefined,
): boolean {
  if (!grants.has(sender)) return false
  const grant = grants.get(sender)
  const isOwnPage = fromMainFrame && frameUrl === grant?.url && sender.url() === grant.url
  if (!grant || grant.jobId !== jobId || !isOwnPage)
    throw refusal('FORBIDDEN', '打印窗口授权已失效或任务不匹配', { jobId })
  grant.assertAccess()
  return true
}
