import type { Api } from '../shared/contracts/api.ts'
import type { BridgePort } from '../shared/contracts/bridgePort.ts'
import { RENDERER_ERROR_MESSAGE, REQUESTS } from '../shared/contracts/ipc.ts'
import {
  CLOSE_REPLY_MESSAGE,
  CLOSE_REQUEST_MESSAGE,
  type CloseAction,
} from '../shared/contracts/windowClose.ts'
import { buildApi } from './buildApi.ts'
import { offerObjects } from './offerObjects.ts'
import { reportErrors } from './reportErrors.ts'

/** How the main process asks whether the window may close, and hears the answer. */
export interface CloseGuard {
  /** Calls `show` with the id of every question, and with null when it is withdrawn. Returns the way to stop. */
  onRequest(show: (id: number | null) => void): () => void
  reply(id: number, action: CloseAction): void
}

/** What the main window's page finds on its global object. */
export interface MainWindowObjects {
  versions: Readonly<Record<string, string>>
  api: Api
  closeGuard: CloseGuard
}

/** Runs in the page from its own source text: each function uses only what it is handed. */
export const mainBridgeScript = `(port) => {
  (${reportErrors})(port, '${RENDERER_ERROR_MESSAGE}');
  (${offerObjects})({
    versions: () => ({ ...port.versions }),
    api: () => (${buildApi})(port, ${JSON.stringify(REQUESTS)}),
    closeGuard: () => (${buildCloseGuard})(port, '${CLOSE_REQUEST_MESSAGE}', '${CLOSE_REPLY_MESSAGE}'),
  })
}`

function buildCloseGuard(port: BridgePort, requestMessage: string, replyMessage: string): CloseGuard {
  return {
    onRequest: (show) => port.onMessage(requestMessage, (id) => show(id as number | null)),
    reply: (id, action) => port.send(replyMessage, id, action),
  }
}
