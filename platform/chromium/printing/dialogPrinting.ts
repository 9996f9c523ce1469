import type { PrintAnswer, PrintOptions } from '../../windows.ts'
import type { Session } from '../browser/browserPipe.ts'
import { whenJobArrives } from './printQueue.ts'
import { printRules, withPrintRules } from './printRules.ts'

/**
 * Asks with the system's own dialog. The browser answers the same whether the user prints or cancels, but a long
 * document is seen being drawn for the printer, and may need a while to get there.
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
  const isPrinted = await whenJobArrives(latestJob, isDrawn ? 60_000 : 3000)
  return isPrinted ? { success: true } : { success: false, reason: '打印已取消' }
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
