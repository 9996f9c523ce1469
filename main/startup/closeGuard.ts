import type { Platform } from '../../platform/platform.ts'
import type { AppWindow, CloseAttempt } from '../../platform/windows.ts'
import { CLOSE_REPLY_MESSAGE, CLOSE_REQUEST_MESSAGE } from '../../shared/contracts/windowClose.ts'

/** How long the page may take to show its confirmation. */
const SHOWN_WITHIN_MS = 4000

const CONTINUE = 1
const WARNINGS = [
  '无法检查未保存的内容。关闭可能丢失修改或中断保存，仍要继续吗？',
  '确认放弃可能尚未保存的修改并关闭？',
]

/**
 * Closes the window only after its page has asked the user about unsaved work. Where the page cannot ask, the main
 * process does.
 */
export function protectMainWindow(
  { messages, dialogs }: Pick<Platform, 'messages' | 'dialogs'>,
  window: AppWindow,
): void {
  const { contents } = window
  let lastId = 0
  /** The question that the page is to ask. */
  let pending: number | null = null
  let isShown = false
  /** The next close is the user's decision and goes through. */
  let isApproved = false
  let isWarning = false
  let timer: NodeJS.Timeout | undefined

  function clear(): void {
    clearTimeout(timer)
    pending = null
    isShown = false
  }

  function close(): void {
    isApproved = true
    window.close()
  }

  function afterAttempt(attempt: CloseAttempt): void {
    if (isApproved) {
      isApproved = false
      return
    }
    attempt.refuse()
    if (isWarning || (pending !== null && !isShown)) return
    pending ??= ++lastId
    if (contents.isCrashed()) {
      warn()
      return
    }
    clearTimeout(timer)
    timer = setTimeout(warn, SHOWN_WITHIN_MS)
    contents.send(CLOSE_REQUEST_MESSAGE, pending)
  }

  function afterAnswer(action: unknown): void {
    if (action === 'shown') {
      clearTimeout(timer)
      isShown = true
    } else if (action === 'cancel') {
      clear()
    } else if (action === 'confirm' && isShown) {
      clear()
      close()
    }
  }

  /** Asks in place of a page that is lost, hangs or has not loaded yet. */
  async function warn(): Promise<void> {
    if (pending === null || isWarning) return
    isWarning = true
    clear()
    if (!contents.isCrashed()) contents.send(CLOSE_REQUEST_MESSAGE, null)
    try {
      if (await isLossAccepted(dialogs, window)) close()
    } finally {
      isWarning = false
    }
  }

  window.onCloseAttempt(afterAttempt)
  contents.onProcessGone(warn)
  const stopListening = messages.onMessage(CLOSE_REPLY_MESSAGE, ({ sender, fromMainFrame }, id, action) => {
    if (sender.id === contents.id && fromMainFrame && pending !== null && id === pending) afterAnswer(action)
  })
  window.onceClosed(() => {
    stopListening()
    clear()
  })
}

async function isLossAccepted(dialogs: Platform['dialogs'], window: AppWindow): Promise<boolean> {
  for (const message of WARNINGS) {
    const answer = await dialogs.showMessage(window, {
      type: 'warning',
      title: '关闭确认',
      message,
      buttons: ['取消', '继续关闭'],
      defaultId: 0,
      cancelId: 0,
    })
    if (answer !== CONTINUE || window.isClosed()) return false
  }
  return true
}
