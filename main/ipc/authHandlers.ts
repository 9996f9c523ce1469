/*
 * Handles signing in and out for a window and lets administrators manage users. A login stores the
 * actor under the window that asked, and later requests draw their context from there. The user
 * requests pass through `forAdmins`, which checks the actor before the command runs.
 */
import { requireCommandAdmin } from '../commands/framework/authz.ts'
import { createCommandContext } from '../commands/framework/context.ts'
import type { Command } from '../commands/framework/types.ts'
import {
  createUserCommand,
  deleteUserCommand,
  listUsersCommand,
  loginCommand,
  logoutCommand,
  updateUserCommand,
} from '../commands/users/authCommands.ts'
import type { IpcServices } from './ipcServices.ts'
import { isCommandSuccess, toErrorReply } from './replies.ts'
import { handleInvoke, handleRead, handleWrite } from './typedInvoke.ts'
import { clearSessionByEvent, createCommandContextFromEvent, setSessionByEvent } from './windowSessions.ts'

export function registerAuthHandlers(services: IpcServices): void {
  handleInvoke(services, 'auth:login', async (event, username, password) => {
    // This context has no actor, because the login is what establishes one.
    const context = createCommandContext({ db: services.getDatabase(), runtime: services.runtime })
    const result = await loginCommand(context, { username, password })
    // Returning before the session is set means that a failed login leaves an earlier one in
    // place.
    if (!isCommandSuccess(result)) return toErrorReply(result, '登录失败')
    // The session stays here: a page never holds the secret that it works under.
    setSessionByEvent(services, event, result.data.actor)
    return { success: true, user: result.data.user }
  })

  handleInvoke(services, 'auth:logout', async (event) => {
    const result = await logoutCommand(createCommandContextFromEvent(services, event))
    if (!isCommandSuccess(result)) return toErrorReply(result, '退出登录失败')
    // Cleared only after the command has succeeded, since that command needs the session to know
    // whom to sign out.
    clearSessionByEvent(services, event)
    return { success: true }
  })

  handleRead(services, 'auth:listUsers', forAdmins(listUsersCommand), { fallback: '获取用户列表失败' })
  // The empty reply keeps the command's data from the page, which learns only that it succeeded.
  handleWrite(services, 'auth:createUser', forAdmins(createUserCommand), { reply: () => ({}) })
  handleWrite(services, 'auth:updateUser', forAdmins(updateUserCommand), { reply: () => ({}) })
  handleWrite(
    services,
    'auth:deleteUser',
    forAdmins((context, userId) => deleteUserCommand(context, { userId })),
    { reply: () => ({}) },
  )
}

/** Fails the whole request of anybody else, where the command itself would only answer a refusal. */
function forAdmins<Data>(command: Command<Data>): Command<Data> {
  // The check throws before the command is called, so nothing of the command has run when somebody
  // is refused.
  return (context, payload) => {
    requireCommandAdmin(context.actor)
    return command(context, payload)
  }
}
