import { createSessionCommandContext } from '../main/commands/framework/context.ts'
import type { Command, CommandContext, CommandResult } from '../main/commands/framework/types.ts'
import type { RuntimeContext } from '../main/runtime/runtimeContext.ts'
import type { CliOutputMode } from './parse.ts'
import { requireCliSession } from './session/sessionStore.ts'

/** One call of a command, as its handler gets it. */
export interface CliCall {
  runtime: RuntimeContext
  payload: unknown
  outputMode: CliOutputMode
  token?: string
}

export type CliHandler = (call: CliCall) => Promise<CommandResult>

/** The names under which a module exports its commands. */
type CommandName<Module> = {
  [Name in keyof Module & string]: Module[Name] extends Command ? Name : never
}[keyof Module & string]

/** For commands that act on no data of their own: whatever was typed behind them is ignored. */
export const NO_PAYLOAD = { takesPayload: false }

/**
 * The commands of one feature. Its module loads when one of them is called, so that a command never waits for the
 * others.
 */
export function commandsOf<Module>(load: () => Promise<Module>) {
  return (name: CommandName<Module>, { takesPayload } = { takesPayload: true }): CliHandler =>
    async (call) => {
      const command = (await load())[name] as Command
      const context = createAuthedContext(call)
      return takesPayload ? command(context, call.payload) : command(context)
    }
}

/** What a command runs with: the user who signed in on this command line. */
export function createAuthedContext({
  runtime,
  outputMode,
  token,
}: Omit<CliCall, 'payload'>): CommandContext {
  const session = requireCliSession(runtime, token)
  return createSessionCommandContext({ runtime, session, outputMode })
}
