/*
 * Keeps a command line going: each round prints the status bar, reads a line, and answers it as a
 * built-in or as a command. One `Shell` object is handed from step to step and also serves as the
 * `Conversation` in which questions are asked. Its `state` is replaced as a whole, never changed
 * in place, and supplies the next status bar and the next line's defaults. Errors thrown while a
 * line is answered are caught in the loop, so the steps below it let them pass.
 */
import { createErrorResult } from '../../main/commands/framework/result.ts'
import type { CommandResult } from '../../main/commands/framework/types.ts'
import type { RuntimeContext } from '../../main/runtime/runtimeContext.ts'
import type { CliInvocation } from '../executor.ts'
import { renderCommandOutput, write, writeLine } from '../output.ts'
import { loadCliSession } from '../session/sessionStore.ts'
import { applyInteractiveContext, getInteractivePromptPlan, type PreparedCommand } from './completion.ts'
import { executeShellBuiltin, renderShellExecution } from './executeBuiltin.ts'
import { createLineReader, InputEnded, LineDropped, type ShellInput, type ShellOutput } from './lineReader.ts'
import {
  type Conversation,
  promptForItem,
  promptForLedgerSelection,
  promptForPeriod,
  resolveLedgerSelection,
} from './questions.ts'
import { resolveInteractiveCommand, type TypedCommand } from './resolveLine.ts'
import type { BuiltinCall } from './shellBuiltins.ts'
import {
  applyInteractiveCommandResultState,
  createInitialInteractiveShellState,
  formatInteractivePrompt,
  formatInteractiveStatusBar,
  type InteractiveShellState,
} from './shellState.ts'

export interface ShellOptions {
  input?: ShellInput
  output?: ShellOutput
  /** When this is absent, commands run in the shell's own process. */
  executeCommand?(runtime: RuntimeContext, invocation: CliInvocation): Promise<CommandResult>
}

interface Shell extends Conversation {
  runtime: RuntimeContext
  output: ShellOutput
  state: InteractiveShellState
  run(command: PreparedCommand, token?: string): Promise<CommandResult>
}

/** What a process ends with that Ctrl+C has stopped. */
const INTERRUPTED = 130

/** Answers line after line until `exit` or the end of the input. No line's failure ends it. */
export async function runInteractiveCli(
  runtime: RuntimeContext,
  {
    input = process.stdin,
    output = process.stdout,
    executeCommand = executeInThisProcess,
  }: ShellOptions = {},
): Promise<number> {
  const reader = createLineReader(input, output, () => process.exit(INTERRUPTED))
  const shell: Shell = {
    runtime,
    output,
    reader,
    state: createInitialInteractiveShellState(),
    print: (text) => writeLine(output, text),
    // The output mode is read at each call, so a changed mode holds from the next command on.
    run: (command, token) =>
      executeCommand(runtime, { ...command, outputMode: shell.state.outputMode, token }),
  }
  try {
    await findOutWhoIsSignedIn(shell)
    for (;;) {
      await shell.print(formatInteractiveStatusBar(shell.state))
      try {
        const line = await reader.prompt(formatInteractivePrompt())
        if (line.trim() && (await answerLine(shell, line)) === 'exit') return 0
      } catch (error) {
        // Input can also end at a question inside `answerLine`, and that too leaves with 0. A
        // dropped line is passed over silently, and the loop asks again.
        if (error instanceof InputEnded) return 0
        if (!(error instanceof LineDropped)) await printResult(shell, createErrorResult(error))
      }
    }
  } finally {
    reader.close()
  }
}

async function executeInThisProcess(
  runtime: RuntimeContext,
  invocation: CliInvocation,
): Promise<CommandResult> {
  // Loaded when the first command runs, so a shell that was given its own `executeCommand` does
  // not load the executor from here.
  return (await import('../executor.ts')).executeCliCommand(runtime, invocation)
}

async function findOutWhoIsSignedIn(shell: Shell): Promise<void> {
  if (!loadCliSession(shell.runtime)) return
  const whoami = { domain: 'auth', action: 'whoami', payload: {} }
  // A rejected run becomes an error result, which leaves the state as it was: the shell then
  // starts without an account name.
  const result = await shell.run(whoami).catch(createErrorResult)
  shell.state = applyInteractiveCommandResultState(shell.state, whoami, result)
}

async function answerLine(shell: Shell, line: string): Promise<'exit' | undefined> {
  const resolved = await resolveInteractiveCommand(line)
  if (resolved.kind === 'builtin') return answerBuiltin(shell, resolved)
  await answerCommand(shell, resolved)
}

async function answerBuiltin(shell: Shell, { name, args }: BuiltinCall): Promise<'exit' | undefined> {
  const ledger = name === 'use ledger' ? await resolveLedgerSelection(shell, args[0]) : undefined
  // The id goes on in its normal form: a typed `03` was read as the number 3 and becomes `3`.
  if (ledger) args = [String(ledger.ledgerId)]
  if (name === 'use period' && args.length === 0) args = [await askForPeriod(shell)]
  const execution = await executeShellBuiltin(shell.runtime, { name, args }, shell.state)
  // The renderer gets the state from before the built-in, so this stays ahead of the assignment
  // below.
  await write(shell.output, renderShellExecution(shell.state, execution))
  // Spread last, a chosen ledger sets both id and name; without one, spreading undefined adds
  // nothing.
  shell.state = { ...execution.nextState, ...ledger }
  return execution.shouldExit && 'exit'
}

/** A ledger that is chosen on the way stays chosen, whatever becomes of the period. */
async function askForPeriod(shell: Shell): Promise<string> {
  if (shell.state.ledgerId === undefined)
    shell.state = { ...shell.state, ...(await promptForLedgerSelection(shell)) }
  return promptForPeriod(shell, shell.state.ledgerId!)
}

async function answerCommand(shell: Shell, typed: TypedCommand): Promise<void> {
  for (const { message } of typed.payloadWarnings) await shell.print(message)
  let command = applyInteractiveContext(typed, shell.state)
  // The plan is fixed before the first answer. Each answer is merged and goes through the context
  // again, because a command may take it in another form: for `report list` the period 2024-05
  // becomes the periods 2024.05 and 2024.05-2024.05.
  for (const key of getInteractivePromptPlan(command)) {
    const payload = { ...command.payload, [key]: await promptForItem(shell, key, command.payload) }
    command = applyInteractiveContext({ ...command, payload }, shell.state)
  }
  const result = await shell.run(command, typed.token)
  await printResult(shell, result)
  shell.state = applyInteractiveCommandResultState(shell.state, command, result)
}

function printResult({ print, state }: Shell, result: CommandResult): Promise<void> {
  return print(renderCommandOutput(result, state.outputMode))
}
