import type { Session } from '../browser/browserPipe.ts'
import { decodeMessage, encodeMessage } from './messageText.ts'
import { isWorthPacking, LONGEST_PLAIN_TEXT, packText, splitText, unpackText } from './packedText.ts'
import { BINDING, type MainMessage, type PageMessage, RECEIVER } from './pageScripts.ts'

export interface Frame {
  isMain: boolean
  url: string
}

/** The frames of one page as the browser itself reports them, and the messages that they exchange with us. */
export interface PageLink {
  /** The address at which the page's main frame stands. */
  mainUrl(): string
  /** Says something to the page that is loaded now; a page that has gone hears nothing. */
  say(message: MainMessage): void
  onMessage(
    listener: (message: PageMessage, frame: Frame, answer: (message: MainMessage) => void) => void,
  ): void
}

/** `mainFrameId` is the target's id: the browser uses one name for both. */
export function linkPage(session: Session, mainFrameId: string): PageLink {
  const urls = new Map<string, string>()
  const frameOfContext = new Map<number, string>()
  let mainContextId: number | undefined

  session.on(
    'Page.frameNavigated',
    ({ frame }) => void urls.set(frame.id, frame.url + (frame.urlFragment ?? '')),
  )
  session.on('Page.navigatedWithinDocument', ({ frameId, url }) => void urls.set(frameId, url))
  session.on('Page.frameDetached', ({ frameId }) => void urls.delete(frameId))
  session.on('Runtime.executionContextsCleared', () => frameOfContext.clear())
  session.on('Runtime.executionContextDestroyed', ({ executionContextId }) => {
    frameOfContext.delete(executionContextId)
  })
  session.on('Runtime.executionContextCreated', ({ context }) => {
    const { frameId, isDefault } = context.auxData as { frameId: string; isDefault: boolean }
    frameOfContext.set(context.id, frameId)
    if (frameId !== mainFrameId || !isDefault) return
    mainContextId = context.id
    // The browser asks a page before it closes it only when somebody has touched the page since it loaded.
    const touch = { expression: '0', contextId: context.id, userGesture: true }
    session.send('Runtime.evaluate', touch).catch(ignore)
  })

  function sayTo(contextId: number, message: MainMessage): void {
    const call = (functionDeclaration: string, ...values: unknown[]) =>
      session
        .send('Runtime.callFunctionOn', {
          functionDeclaration,
          arguments: values.map((value) => ({ value })),
          executionContextId: contextId,
        })
        .catch(ignore)
    const text = encodeMessage(message)
    if (text.length <= LONGEST_PLAIN_TEXT) {
      call(`function (text) { globalThis.${RECEIVER}?.(text) }`, text)
      return
    }
    // All pieces of a text are on their way before another one's first.
    const sayInPieces = (whole: string, isPacked: boolean) => {
      const pieces = splitText(whole)
      for (const [index, piece] of pieces.entries())
        call(RECEIVE_PIECE, piece, index === pieces.length - 1, isPacked)
    }
    if (isWorthPacking(text)) packText(text).then((packed) => sayInPieces(packed, true))
    else sayInPieces(text, false)
  }

  return {
    mainUrl: () => urls.get(mainFrameId) ?? 'about:blank',
    say: (message) => void (mainContextId !== undefined && sayTo(mainContextId, message)),
    onMessage(listener) {
      session.on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
        const frameId = frameOfContext.get(executionContextId)
        const message = name === BINDING && readMessage(payload)
        if (!message || frameId === undefined) return
        const frame = { isMain: frameId === mainFrameId, url: urls.get(frameId) ?? '' }
        listener(message, frame, (answer) => sayTo(executionContextId, answer))
      })
    },
  }
}

/** The page's scripts can change what the bridge says: only what has the form of a message is one. */
function readMessage(text: string): PageMessage | undefined {
  try {
    const message = decodeMessage(text)
    const [kind, ...rest] = message
    const [id, name, args] = kind === 'request' ? rest : [0, ...rest]
    const isMessage = kind === 'request' || kind === 'message'
    const isWhole = typeof id === 'number' && typeof name === 'string' && Array.isArray(args)
    return isMessage && isWhole ? (message as unknown as PageMessage) : undefined
  } catch {
    return undefined
  }
}

/** Runs in the page. */
const RECEIVE_PIECE = `function (piece, isLast, isPacked) {
  const receive = globalThis.${RECEIVER}
  if (!receive) return
  receive.pieces = (receive.pieces ?? '') + piece
  if (!isLast) return
  const whole = receive.pieces
  receive.pieces = ''
  if (isPacked) (${unpackText})(whole).then(receive)
  else receive(whole)
}`

/** The page went away in the meantime. */
function ignore(): void {}
