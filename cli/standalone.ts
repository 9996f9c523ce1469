import { closeDatabase } from '../main/database/connection.ts'
import { type RuntimeContext, setRuntimeContext } from '../main/runtime/runtimeContext.ts'
import { FAILURE } from './exitCode.ts'
import { type CommandLineRun, runOnBooks } from './openBooks.ts'

/** The whole life of a process that runs one command line without the desktop. */
export async function runStandalone(runtime: RuntimeContext, commandLine: CommandLineRun): Promise<void> {
  setRuntimeContext(runtime)
  try {
    process.exitCode = await runOnBooks(commandLine).finally(closeDatabase)
  } catch (error) {
    console.error('CLI 执行异常', error)
    process.exitCode = FAILURE
  }
}
