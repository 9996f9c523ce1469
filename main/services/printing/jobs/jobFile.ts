import { closeSync, openSync, readFileSync, readSync, writeSync } from 'node:fs'
import { isRecord } from '../../../../shared/isRecord.ts'
import { parseJson } from '../../../../shared/parseJson.ts'
import { replaceFile } from '../../../files/replaceFile.ts'
import { retryWhileBusy } from '../../../files/retryWhileBusy.ts'
import type { PrintJob } from './printJob.ts'

// The desktop and every command line share these files without a lock. A long book makes one of many megabytes, and its
// time of last access is asked for and renewed ten times a second: that is done at the file's beginning alone.

const HEAD_BYTES = 4096
/** No printed text can match this: inside a text the quotes would be escaped. */
const ACCESS_TIME = /(?<=[{,]"lastAccessAt":)\d+(?=[,}])/
/** Windows bars a file for the moment in which another process replaces it. */
const BUSY_WAIT_MS = process.platform === 'win32' ? 2000 : 0

export function writeJobFile(filePath: string, job: PrintJob): void {
  // A window's number means nothing to another process.
  replaceFile(filePath, JSON.stringify({ ...job, previewWebContentsId: null }))
}

/** Undefined for a file that is gone or damaged. */
export function findStoredJob(filePath: string): PrintJob | undefined {
  try {
    const stored = parseJson(withOpenFile(filePath, 'r', (file) => readFileSync(file, 'utf8')))
    return isRecord(stored) ? (stored as unknown as PrintJob) : undefined
  } catch {
    return undefined
  }
}

/** Undefined for a file that is gone or damaged, null for one that names no time. */
export function readStoredAccessTime(filePath: string): number | null | undefined {
  try {
    const digits = withOpenFile(filePath, 'r', findAccessTime)?.[0]
    if (digits) return Number(digits)
  } catch {
    return undefined
  }
  const job = findStoredJob(filePath)
  return job && (typeof job.lastAccessAt === 'number' ? job.lastAccessAt : null)
}

/** Changes nothing else: what another process has stored meanwhile stays. False when the file is gone. */
export function writeStoredAccessTime(filePath: string, lastAccessAt: number): boolean {
  const digits = String(lastAccessAt)
  try {
    const isWritten = withOpenFile(filePath, 'r+', (file) => {
      const stored = findAccessTime(file)
      return stored?.[0].length === digits.length && writeSync(file, digits, stored.index) > 0
    })
    if (isWritten) return true
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return false
    throw error
  }
  const job = findStoredJob(filePath)
  if (job) writeJobFile(filePath, { ...job, lastAccessAt })
  return job !== undefined
}

function findAccessTime(file: number): RegExpExecArray | null {
  const head = Buffer.alloc(HEAD_BYTES)
  // One character for each byte, so that a place in the text is a place in the file.
  return ACCESS_TIME.exec(head.toString('latin1', 0, readSync(file, head, 0, HEAD_BYTES, 0)))
}

function withOpenFile<Result>(filePath: string, flags: 'r' | 'r+', use: (file: number) => Result): Result {
  const file = retryWhileBusy(
    BUSY_WAIT_MS,
    () => openSync(filePath, flags),
    (error) => (error as NodeJS.ErrnoException).code !== 'ENOENT',
  )
  try {
    return use(file)
  } finally {
    closeSync(file)
  }
}
