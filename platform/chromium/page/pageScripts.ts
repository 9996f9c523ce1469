import type { BridgePort } from '../../../shared/contracts/bridgePort.ts'
import { decodeMessage, encodeMessage } from './messageText.ts'
import { guardPage } from './pageGuard.ts'

/** The browser's own way from a page to us; the bridge takes it away before the page's scripts run. */
export const BINDING = '__platformPost'
/** Where the main process finds the bridge. */
export const RECEIVER = '__platformReceive'

/** What a page says: a request with its number, or a one-way message. */
export type PageMessage =
  ['request', id: number, name: string, args: unknown[]] | ['message', name: string, args: unknown[]]

/** What the main process says: the end of a request, or a one-way message. */
export type MainMessage =
  | ['reply', id: number, value: unknown]
  | ['refusal', id: number, message: string]
  | ['message', name: string, args: unknown[]]

/** A bridge is an expression: a function that takes the port and offers the page what it may use. */
export function buildBridgeScript(bridge: string, versions: Record<string, string>): string {
  return `(() => {
    const post = globalThis.${BINDING}
    delete globalThis.${BINDING}
    if (!post || window !== window.top) return
    const { port, receive } = (${openPort})(post, ${encodeMessage}, ${decodeMessage}, ${JSON.stringify(versions)})
    Object.defineProperty(globalThis, '${RECEIVER}', { value: receive })
    ;(${bridge})(port)
  })()`
}

export function buildGuardScript(options: Parameters<typeof guardPage>[0]): string {
  return `(${guardPage})(${JSON.stringify(options)})`
}

/** Runs in the page, from its own source. */
function openPort(
  post: (text: string) => void,
  encode: (message: unknown[]) => string,
  decode: (text: string) => unknown[],
  versions: Record<string, string>,
): { port: BridgePort; receive(text: string): void } {
  const requests = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>()
  const listeners = new Map<string, Set<(...args: unknown[]) => void>>()
  let lastId = 0
  const say = (message: PageMessage) => post(encode(message))

  return {
    port: {
      versions,
      request: (name, args) =>
        new Promise((resolve, reject) => {
          const id = ++lastId
          say(['request', id, name, args])
          requests.set(id, { resolve, reject })
        }),
      send: (name, ...args) => say(['message', name, args]),
      onMessage(name, listener) {
        const own = listeners.get(name) ?? new Set()
        listeners.set(name, own.add(listener))
        return () => void own.delete(listener)
      },
    },
    receive(text) {
      const message = decode(text) as MainMessage
      if (message[0] === 'message') {
        for (const listener of [...(listeners.get(message[1]) ?? [])]) listener(...message[2])
        return
      }
      const request = requests.get(message[1])
      requests.delete(message[1])
      if (message[0] === 'reply') request?.resolve(message[2])
      else request?.reject(new Error(message[2]))
    },
  }
}
