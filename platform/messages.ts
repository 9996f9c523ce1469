import type { AppWindow, WindowContents } from './windows.ts'

/** Who asks: the page, its window while that exists, and the frame that sent the message. */
export interface RequestEvent {
  sender: WindowContents
  window: AppWindow | null
  fromMainFrame: boolean
  frameUrl: string
}

export type RequestHandler = (event: RequestEvent, ...args: unknown[]) => unknown

/**
 * Messages between the pages and the main process. Arguments and replies pass unchanged; what a handler throws
 * rejects the page's call with exactly its message; a request without a handler fails at once.
 */
export interface Messages {
  /** Registers the one handler of a request; a second one for the same name is a bug and throws. */
  handle(request: string, handler: RequestHandler): void
  /** Listens to a one-way message from any page; gives back the end of the subscription. */
  onMessage(message: string, listener: (event: RequestEvent, ...args: unknown[]) => void): () => void
}
