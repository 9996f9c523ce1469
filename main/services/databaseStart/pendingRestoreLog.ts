import { readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { getDatabase } from '../../database/connection.ts'
import { getRuntimeContext } from '../../runtime/runtimeContext.ts'
import { appendOperationLog, type OperationLogInput } from '../logs/appendOperationLog.ts'

/** Older releases left this note when they had restored a database, for the restored one to log it. */
export function getPendingRestoreLogPath(userDataPath: string): string {
  return join(userDataPath, 'pending-restore-log.json')
}

/** Moves the note of an older release into the operation log, where administrators find it. */
export function flushPendingRestoreLog(): void {
  const path = getPendingRestoreLogPath(getRuntimeContext().userDataPath)
  const note = readPendingRestoreLog(path)
  if (!note) return
  appendOperationLog(getDatabase(), toOperationLog(note))
  clearPendingRestoreLog(path)
}

/** Undefined when there is no such file, or none that can be understood. */
function readPendingRestoreLog(filePath: string): unknown {
  try {
    return JSON.parse(readFileSync(filePath, 'utf8'))
  } catch {
    return undefined
  }
}

function clearPendingRestoreLog(filePath: string): void {
  rmSync(filePath, { force: true })
}

function toOperationLog(note: object): OperationLogInput {
  const { ledgerId, userId, username, targetId, backupMode } = note as Record<string, unknown>
  return {
    ledgerId: wholeNumber(ledgerId),
    userId: wholeNumber(userId),
    username: typeof username === 'string' ? username : null,
    module: 'backup',
    action: 'restore_legacy_unverified',
    targetType: 'legacy_restore',
    targetId: wholeNumber(targetId),
    details: {
      state: 'recovery_required',
      errorCode: 'LEGACY_RESTORE_UNVERIFIED',
      compensation: 'manual_review_required',
      backupMode,
    },
  }
}

function wholeNumber(value: unknown): number | null {
  return Number.isSafeInteger(value) ? (value as number) : null
}
