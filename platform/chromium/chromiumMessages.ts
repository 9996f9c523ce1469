import { createListeners, type Listeners } from '../listeners.ts'
import type { Messages, RequestEvent, RequestHandler } from '../messages.ts'
import type { MainMessage, PageMessage } from './page/pageScripts.ts'

export interface SaidByPage {
  event: RequestEvent
  message: PageMessage
  answer(message: MainMessage): void
  /** Whether the page's window has this request or message at all. */
  isOffered(name: string): boolean
  /** What the page is told of a request that nobody answers. */
  unansweredText?: string
}

export interface ChromiumMessages extends Messages {
  /** Takes what a page has said; a request is answered once its handler has ended. */
  receive(said: SaidByPage): void
}

export function createChromiumMessages(): ChromiumMessages {
  const handlers = new Map<string, RequestHandler>()
  const listeners = new Map<string, Listeners<[RequestEvent, ...unknown[]]>>()

  async function runHandler(
    { event, isOffered, unansweredText = '此窗口不能执行该操作' }: SaidByPage,
    id: number,
    name: string,
    args: unknown[],
  ): Promise<MainMessage> {
    try {
      const handler = handlers.get(name)
      if (!handler || !isOffered(name)) throw new Error(unansweredText)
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
    async receive(said) {
      const { event, message, answer, isOffered } = said
      if (message[0] === 'message') {
        if (isOffered(message[1])) listeners.get(message[1])?.tell(event, ...message[2])
        return
      }
      const [, id, name, args] = message
      const reply = await runHandler(said, id, name, args)
      try {
        answer(reply)
      } catch (error) {
        // A reply that no message can hold must not leave the page waiting.
        answer(['refusal', id, (error as Error).message])
      }
    },
  }
}
