import { getRuntimeContext } from '../main/runtime/runtimeContext.ts'
import { flushPendingRestoreLog } from '../main/services/databaseStart/pendingRestoreLog.ts'
import { runOnBooks } from './openBooks.ts'
import { write } from './output.ts'
import { CLI_FLAG } from './parse.ts'
import { planCli } from './planCli.ts'

/** The command line that the desktop executable was started with, or null when it is to open its window. */
export function getEmbeddedCliArgv(argv: readonly string[]): readonly string[] | null {
  const index = argv.indexOf(CLI_FLAG)
  return index < 0 ? null : argv.slice(index + 1)
}

/** Runs a command line in the desktop's own process and answers its exit code. The books stay open. */
export function runEmbeddedCli(argv: readonly string[]): Promise<number> {
  return runOnBooks({
    ...planCli(getRuntimeContext(), argv),
    afterOpening: flushPendingRestoreLog,
  })
}

/** All that was printed before has left the process when this resolves. Never fails. */
export async function flushEmbeddedCliOutput(): Promise<void> {
  await Promise.allSettled([write(process.stdout, ''), write(process.stderr, '')])
}
