import { execFile } from 'node:child_process'
import { setTimeout as wait } from 'node:timers/promises'
import { promisify } from 'node:util'
import type { PrintAnswer } from '../../windows.ts'

export interface PrintQueue {
  printers: string[]
  /** Grows with every job that a printer takes, whatever becomes of the job. */
  latestJob: number
}

/** Looks at the system's printers: the browser doesn't tell whether a job has reached one. */
export async function readPrintQueue(): Promise<PrintQueue> {
  if (process.platform === 'win32') {
    const [latestJob, ...printers] = await listLines('powershell.exe', [
      '-NoProfile',
      '-Command',
      WINDOWS_QUEUE,
    ])
    return { printers, latestJob: Number(latestJob) }
  }
  const [printers, jobs] = await Promise.all([
    listLines('lpstat', ['-e']),
    listLines('lpstat', ['-W', 'all', '-o']),
  ])
  // Old jobs are forgotten, so their number tells nothing. A line begins with the printer's name and the job's number.
  const numbers = jobs.map((job) => Number(/^\S*-(\d+)\s/.exec(job)?.[1] ?? 0))
  return { printers, latestJob: numbers.reduce((latest, one) => Math.max(latest, one), 0) }
}

const WINDOWS_QUEUE = `
  [Console]::OutputEncoding = [Text.Encoding]::UTF8
  $total = Get-CimInstance Win32_PerfRawData_Spooler_PrintQueue -Filter "Name='_Total'"
  [int]($total.Jobs + $total.TotalJobsPrinted)
  (Get-CimInstance Win32_Printer).Name`

/** A system without a printing service has no printers. */
async function listLines(program: string, args: string[]): Promise<string[]> {
  const output = await promisify(execFile)(program, args, {
    windowsHide: true,
    maxBuffer: 64 * 1024 ** 2,
  }).catch(() => ({ stdout: '' }))
  return output.stdout
    .split('\n')
    .map((line) => line.trim())
    .filter((line) => line !== '')
}

/** The answer for pages that must reach a printer's queue, which a long document may need a while for. */
export async function awaitPrinter(latestJob: number): Promise<PrintAnswer> {
  const isPrinted = await whenJobArrives(latestJob, 60_000)
  return isPrinted ? { success: true } : { success: false, reason: '打印机没有收到任务' }
}

/** Waits for a job that comes after this one. */
export async function whenJobArrives(latestJob: number, waitMs: number): Promise<boolean> {
  const latest = performance.now() + waitMs
  do {
    if ((await readPrintQueue()).latestJob > latestJob) return true
    await wait(150)
  } while (performance.now() < latest)
  return false
}
