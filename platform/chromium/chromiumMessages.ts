import { createListeners, type Listeners } from '../listeners.ts'
import type { Messages, RequestEvent, RequestHandler } from '../messages.ts'
import type { MainMessage, PageMessage } from './page/pageScripts.ts'

export interface ChromiumMessages extends Messages {
  /** Takes what a page has said; a request is answered once its handler has ended. */
  receive(event: RequestEvent, message: PageMessage, answer: (message: MainMessage) => void): void
}

export function createChromiumMessages(): ChromiumMessages {
  const handlers = new Map<string, RequestHandler>()
  const listeners = new Map<string, Listeners<[RequestEvent, ...unknown[]]>>()

  async function runHandler(
    event: RequestEvent,
    id: number,
    name: string,
    args: unknown[],
  ): Promise<MainMessage> {
    try {
      const handler = handlers.get(name)
      if (!handler) throw new Error(`当前运行方式不支持此操作（${name}）`)
      return ['reply', id, await handler(event, ...args)]
    } catch (error) {
      return ['refusal', id, error instanceof Error ? error.message : String(error)]
    }
  }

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
    async receive(event, message, answer) {
      if (message[0] === 'message') {
        listeners.get(message[1])?.tell(event, ...message[2])
        return
      }
      const [, id, name, args] = message
      const reply = await runHandler(event, id, name, args)
      try {
        answer(reply)
      } catch (error) {
        // A reply that no message can hold must not leave the page waiting.
        answer(['refusal', id, (error as Error).message])
      }
    },
  }
}
