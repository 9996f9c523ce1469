import type { Session } from '../browser/browserPipe.ts'

/** The element over a page that holds a panel. */
export interface PanelFrame {
  remove(): Promise<void>
}

/** A page that does not answer by then hangs. */
const ANSWER_TIMEOUT_MS = 2000

/**
 * Lays a frame over the whole page. As a modal dialog it stands above everything of the page, keeps the page itself
 * out of reach, and gives the focus back to the element that had it. The page's own scripts never hold it.
 */
export async function addPanelFrame(
  session: Session,
  mainFrameId: string,
  address: string,
): Promise<PanelFrame> {
  const latest = Date.now() + ANSWER_TIMEOUT_MS
  const { executionContextId } = await inTime(
    session.send('Page.createIsolatedWorld', { frameId: mainFrameId, worldName: 'panels' }),
  )
  const { result } = await inTime(
    session.send('Runtime.callFunctionOn', {
      functionDeclaration: String(showPanelFrame),
      arguments: [{ value: address }, { value: latest }],
      executionContextId,
    }),
  )
  const { objectId } = result
  if (!objectId) throw new Error('The page answered too late')
  return {
    async remove() {
      const call = { functionDeclaration: String(hidePanelFrame), objectId }
      await session.send('Runtime.callFunctionOn', call).catch(() => {
        // The page has gone, and the frame with it.
      })
    },
  }
}

/** Runs in the page. One that hangs must not show a panel that its window has long since opened elsewhere. */
function showPanelFrame(address: string, latest: number): Element | null {
  if (Date.now() > latest) return null
  const dialog = document.createElement('dialog')
  dialog.setAttribute('closedby', 'none')
  dialog.style.cssText =
    'all:unset;position:fixed;inset:0;width:100vw;height:100vh;max-width:none;max-height:none;background:none'
  const frame = document.createElement('iframe')
  frame.style.cssText = 'display:block;width:100%;height:100%;border:0;color-scheme:light'
  frame.src = address
  dialog.append(frame)
  document.documentElement.append(dialog)
  dialog.showModal()
  frame.focus()
  return dialog
}

/** Runs in the page. The browser doesn't give the focus back to another panel beneath. */
function hidePanelFrame(this: HTMLDialogElement): void {
  this.close()
  this.remove()
  const remaining = document.querySelectorAll<HTMLElement>(':root > dialog > iframe')
  remaining[remaining.length - 1]?.focus()
}

function inTime<Value>(work: Promise<Value>): Promise<Value> {
  const late = Promise.withResolvers<never>()
  const timer = setTimeout(() => late.reject(new Error('The page does not answer')), ANSWER_TIMEOUT_MS)
  return Promise.race([work, late.promise]).finally(() => clearTimeout(timer))
}
