import type { PrintAnswer, PrintOptions } from '../../windows.ts'
import type { Session } from '../browser/browserPipe.ts'
import { awaitPrinter, whenJobArrives } from './printQueue.ts'
import { printRules, withPrintRules } from './printRules.ts'

/** Hundreds of drawn pages leave the browser within a second. Until they have, its end would lose them. */
const HANDOVER_MS = 5000

/**
 * Asks with the system's own dialog. The browser answers the same whether the user prints or cancels, but it draws the
 * page only for a print.
 */
export async function printWithDialog(
  session: Session,
  options: PrintOptions,
  latestJob: number,
): Promise<PrintAnswer> {
  const isDrawn = await withPrintRules(session, printRules(options), async () => {
    const expression = `(${askToPrint})()`
    const { result } = await session.send('Runtime.evaluate', {
      expression,
      awaitPromise: true,
      returnByValue: true,
    })
    return result.value as boolean
  })
  if (!isDrawn) {
    const isPrinted = await whenJobArrives(latestJob, 3000)
    return isPrinted ? { success: true } : { success: false, reason: '打印已取消' }
  }
  // On Windows even a print into a file goes through a printer's queue; elsewhere it passes none.
  if (process.platform === 'win32') return awaitPrinter(latestJob)
  await whenJobArrives(latestJob, HANDOVER_MS)
  return { success: true }
}

/** Runs in the page: it stands still while the dialog is open. */
async function askToPrint(): Promise<boolean> {
  const media = matchMedia('print')
  let isDrawn = false
  const look = () => {
    isDrawn ||= media.matches
  }
  media.addEventListener('change', look)
  window.print()
  await new Promise((resolve) => setTimeout(resolve))
  media.removeEventListener('change', look)
  return isDrawn
}
