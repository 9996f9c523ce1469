/** What a command tells the desktop, inside whose process it runs, to do when the command line has ended. */
export interface EmbeddedCliState {
  /** Stay until the windows that the command opened are closed. */
  keepAliveUntilWindowClose: boolean
  relaunchRequested: boolean
}

let state: EmbeddedCliState = { keepAliveUntilWindowClose: false, relaunchRequested: false }

export function requestEmbeddedCliKeepAlive(): void {
  state.keepAliveUntilWindowClose = true
}

export function requestEmbeddedCliRelaunch(): void {
  state.relaunchRequested = true
}

/** Hands the requests over and forgets them. */
export function consumeEmbeddedCliState(): EmbeddedCliState {
  const consumed = state
  state = { keepAliveUntilWindowClose: false, relaunchRequested: false }
  return consumed
}
