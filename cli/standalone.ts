import { closeDatabase } from '../main/database/connection.ts'
import { setRuntimeContext } from '../main/runtime/runtimeContext.ts'
import type { RuntimeContext } from '../main/runtime/runtimeContextTypes.ts'
import { runOnBooks } from './openBooks.ts'
import { isHelpRequest } from './runner.ts'

/** The whole life of a process that runs one command line without the desktop. */
export async function runStandalone(
  runtime: RuntimeContext,
  run: (argv: readonly string[]) => Promise<number>,
): Promise<void> {
  setRuntimeContext(runtime)
  const argv = process.argv.slice(2)
  try {
    process.exitCode = await (isHelpRequest(argv) ? run(argv) : runOnBooks(() => run(argv)))
  } catch (error) {
    console.error('CLI 执行异常', error)
    process.exitCode = 10
  } finally {
    closeDatabase()
  }
}
