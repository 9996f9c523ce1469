import type { Api } from '../../../shared/contracts/api.ts'
import { REQUEST_NAMES, type RequestName } from '../../../shared/contracts/ipc.ts'
import type { CloseAction } from '../../../shared/contracts/windowClose.ts'
import { setDesktopObjects } from './bridge.ts'

/** A reply, or the function that works it out from the arguments. What it throws rejects the request. */
type Replies = Partial<Record<RequestName, unknown>>

export interface ScriptedDesktop {
  /** Every request in its order: name and arguments. */
  sent: [request: RequestName, ...args: unknown[]][]
  /** The answers to the question whether the window may close. */
  answers: [id: number, action: CloseAction][]
  askToClose(id: number | null): void
}

/** Puts a scripted main process behind the screens. A request without a reply is refused. */
export function scriptDesktop(replies: Replies): ScriptedDesktop {
  const listeners = new Set<(id: number | null) => void>()
  const desktop: ScriptedDesktop = {
    sent: [],
    answers: [],
    askToClose: (id) => {
      for (const show of listeners) show(id)
    },
  }
  const api: Record<string, Record<string, (...args: unknown[]) => Promise<unknown>>> = {}
  for (const name of REQUEST_NAMES) {
    const [group, operation] = name.split(':') as [string, string]
    api[group] ??= {}
    api[group][operation] = async (...args) => {
      desktop.sent.push([name, ...args])
      if (!(name in replies)) throw new Error(`No reply to ${name}`)
      const reply = replies[name]
      return structuredClone(typeof reply === 'function' ? await reply(...args) : reply)
    }
  }
  setDesktopObjects({
    versions: {},
    api: api as unknown as Api,
    closeGuard: {
      onRequest: (show) => {
        listeners.add(show)
        return () => listeners.delete(show)
      },
      reply: (id, action) => desktop.answers.push([id, action]),
    },
  })
  return desktop
}
