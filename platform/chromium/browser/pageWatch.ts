import type { Session } from './browserPipe.ts'

/** Pages through which the browser prints on Windows. */
const PRINTING = /^(chrome|edge):\/\/print/
const DEVELOPER_TOOLS = /^devtools:/

const OPEN_TIMEOUT_MS = 60_000

export interface PageWatch {
  /** Resolves with the target of the page that opens at this address. */
  expect(url: string): Promise<string>
  /** A page is open, or will be. */
  hasPages(): boolean
  /** No further page will open. */
  fail(error: Error): void
}

/**
 * Knows the pages that the application has asked for, and closes every other one at once: whatever shortcut or menu of
 * the browser opened it, its window is none of ours.
 */
export function watchPages(root: Session, { isDevelopment }: { isDevelopment: boolean }): PageWatch {
  const expected = new Map<string, { resolve(targetId: string): void; reject(error: Error): void }>()
  const known = new Set<string>()

  function look({ type, targetId, url }: { type: string; targetId: string; url: string }): void {
    // The tools are a page only once their window stands.
    const isTool = DEVELOPER_TOOLS.test(url)
    if ((type !== 'page' && !isTool) || url === '' || known.has(targetId)) return
    if (PRINTING.test(url) || (isTool && isDevelopment)) return
    known.add(targetId)
    const request = expected.get(url)
    expected.delete(url)
    if (request) request.resolve(targetId)
    else root.send('Target.closeTarget', { targetId }).catch(() => {})
  }

  root.on('Target.targetCreated', ({ targetInfo }) => look(targetInfo))
  root.on('Target.targetInfoChanged', ({ targetInfo }) => look(targetInfo))
  root.on('Target.targetDestroyed', ({ targetId }) => void known.delete(targetId))

  return {
    expect(url) {
      const opened = Promise.withResolvers<string>()
      expected.set(url, opened)
      const timer = setTimeout(() => {
        expected.delete(url)
        opened.reject(new Error('浏览器没有打开窗口，请重试'))
      }, OPEN_TIMEOUT_MS)
      return opened.promise.finally(() => clearTimeout(timer))
    },
    hasPages: () => expected.size + known.size > 0,
    fail(error) {
      for (const request of expected.values()) request.reject(error)
      expected.clear()
    },
  }
}
