/*
 * Connects the sign-in commands with the session file of the command line. Login runs without a
 * session and saves the one it gets; logout and whoami run under an authenticated context. Errors
 * of the underlying commands are passed on unchanged, and the file is then left alone.
 */
import { createCommandContext } from '../../main/commands/framework/context.ts'
import { createSuccessResult } from '../../main/commands/framework/result.ts'
import { loginCommand, logoutCommand, whoamiCommand } from '../../main/commands/users/authCommands.ts'
import { type CliHandler, createAuthedContext } from '../commandHandlers.ts'
import { clearCliSession, saveCliSession } from './sessionStore.ts'

/** Signs in for this and all later commands; an earlier session is replaced, not ended. */
export const login: CliHandler = async ({ runtime, payload, outputMode }) => {
  const result = await loginCommand(createCommandContext({ runtime, outputMode }), payload)
  if (result.status === 'error') return result
  const { token } = saveCliSession(runtime, result.data.actor)
  return createSuccessResult({ token, user: result.data.user })
}

export const logout: CliHandler = async (call) => {
  const result = await logoutCommand(createAuthedContext(call))
  // The file goes only after a successful logout; otherwise the saved session stays usable for
  // another try.
  if (result.status === 'success') clearCliSession(call.runtime)
  return result
}

export const whoami: CliHandler = async (call) => {
  const result = await whoamiCommand(createAuthedContext(call))
  if (result.status === 'error') return result
  const { actor } = result.data
  return createSuccessResult({ token: actor.session.token, actor })
}
