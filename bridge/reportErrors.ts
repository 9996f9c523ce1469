/*
 * Reports the page's uncaught errors and unhandled rejections through the port, one message for
 * each event; the listeners lean only on the two parameters and the page's globals, since the
 * source text runs there alone.
 */
import type { BridgePort } from '../shared/contracts/bridgePort.ts'
import type { RendererErrorReport } from '../shared/contracts/rendererErrorReport.ts'

/** Runs in the page: tells the main process of every error that no screen has caught. */
export function reportErrors(port: BridgePort, messageName: string): void {
  const send = (report: RendererErrorReport) => port.send(messageName, report)

  addEventListener('error', ({ message, error, filename, lineno, colno }) => {
    send({
      type: 'error',
      message,
      stack: error?.stack ?? null,
      filename: filename || null,
      lineno: lineno || null,
      colno: colno || null,
      href: location.href,
    })
  })

  addEventListener('unhandledrejection', ({ reason }) => {
    const isError = reason instanceof Error
    // A rejection with 'x' gives the text 'x'; one with undefined leaves `message` and `reason`
    // out.
    const text = isError ? reason.message : reason === undefined ? undefined : String(reason)
    send({
      type: 'unhandledrejection',
      ...(text !== undefined && { message: text, reason: text }),
      stack: (isError && reason.stack) || null,
      href: location.href,
    })
  })
}
