import { WindowsUnavailableError } from '../../windowsUnavailableError.ts'
import { findBrowser } from '../findBrowser.ts'

/** How a browser refuses what a company's policy forbids: at its start, to whoever drives a page, and as a page. */
const REFUSALS = /disallowed by the system admin|^Not allowed$|ERR_BLOCKED_BY_ADMINISTRATOR/m

/** The error to tell when these words of the browser come from a policy. */
export function findRestriction(words: string): Error | undefined {
  if (!REFUSALS.test(words)) return undefined
  return new WindowsUnavailableError(
    `公司策略限制了浏览器 ${findBrowser()}，本应用的窗口无法显示，请用环境变量 ZELKACC_BROWSER 指定另一个浏览器。`,
  )
}
