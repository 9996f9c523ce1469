import type { DatabaseSync } from 'node:sqlite'
import type { RuntimeContext } from '../../runtime/runtimeContext.ts'
import { writeRuntimeLog } from '../../services/logs/runtimeLogger.ts'

export interface ContextDiagnostic {
  event: string
  db: DatabaseSync
  /** Facts of the command; one of them wins over a general field of the same name. */
  context: Record<string, unknown>
}

/** Tells in the runtime log which process wrote what into which file, when somebody is looking for it. */
export function writeContextDiagnostic(
  runtime: RuntimeContext,
  { event, db, context }: ContextDiagnostic,
): void {
  if (!isContextDiagnosticsEnabled()) return
  writeRuntimeLog(runtime.userDataPath, {
    level: 'info',
    event,
    context: {
      platform: process.platform,
      cwd: process.cwd(),
      processExecPath: process.execPath,
      runtimeExecutablePath: runtime.executablePath,
      appDataPath: runtime.appDataPath,
      userDataPath: runtime.userDataPath,
      databasePath: db.location(),
      ...context,
    },
  })
}

function isContextDiagnosticsEnabled(): boolean {
  return process.env.ZELKACC_CONTEXT_DEBUG === '1'
}
