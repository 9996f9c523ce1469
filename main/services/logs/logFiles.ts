import { appendFileSync, existsSync, readdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { ensureDirectory } from '../../files/fileIntegrity.ts'
import { formatLocalDate } from '../../runtime/localTime.ts'
import { resolveDiagnosticsLogDirectory } from './diagnosticsLogPath.ts'

type LogKind = 'runtime' | 'error'

const LOG_FILE_NAME = /^(?:runtime|error)-(\d{4}-\d{2}-\d{2})\.jsonl$/i

/** Appends the record as one line to the day's file. The day's first throws out the files that have had their month. */
export function appendLogRecord(baseDir: string, kind: LogKind, record: object, now: Date): string {
  const directory = resolveDiagnosticsLogDirectory(baseDir)
  ensureDirectory(directory)
  const filePath = join(directory, logFileName(kind, now))
  // A listing at every record would cost each request more, the more there is in the folder.
  if (!existsSync(filePath)) pruneExpiredDiagnosticsLogs(directory, now)
  appendFileSync(filePath, `${JSON.stringify(record)}\n`)
  return filePath
}

export function getLogFilePath(baseDir: string, kind: LogKind, now: Date): string {
  return join(resolveDiagnosticsLogDirectory(baseDir), logFileName(kind, now))
}

/** The names of all log files in the folder; nothing else there is ever touched. */
export function listLogFileNames(directory: string): string[] {
  if (!existsSync(directory)) return []
  return readdirSync(directory)
    .filter((name) => LOG_FILE_NAME.test(name))
    .sort((a, b) => a.localeCompare(b))
}

export function pruneExpiredDiagnosticsLogs(directory: string, now = new Date()): string[] {
  const oldestDay = formatLocalDate(sameDayLastMonth(now))
  return listLogFileNames(directory)
    .filter((name) => LOG_FILE_NAME.exec(name)![1]! < oldestDay)
    .map((name) => join(directory, name))
    .filter(removeIfPossible)
}

function logFileName(kind: LogKind, now: Date): string {
  return `${kind}-${formatLocalDate(now)}.jsonl`
}

/** The last day of a shorter month stands for the days that it lacks. */
function sameDayLastMonth(now: Date): Date {
  const lastDay = new Date(now.getFullYear(), now.getMonth(), 0).getDate()
  return new Date(now.getFullYear(), now.getMonth() - 1, Math.min(now.getDate(), lastDay))
}

/** An old file that somebody has open just now must not keep new records from being written. */
function removeIfPossible(path: string): boolean {
  try {
    rmSync(path)
    return true
  } catch {
    return false
  }
}
