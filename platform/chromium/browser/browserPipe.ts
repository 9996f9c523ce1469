import type { Readable, Writable } from 'node:stream'
import type { CDPEvents, CDPSession } from 'puppeteer-core'
import { createListeners, type Listeners } from '../../listeners.ts'

/** One line to the browser as a whole, or to one of its pages, in the words of its debugging protocol. */
export interface Session {
  send: CDPSession['send']
  /** Gives back the end of the subscription. */
  on<Event extends keyof CDPEvents>(event: Event, listener: (payload: CDPEvents[Event]) => void): () => void
}

export interface BrowserPipe {
  readonly root: Session
  /** The line that an attached target was given. */
  session(sessionId: string): Session
  /** A way for a second user of the same browser, who follows its pages in a session of its own. */
  share(): Promise<SharedPipe>
}

export interface SharedPipe {
  send(message: string): void
  close(): void
  onmessage?: (message: string) => void
  onclose?: () => void
}

interface Message {
  id?: number
  sessionId?: string
  method?: string
  params?: unknown
  result?: unknown
  error?: { message: string }
}

interface PendingCommand {
  sessionId: string | undefined
  resolve(result: unknown): void
  reject(error: Error): void
}

/** Numbers of our own commands start above those that a second user of the pipe ever reaches. */
const FIRST_ID = 1_000_000_000

/**
 * Speaks to a browser over its debugging pipe: JSON texts, each ended by a zero byte. Every open command rejects when
 * the browser goes.
 */
export function openBrowserPipe(toBrowser: Writable, fromBrowser: Readable): BrowserPipe {
  const pending = new Map<number, PendingCommand>()
  const events = new Map<string | undefined, Map<string, Listeners<[unknown]>>>()
  const shared = new Map<string, SharedPipe>()
  let nextId = FIRST_ID
  let isOpen = true

  const write = (text: string) => void (isOpen && toBrowser.write(`${text}\0`))

  function receive(text: string): void {
    const message = JSON.parse(text) as Message
    if (message.id === undefined || message.id < FIRST_ID) passOn(message)
    if (message.id === undefined) {
      events.get(message.sessionId)?.get(message.method!)?.tell(message.params)
      if (message.method === 'Target.detachedFromTarget')
        endSession((message.params as { sessionId: string }).sessionId)
      return
    }
    const command = pending.get(message.id)
    pending.delete(message.id)
    if (message.error) command?.reject(new Error(message.error.message))
    else command?.resolve(message.result)
  }

  /** To its second user the browser's own session goes without a name. */
  function passOn(message: Message): void {
    for (const [sessionId, user] of shared) {
      const own = message.sessionId === sessionId ? { ...message, sessionId: undefined } : message
      if (own.sessionId !== undefined || own !== message) user.onmessage?.(JSON.stringify(own))
    }
  }

  /** A page that has gone answers nothing more. */
  function endSession(sessionId: string): void {
    events.delete(sessionId)
    for (const [id, command] of pending) {
      if (command.sessionId !== sessionId) continue
      pending.delete(id)
      command.reject(new Error('页面已关闭'))
    }
  }

  function end(): void {
    if (!isOpen) return
    isOpen = false
    for (const command of pending.values()) command.reject(new Error('浏览器已退出'))
    pending.clear()
    for (const user of shared.values()) user.onclose?.()
  }

  readTexts(fromBrowser, receive)
  fromBrowser.once('close', end)
  fromBrowser.on('error', end)
  toBrowser.on('error', end)

  function session(sessionId?: string): Session {
    return {
      send: ((method: string, params?: unknown) => {
        if (!isOpen) return Promise.reject(new Error('浏览器已退出'))
        const id = nextId++
        const answer = Promise.withResolvers<unknown>()
        pending.set(id, { sessionId, resolve: answer.resolve, reject: answer.reject })
        write(JSON.stringify({ id, method, params, sessionId }))
        return answer.promise
      }) as CDPSession['send'],
      on(event, listener) {
        const own = events.get(sessionId) ?? new Map<string, Listeners<[unknown]>>()
        events.set(sessionId, own)
        const listeners = own.get(event) ?? createListeners<[unknown]>()
        own.set(event, listeners)
        return listeners.add(listener as (payload: unknown) => void)
      },
    }
  }

  return {
    root: session(),
    session,
    async share() {
      const { sessionId } = await session().send('Target.attachToBrowserTarget')
      const user: SharedPipe = {
        send: (text) => write(JSON.stringify({ sessionId, ...(JSON.parse(text) as Message) })),
        close: () => void shared.delete(sessionId),
      }
      shared.set(sessionId, user)
      return user
    },
  }
}

function readTexts(stream: Readable, receive: (text: string) => void): void {
  let parts: Buffer[] = []
  stream.on('data', (chunk: Buffer) => {
    let start = 0
    for (let end = chunk.indexOf(0); end !== -1; end = chunk.indexOf(0, start)) {
      const text = Buffer.concat([...parts, chunk.subarray(start, end)]).toString()
      parts = []
      start = end + 1
      try {
        receive(text)
      } catch (error) {
        // A listener's fault is reported as any other, and costs no later message.
        queueMicrotask(() => {
          throw error
        })
      }
    }
    if (start < chunk.length) parts.push(chunk.subarray(start))
  })
}
