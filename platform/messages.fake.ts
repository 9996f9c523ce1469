import { createListeners, type Listeners } from './listeners.ts'
import type { Messages, RequestEvent, RequestHandler } from './messages.ts'
import type { AppWindow } from './windows.ts'

export interface FakeMessages extends Messages {
  /** The names of all handled requests, in the order of their registration. */
  requestNames(): string[]
  /** Sends a request as the page of this window does; rejects with what the handler throws. */
  call<Reply = unknown>(from: Caller, request: string, ...args: unknown[]): Promise<Reply>
  /** Sends a one-way message as the page of this window does. */
  tell(from: Caller, message: string, ...args: unknown[]): void
}

/** A window whose page asks, or a whole event for the odd cases: another frame, a destroyed sender. */
export type Caller = AppWindow | RequestEvent

export function createFakeMessages(): FakeMessages {
  const handlers = new Map<string, RequestHandler>()
  const listeners = new Map<string, Listeners<[RequestEvent, ...unknown[]]>>()

  return {
    handle(request, handler) {
      if (handlers.has(request)) throw new Error(`The request ${request} has a handler already`)
      handlers.set(request, handler)
    },
    onMessage(message, listener) {
      const own = listeners.get(message) ?? createListeners<[RequestEvent, ...unknown[]]>()
      listeners.set(message, own)
      return own.add(listener)
    },
    requestNames: () => [...handlers.keys()],
    async call<Reply>(from: Caller, request: string, ...args: unknown[]) {
      const handler = handlers.get(request)
      if (!handler) throw new Error(`No handler for the request ${request}`)
      return (await handler(toEvent(from), ...args)) as Reply
    },
    tell(from, message, ...args) {
      listeners.get(message)?.tell(toEvent(from), ...args)
    },
  }
}

function toEvent(from: Caller): RequestEvent {
  if ('sender' in from) return from
  return {
    sender: from.contents,
    window: from.isClosed() ? null : from,
    fromMainFrame: true,
    frameUrl: from.contents.url(),
  }
}
