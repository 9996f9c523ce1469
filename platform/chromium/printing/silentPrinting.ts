import { spawn } from 'node:child_process'
import { text } from 'node:stream/consumers'
import type { PrintAnswer, PrintOptions } from '../../windows.ts'
import type { Session } from '../browser/browserPipe.ts'
import { renderPdf } from './renderPdf.ts'

/** Hands the page as a PDF to the printing system, which says whether the printer's queue has taken it. */
export async function printSilently(session: Session, options: PrintOptions): Promise<PrintAnswer> {
  const pdf = await renderPdf(session, options)
  const { result } = await session.send('Runtime.evaluate', { expression: 'document.title' })
  const printer = options.deviceName ? ['-d', options.deviceName] : []
  const child = spawn('lp', [...printer, '-t', result.value || 'PDF', '-o', 'media=A4'], {
    env: { ...process.env, LC_ALL: 'C.UTF-8' },
    stdio: ['pipe', 'ignore', 'pipe'],
  })
  const exited = new Promise<number | null>((resolve, reject) => {
    child.once('error', reject)
    child.once('close', resolve)
  })
  // A refusal ends the program before it has read everything; its own words say why.
  child.stdin.on('error', () => {})
  child.stdin.end(pdf)
  const [code, words] = await Promise.all([exited, text(child.stderr)])
  if (code === 0) return { success: true }
  const hasNoDefault = /no default destination/i.test(words)
  return {
    success: false,
    reason: hasNoDefault ? '没有默认打印机，请先在系统中设置' : `打印机没有接受任务：${words.trim()}`,
  }
}
