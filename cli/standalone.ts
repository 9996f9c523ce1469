import { closeDatabase } from '../main/database/connection.ts'
import { type RuntimeContext, setRuntimeContext } from '../main/runtime/runtimeContext.ts'
import { FAILURE } from './exitCode.ts'
import { runOnBooks } from './openBooks.ts'

/** The whole life of a process that runs one command line without the desktop. */
export async function runStandalone(
  runtime: RuntimeContext,
  run: (argv: readonly string[]) => Promise<number>,
): Promise<void> {
  setRuntimeContext(runtime)
  const argv = process.argv.slice(2)
  try {
    process.exitCode = await runOnBooks({ argv, run: () => run(argv) }).finally(closeDatabase)
  } catch (error) {
    console.error('CLI 执行异常', error)
    process.exitCode = FAILURE
  }
}
