import type { DatabaseSync } from 'node:sqlite'
import type { CommandErrorCode, ErrorDetails } from '../../runtime/commandError.ts'
import type { RuntimeContext } from '../../runtime/runtimeContext.ts'
import type { CommandActor, SessionIdentity } from '../../security/sessionIdentity.ts'

export interface CommandFailure {
  code: CommandErrorCode | 'INTERNAL_ERROR'
  message: string
  details: ErrorDetails | null
}

export type CommandResult<Data = unknown> =
  { status: 'success'; data: Data; error: null } | { status: 'error'; data: null; error: CommandFailure }

export interface CommandContext {
  db: DatabaseSync
  runtime: RuntimeContext
  /** Replaced by the envelopes: read it only after the command body has started. */
  actor: CommandActor | null
  outputMode: 'json' | 'pretty'
  now: Date
  /** Where a window asks: puts another session of the same user in the place of the one that it asked with. */
  takeSession?: (session: SessionIdentity) => void
}

/** Every command of every feature: never throws, takes an untrusted payload. */
export type Command<Data = unknown> = (
  context: CommandContext,
  payload?: unknown,
) => Promise<CommandResult<Data>>
