import type { Session } from '../browser/browserPipe.ts'

export interface LeaveRules {
  /** The main process itself replaces the page. */
  takesOwnLeave(): boolean
  mayNavigate(): boolean
  /** Tells a close attempt; false when somebody has refused it. */
  mayClose(): boolean
}

/** What has just begun to take the page elsewhere asks for it within this time. */
const LEAVE_MS = 500

/**
 * The browser asks a page in the same words before it closes it, reloads it or lets it go to another address. What it
 * has told just before says which of them it is.
 */
export function answerLeaveQuestions(session: Session, mainFrameId: string, rules: LeaveRules): void {
  let leaving: { isPageReload: boolean; at: number } | undefined

  session.on('Page.frameRequestedNavigation', ({ frameId, reason }) => {
    if (frameId === mainFrameId) leaving = { isPageReload: reason === 'reload', at: performance.now() }
  })
  session.on('Page.frameStartedNavigating', ({ frameId }) => {
    if (frameId === mainFrameId) leaving ??= { isPageReload: false, at: performance.now() }
  })
  session.on('Page.frameNavigated', ({ frame }) => {
    if (frame.id === mainFrameId) leaving = undefined
  })

  function mayLeave(): boolean {
    const begun = leaving && performance.now() - leaving.at < LEAVE_MS ? leaving : undefined
    leaving = undefined
    if (rules.takesOwnLeave()) return true
    if (begun) return begun.isPageReload || rules.mayNavigate()
    return rules.mayClose()
  }

  session.on('Page.javascriptDialogOpening', ({ type }) => {
    // A page's own questions and notes are the user's to answer.
    if (type !== 'beforeunload') return
    session.send('Page.handleJavaScriptDialog', { accept: mayLeave() }).catch(() => {
      // The window has closed in the meantime.
    })
  })
}
