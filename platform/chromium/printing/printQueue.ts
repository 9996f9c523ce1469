import { execFile } from 'node:child_process'
import { setTimeout as wait } from 'node:timers/promises'
import { promisify } from 'node:util'

export interface PrintQueue {
  printers: string[]
  /** All jobs that the printers have taken so far, the finished ones too. */
  jobCount: number
}

/** Looks at the system's printers: the browser doesn't tell whether a job has reached one. */
export async function readPrintQueue(): Promise<PrintQueue> {
  if (process.platform === 'win32') {
    const [jobCount, ...printers] = await listLines('powershell.exe', [
      '-NoProfile',
      '-Command',
      WINDOWS_QUEUE,
    ])
    return { printers, jobCount: Number(jobCount) }
  }
  const [printers, jobs] = await Promise.all([
    listLines('lpstat', ['-e']),
    listLines('lpstat', ['-W', 'all', '-o']),
  ])
  return { printers, jobCount: jobs.length }
}

const WINDOWS_QUEUE = `
  [Console]::OutputEncoding = [Text.Encoding]::UTF8
  $total = Get-CimInstance Win32_PerfRawData_Spooler_PrintQueue -Filter "Name='_Total'"
  $total.Jobs + $total.TotalJobsPrinted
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

/** Waits for a job to reach a printer's queue that held `jobCount` before. */
export async function whenJobArrives(jobCount: number, waitMs: number): Promise<boolean> {
  const latest = Date.now() + waitMs
  do {
    if ((await readPrintQueue()).jobCount > jobCount) return true
    await wait(150)
  } while (Date.now() < latest)
  return false
}
