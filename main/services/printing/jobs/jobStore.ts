import { existsSync, readdirSync, rmSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { refusal } from '../../../runtime/commandError.ts'
import type { UserData } from '../../../runtime/runtimeContext.ts'
import { closePreviewWindow, getPreviewWindow } from '../windows/trackedPreviews.ts'
import { findStoredJob, readStoredAccessTime, writeJobFile, writeStoredAccessTime } from './jobFile.ts'
import type { PrintJob } from './printJob.ts'

export const PRINT_JOB_TTL_MS = 12 * 60 * 60 * 1000

/** By the paths of their files. Everybody gets the same record, so that after a wait a job is known by its identity. */
const printJobs = new Map<string, PrintJob>()

export function getPrintJobDirectory({ userDataPath }: UserData): string {
  return join(userDataPath, 'print-jobs')
}

export function getPrintJobFilePath(runtime: UserData, jobId: string): string {
  if (!/^[a-zA-Z0-9_-]{1,128}$/.test(jobId)) throw refusal('INVALID_ARGUMENT', '打印任务标识无效')
  return join(getPrintJobDirectory(runtime), `${jobId}.json`)
}

/** The record takes the changes only once they are stored. */
export function savePrintJob(runtime: UserData, job: PrintJob, changes: Partial<PrintJob> = {}): void {
  const filePath = getPrintJobFilePath(runtime, job.id)
  writeJobFile(filePath, { ...job, ...changes })
  printJobs.set(filePath, Object.assign(job, changes))
}

/** The file decides whether a job exists; it is read only once. */
export function loadPrintJob(runtime: UserData, jobId: string): PrintJob | undefined {
  const filePath = getPrintJobFilePath(runtime, jobId)
  const job = existsSync(filePath) ? (printJobs.get(filePath) ?? findStoredJob(filePath)) : undefined
  if (job) printJobs.set(filePath, Object.assign(job, { id: jobId }))
  else printJobs.delete(filePath)
  return job
}

/** Starts the job's lifetime anew. False when another process has just removed it. */
export function touchPrintJob(runtime: UserData, job: PrintJob): boolean {
  job.lastAccessAt = Date.now()
  return writeStoredAccessTime(getPrintJobFilePath(runtime, job.id), job.lastAccessAt)
}

/** A job's preview window closes with it. */
export function deletePrintJob(runtime: UserData, jobId: string): void {
  removeJob(getPrintJobFilePath(runtime, jobId))
}

/** Removes the jobs that no process has used for their lifetime, and damaged files. One on the screen is in use. */
export function pruneExpiredPrintJobs(runtime: UserData, now = Date.now()): void {
  const isOld = (time: number) => now - time > PRINT_JOB_TTL_MS
  for (const [filePath, job] of printJobs)
    if (isOld(job.lastAccessAt) && !getPreviewWindow(job) && !existsSync(filePath)) removeJob(filePath)

  const folder = getPrintJobDirectory(runtime)
  for (const entry of existsSync(folder) ? readdirSync(folder, { withFileTypes: true }) : []) {
    const filePath = join(folder, entry.name)
    try {
      if (entry.isFile() && isWaste(filePath, isOld)) removeJob(filePath)
    } catch {
      // Another process was quicker, or holds the file: the next look removes it.
    }
  }
}

function isWaste(filePath: string, isOld: (time: number) => boolean): boolean {
  // Left by a process that was killed while it wrote.
  if (/\.json\.\w+\.tmp$/.test(filePath)) return isOld(statSync(filePath).mtimeMs)
  if (!filePath.endsWith('.json')) return false
  const storedTime = readStoredAccessTime(filePath)
  if (storedTime === undefined) return true
  const job = printJobs.get(filePath)
  if (storedTime === null || (job && getPreviewWindow(job))) return false
  return isOld(Math.max(storedTime, job?.lastAccessAt ?? storedTime))
}

function removeJob(filePath: string): void {
  const job = printJobs.get(filePath)
  printJobs.delete(filePath)
  if (job) closePreviewWindow(job)
  rmSync(filePath, { force: true })
}
