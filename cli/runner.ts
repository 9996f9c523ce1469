/*
 * Takes one command line from its arguments to an exit code. The line goes either to the help or
 * to a command, and both paths end in a CommandResult that is printed in one place. On the way
 * they record the output mode and the warnings in a shared Printing object, which is still there
 * to be read when they fail. Warnings go to standard error ahead of the result.
 */
import { createErrorResult } from '../main/commands/framework/result.ts'
import type { CommandResult } from '../main/commands/framework/types.ts'
import type { RuntimeContext } from '../main/runtime/runtimeContext.ts'
import { normalizeCliCommandTokens } from './commandAliases.ts'
import { executeCliCommand } from './executor.ts'
import { getExitCodeForResult } from './exitCode.ts'
import { printCommandResult, writeLine } from './output.ts'
import { type CliOutputMode, isHelpRequest, parseCliArgs } from './parse.ts'
import { resolveCliPayloadWithWarnings } from './payload/payload.ts'
import type { PayloadWarning } from './payload/payloadDecoding.ts'
import { takeHandedToken } from './session/handedToken.ts'

/** Runs one command, prints its result and answers the exit code. Failures of the command are results too. */
export async function runCliBatch(runtime: RuntimeContext, argv: readonly string[]): Promise<number> {
  const printing: Printing = { outputMode: 'json', warnings: [] }
  const answer = isHelpRequest(argv) ? showHelp(runtime, argv, printing) : runCommand(runtime, argv, printing)
  // Both paths are async functions, so even a synchronous throw, such as one from parsing, arrives
  // here as a rejection and is printed like any other result.
  const result = await answer.catch(createErrorResult)
  for (const { message } of printing.warnings) await writeLine(process.stderr, message)
  await printCommandResult(result, printing.outputMode)
  return getExitCodeForResult(result)
}

/** What is known of the printing so far: a failure is printed the way that was reached before it. */
interface Printing {
  outputMode: CliOutputMode
  warnings: PayloadWarning[]
}

async function showHelp(
  runtime: RuntimeContext,
  argv: readonly string[],
  printing: Printing,
): Promise<CommandResult> {
  const { answerHelp } = await import('./help.ts')
  const { parseHelpOutputPath } = await import('./helpFile.ts')
  // Read before the mode is set, so a bad `--output` is reported as json even when `--pretty` is
  // given.
  const outputPath = parseHelpOutputPath(argv)
  if (argv.includes('--pretty')) printing.outputMode = 'pretty'
  return answerHelp(runtime, { showAll: argv.includes('--all'), outputPath, outputMode: printing.outputMode })
}

async function runCommand(
  runtime: RuntimeContext,
  argv: readonly string[],
  printing: Printing,
): Promise<CommandResult> {
  // Comes before the parsing, so the secret leaves the environment even if the line turns out to
  // be malformed.
  const handedToken = takeHandedToken()
  // The handed token is a default: a token typed on the line takes precedence over it.
  const { domain, action, token = handedToken, ...args } = parseCliArgs(normalizeCliCommandTokens(argv))
  printing.outputMode = args.outputMode
  // Standard input is read only when asked for. What it yields is spread last and overrides
  // arguments of the same name.
  const { payload, warnings } = await resolveCliPayloadWithWarnings({
    ...args,
    ...(args.payloadStdin && (await readStdin())),
  })
  // Kept before the command runs, so they are printed even if it throws.
  printing.warnings = warnings
  return executeCliCommand(runtime, { domain, action, token, payload, outputMode: args.outputMode })
}

async function readStdin() {
  const { readStdinPayload } = await import('./payload/stdinPayload.ts')
  return readStdinPayload()
}
