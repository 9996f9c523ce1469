/*
 * Checks that a printer is there and picks the way to print. The queue is read before anything is
 * printed, because the dialog and the separate browser recognise their job by a number above
 * `latestJob`. `printSilently` needs no such number, as the exit code of `lp` tells the outcome.
 */
import type { AppWindow, PrintAnswer, PrintOptions } from '../../windows.ts'
import type { Engine } from '../engine.ts'
import { printWithDialog } from './dialogPrinting.ts'
import { printInOwnBrowser } from './kioskPrinting.ts'
import { readPrintQueue } from './printQueue.ts'
import { printSilently } from './silentPrinting.ts'

/** Prints the window's page. Whatever goes wrong is an answer. */
export async function printWindow(
  engine: Engine,
  window: AppWindow,
  options: PrintOptions,
): Promise<PrintAnswer> {
  try {
    const { printers, latestJob } = await readPrintQueue()
    const { deviceName } = options
    if (printers.length === 0) return { success: false, reason: '没有可用的打印机' }
    if (deviceName && !printers.includes(deviceName)) {
      return { success: false, reason: `找不到打印机：${deviceName}` }
    }
    const session = await engine.sessionOf(window)
    // Each `return await` matters: without it a rejection would pass by the `catch` and reach the
    // caller as an error instead of an answer.
    if (!options.silent) return await printWithDialog(session, options, latestJob)
    if (process.platform === 'win32') return await printInOwnBrowser(engine, session, options, latestJob)
    return await printSilently(session, options)
  } catch (error) {
    return { success: false, reason: error instanceof Error ? error.message : String(error) }
  }
}
