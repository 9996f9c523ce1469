import { getDatabase } from '../../database/connection.ts'
import { getRuntimeContext, type RuntimeContext } from '../../runtime/runtimeContext.ts'
import { resolveSessionActor, sessionDenied } from '../../security/sessionAuthority.ts'
import type { SessionIdentity } from '../../security/sessionIdentity.ts'
import { logSessionFailure } from './sessionFailure.ts'
import type { CommandContext } from './types.ts'

type ContextFields = { [Field in keyof CommandContext]?: CommandContext[Field] | null }

/** The context of one command call; what is missing or null takes the process's own. */
export function createCommandContext(fields: ContextFields = {}): CommandContext {
  return {
    db: fields.db ?? getDatabase(),
    runtime: fields.runtime ?? getRuntimeContext(),
    actor: fields.actor ?? null,
    outputMode: fields.outputMode ?? 'json',
    now: fields.now ?? new Date(),
    takeSession: fields.takeSession ?? undefined,
  }
}

export interface SessionContextFields {
  runtime: RuntimeContext
  session: SessionIdentity
  outputMode: CommandContext['outputMode']
}

/** The context of a command line that has signed in. Every failure is answered as an ended session. */
export function createSessionCommandContext({
  runtime,
  session,
  outputMode,
}: SessionContextFields): CommandContext {
  try {
    const context = openContext({ runtime, outputMode })
    context.actor = resolveSessionActor(context.db, session, 'cli')
    return context
  } catch (denied) {
    logSessionFailure(runtime, denied)
    throw denied
  }
}

function openContext(fields: ContextFields): CommandContext {
  try {
    return createCommandContext(fields)
  } catch (error) {
    throw sessionDenied(error)
  }
}
