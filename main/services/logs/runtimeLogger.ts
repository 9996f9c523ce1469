import { fieldsOf } from '../../../shared/isRecord.ts'
import { formatLocalDateTime } from '../../runtime/localTime.ts'
import { appendLogRecord, getLogFilePath } from './logFiles.ts'
import { describeThrownValue } from './thrownValue.ts'

export interface RuntimeLogRecord {
  timestamp?: string
  level: 'info' | 'warn' | 'error'
  event: string
  channel?: string
  status?: 'success' | 'failed' | 'thrown'
  durationMs?: number
  context?: Record<string, unknown>
  errorMessage?: string
  errorStack?: string | null
}

export interface IpcTelemetryOptions {
  channel: string
  baseDir: string
  context?: Record<string, unknown>
  now?: Date
}

/** Appends a record to the day's runtime log and returns the file. */
export function writeRuntimeLog(baseDir: string, entry: RuntimeLogRecord, now = new Date()): string {
  const record: RuntimeLogRecord = {
    timestamp: entry.timestamp ?? formatLocalDateTime(now),
    level: entry.level,
    event: entry.event,
    channel: entry.channel,
    status: entry.status,
    durationMs: entry.durationMs,
    context: entry.context,
    errorMessage: entry.errorMessage,
    errorStack: entry.errorStack,
  }
  return appendLogRecord(baseDir, 'runtime', record, now)
}

export function getRuntimeLogFilePath(baseDir: string, now = new Date()): string {
  return getLogFilePath(baseDir, 'runtime', now)
}

/** Runs a request of a window and records how it went. Its outcome stays what it is. */
export async function withIpcTelemetry<Result>(
  options: IpcTelemetryOptions,
  operation: () => Promise<Result>,
): Promise<Result> {
  const startedAt = performance.now()
  try {
    const result = await operation()
    recordQuietly(options, startedAt, () => describeResult(result))
    return result
  } catch (error) {
    recordQuietly(options, startedAt, () => ({
      level: 'error',
      status: 'thrown',
      ...describeThrownValue(error),
    }))
    throw error
  }
}

type Outcome = Pick<RuntimeLogRecord, 'level' | 'status' | 'errorMessage' | 'errorStack'>

function describeResult(result: unknown): Outcome {
  const { success, error } = fieldsOf(result)
  const errorMessage = typeof error === 'string' && error.trim() ? error : undefined
  return success === false
    ? { level: 'warn', status: 'failed', errorMessage }
    : { level: 'info', status: 'success', errorMessage }
}

/** What the request did is already stored: a full disk must not turn it into a failure. */
function recordQuietly(
  { baseDir, channel, context, now }: IpcTelemetryOptions,
  startedAt: number,
  describeOutcome: () => Outcome,
): void {
  const durationMs = Math.round(performance.now() - startedAt)
  try {
    writeRuntimeLog(baseDir, { event: 'ipc.invoke', channel, durationMs, context, ...describeOutcome() }, now)
  } catch {
    // There is nowhere left to tell it.
  }
}
