import type { RuntimeContext } from '../main/runtime/runtimeContext.ts'
import { runCliBatch } from './runner.ts'
import { detectInteractiveTerminalState, shouldEnterInteractiveShell } from './shell/terminalState.ts'

/** Runs a command line, or the shell where somebody sits before it without having typed a command. */
export async function runCli(runtime: RuntimeContext, argv: readonly string[]): Promise<number> {
  if (!shouldEnterInteractiveShell(argv, detectInteractiveTerminalState())) return runCliBatch(runtime, argv)
  const { runInteractiveCli } = await import('./shell/interactive.ts')
  return runInteractiveCli(runtime)
}
