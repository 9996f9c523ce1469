import { constants } from 'node:os'
import type { RuntimeContext } from '../../main/runtime/runtimeContext.ts'
import { executeInstalledBatchCommand } from '../installedBatchBridge.ts'
import { runInteractiveCli } from './interactive.ts'

/** The shell of the installed entries: each command runs in a process of its own, and this one loads none. */
export function runInstalledShell(runtime: RuntimeContext): Promise<number> {
  // Ended by the signal itself, the process would leave a running command behind.
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const)
    process.once(signal, () => process.exit(128 + constants.signals[signal]))
  return runInteractiveCli(runtime, { executeCommand: executeInstalledBatchCommand })
}
