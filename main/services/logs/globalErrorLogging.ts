import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Platform } from '../../../platform/platform.ts'
import { type ErrorLogRecord, writeErrorLog } from './errorLog.ts'
import { describeThrownValue } from './thrownValue.ts'

let isInstalled = false

/**
 * Records what nothing else catches: errors of this process and lost processes of the browser. An uncaught
 * exception still ends the process; an unhandled rejection does not.
 */
export function installGlobalErrorLogging(
  { application, windows }: Pick<Platform, 'application' | 'windows'>,
  resolveBaseDir: () => string,
): void {
  if (isInstalled) return
  isInstalled = true
  const record = (describe: () => ErrorLogRecord) => recordQuietly(resolveBaseDir, describe)
  const recordThrown = (event: string, value: unknown) =>
    record(() => ({ source: 'process', event, context: { pid: process.pid }, ...describeThrownValue(value) }))

  process.on('uncaughtExceptionMonitor', (error) => recordThrown('uncaughtException', error))
  process.on('unhandledRejection', (reason) => recordThrown('unhandledRejection', reason))
  windows.onCreated(({ contents }) =>
    contents.onProcessGone(({ reason, exitCode, url }) =>
      record(() => ({
        source: 'system',
        event: 'render-process-gone',
        context: { reason, exitCode, url },
        errorMessage: `渲染进程异常退出：${reason}`,
      })),
    ),
  )
  application.onChildProcessGone(({ type, reason, exitCode, serviceName, name }) =>
    record(() => ({
      source: 'system',
      event: 'child-process-gone',
      context: { type, reason, exitCode, serviceName, name },
      errorMessage: `子进程异常退出：${type ?? '未知'}/${reason ?? '未知'}`,
    })),
  )
}

/** An error while an error is recorded would end the process, or be recorded itself, for ever. */
function recordQuietly(resolveBaseDir: () => string, describe: () => ErrorLogRecord): void {
  try {
    writeErrorLog(baseDirOrTemporary(resolveBaseDir), describe())
  } catch {
    // There is nowhere left to tell it.
  }
}

function baseDirOrTemporary(resolveBaseDir: () => string): string {
  try {
    return resolveBaseDir()
  } catch {
    return join(tmpdir(), 'zelk-accounting')
  }
}
