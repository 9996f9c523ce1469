/** Main process to window: a question id, or null when the main process withdraws its question. */
export const CLOSE_REQUEST_MESSAGE = 'window-close:request'
/** Window to main process: the question id and a `CloseAction`. */
export const CLOSE_REPLY_MESSAGE = 'window-close:reply'

/** `shown`: the confirmation is on screen; `cancel`: keep the window; `confirm`: close it. */
export type CloseAction = 'shown' | 'cancel' | 'confirm'
