/*
 * Shapes error records and hands them to the shared log writer, which appends each as a JSON line
 * to the error file of the day. Reports from a page are first turned into the common record and
 * then take the same path.
 */
import type { RendererErrorReport } from '../../../shared/contracts/rendererErrorReport.ts'
import { formatLocalDateTime } from '../../runtime/localTime.ts'
import { appendLogRecord, getLogFilePath } from './logFiles.ts'

export interface ErrorLogRecord {
  timestamp?: string
  source: 'process' | 'system' | 'renderer'
  event: string
  context?: Record<string, unknown>
  errorMessage?: string
  errorStack?: string | null
}

/** Appends a record to the day's error log and returns the file. */
export function writeErrorLog(baseDir: string, entry: ErrorLogRecord, now = new Date()): string {
  // JSON leaves out an undefined context or message, whereas a missing stack is written as null.
  // The same `now` dates the record and picks the file.
  const record: ErrorLogRecord = {
    timestamp: entry.timestamp ?? formatLocalDateTime(now),
    source: entry.source,
    event: entry.event,
    context: entry.context,
    errorMessage: entry.errorMessage,
    errorStack: entry.errorStack ?? null,
  }
  return appendLogRecord(baseDir, 'error', record, now)
}

export function getErrorLogFilePath(baseDir: string, now = new Date()): string {
  return getLogFilePath(baseDir, 'error', now)
}

export function writeRendererErrorLog(
  baseDir: string,
  report: RendererErrorReport,
  now = new Date(),
): string {
  // Absent positions become null so that their keys stay in the record. A blank message gives way
  // to the reason: ' ' with ' why ' is logged as 'why'.
  const entry: ErrorLogRecord = {
    source: 'renderer',
    event: report.type === 'error' ? 'window.error' : 'window.unhandledrejection',
    context: {
      href: report.href ?? null,
      filename: report.filename ?? null,
      lineno: report.lineno ?? null,
      colno: report.colno ?? null,
    },
    errorMessage: report.message?.trim() || report.reason?.trim() || '未知渲染进程错误',
    errorStack: report.stack,
  }
  return writeErrorLog(baseDir, entry, now)
}
