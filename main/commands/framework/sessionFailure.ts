import type { RuntimeContext } from '../../runtime/runtimeContext.ts'
import { writeErrorLog } from '../../services/logs/errorLog.ts'
import { describeThrownValue } from '../../services/logs/thrownValue.ts'

/**
 * The user is only told to sign in again. Where a broken database or an unreadable file was the reason, it must
 * at least stand in the error log.
 */
export function logSessionFailure({ userDataPath }: RuntimeContext, denied: unknown): void {
  if (!(denied instanceof Error) || denied.cause === undefined) return
  try {
    writeErrorLog(userDataPath, {
      source: 'process',
      event: 'session.unusable',
      ...describeThrownValue(denied.cause),
    })
  } catch {
    // The refusal reaches the user all the same.
  }
}
