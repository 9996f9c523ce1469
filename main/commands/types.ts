import type { DatabaseSync } from 'node:sqlite'
import type { UserPermissions } from '../../shared/contracts/permissions.ts'
import type { RuntimeContext } from '../runtime/runtimeContext.ts'
import type { SessionIdentity } from '../security/sessionIdentity.ts'
import type { CommandErrorCode, ErrorDetails } from './commandError.ts'

export interface CommandFailure {
  code: CommandErrorCode | 'INTERNAL_ERROR'
  message: string
  details: ErrorDetails | null
}

export type CommandResult<Data = unknown> =
  { status: 'success'; data: Data; error: null } | { status: 'error'; data: null; error: CommandFailure }

/** The signed-in user as a command sees it, resolved anew for every command. */
export interface CommandActor {
  id: number
  username: string
  permissions: UserPermissions
  isAdmin: boolean
  source: 'cli' | 'ipc'
  session: SessionIdentity
}

export interface CommandContext {
  db: DatabaseSync
  runtime: RuntimeContext
  /** Replaced by the envelopes: read it only after the command body has started. */
  actor: CommandActor | null
  outputMode: 'json' | 'pretty'
  now: Date
}

/** Every command of every feature: never throws, takes an untrusted payload. */
export type Command<Data = unknown> = (
  context: CommandContext,
  payload?: unknown,
) => Promise<CommandResult<Data>>
