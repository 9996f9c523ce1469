import type { RuntimeContext } from '../main/runtime/runtimeContext.ts'
import type { CommandLineRun } from './openBooks.ts'
import { isHelpRequest } from './parse.ts'
import { runCliBatch } from './runner.ts'
import { detectInteractiveTerminalState, shouldEnterInteractiveShell } from './shell/terminalState.ts'

/** A command line in this process, or the shell where somebody sits before it without having typed a command. */
export function planCli(runtime: RuntimeContext, argv: readonly string[]): CommandLineRun {
  if (!shouldEnterInteractiveShell(argv, detectInteractiveTerminalState()))
    return { needsBooks: !isHelpRequest(argv), run: () => runCliBatch(runtime, argv) }
  return {
    needsBooks: true,
    run: async () => (await import('./shell/interactive.ts')).runInteractiveCli(runtime),
  }
}
