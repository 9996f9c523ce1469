import { CommandError } from '../../runtime/commandError.ts'
import { explainError } from '../../runtime/explainError.ts'
import { refreshActor } from './authz.ts'
import type { CommandContext, CommandFailure, CommandResult } from './types.ts'

/**
 * The envelope of commands that read, or that must wait for a file or a window. The handler starts with the
 * user's present rights in `context.actor`; whatever it throws comes back as a failed result.
 */
export async function withCommandResult<Data>(
  context: CommandContext,
  handler: () => Data | Promise<Data>,
): Promise<CommandResult<Data>> {
  try {
    refreshActor(context)
    return createSuccessResult(await handler())
  } catch (error) {
    return createErrorResult(error)
  }
}

export function createSuccessResult<Data>(data: Data): CommandResult<Data> {
  return { status: 'success', data, error: null }
}

export function createErrorResult(thrown: unknown): CommandResult<never> {
  return { status: 'error', data: null, error: describeFailure(thrown) }
}

function describeFailure(thrown: unknown): CommandFailure {
  if (thrown instanceof CommandError) {
    return { code: thrown.code, message: thrown.message, details: thrown.details }
  }
  return { code: 'INTERNAL_ERROR', message: explainError(thrown), details: null }
}
