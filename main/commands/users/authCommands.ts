/*
 * Implements signing in and out and the administration of users as commands. Each command body
 * runs inside an envelope that turns a throw into an error result, so refusing means throwing, at
 * any depth. The commands that manage users check for an administrator first, then normalize the
 * payload, then write through the user services. Changes are logged in the same transaction, with
 * snapshots of the user from before and after, so a failure leaves neither the change nor its log
 * row.
 */
import type { DatabaseSync } from 'node:sqlite'
import type { UserOutput } from '../../../shared/contracts/requests/auth.ts'
import { auditedTransaction } from '../../database/auditedTransaction.ts'
import { invalid, refusal } from '../../runtime/commandError.ts'
import { verifyPassword } from '../../security/password.ts'
import {
  issueSession,
  resolveSessionActor,
  revokeSession,
  sessionDenied,
} from '../../security/sessionAuthority.ts'
import type { CommandActor } from '../../security/sessionIdentity.ts'
import { setLastLoginUserId } from '../../services/users/lastLogin.ts'
import {
  deleteUser,
  findUser,
  findUserByUsername,
  insertUser,
  isLocked,
  listEnabledAdmins,
  listUsers,
  mapUserOutput,
  type UserRow,
  updateUser,
  userAuditSnapshot,
} from '../../services/users/userAccounts.ts'
import { replaceUserLedgerIds } from '../../services/users/userLedgerAccess.ts'
import { withAuditedCommandResult } from '../framework/auditedResult.ts'
import { requireCommandAdmin } from '../framework/authz.ts'
import { appendActorOperationLog } from '../framework/operationLog.ts'
import { withCommandResult } from '../framework/result.ts'
import type { Command, CommandContext } from '../framework/types.ts'
import {
  normalizeCreateUserPayload,
  normalizeDeleteUserPayload,
  normalizeLoginPayload,
  normalizeUpdateUserPayload,
  type UpdateUserRequest,
} from './authPayloads.ts'

/** Signs a user in. The front end keeps the session of the returned actor; nobody else may see it. */
export const loginCommand: Command<{ actor: CommandActor; user: UserOutput }> = (context, payload) =>
  withCommandResult(context, () => auditedTransaction(context.db, () => login(context, payload)))

/**
 * The actor is read inside the body, once the envelope has resolved it anew; read earlier, it
 * could still stand for a session that has ended.
 */
export const whoamiCommand: Command<{ actor: CommandActor }> = (context) =>
  withCommandResult(context, () => ({ actor: requireSignedIn(context) }))

/** Ends this session; the user's other windows and command lines stay signed in. */
export const logoutCommand: Command<{ loggedOut: true }> = (context) =>
  withAuditedCommandResult(context, () => {
    const { source, session } = requireSignedIn(context)
    appendActorOperationLog(context, { module: 'auth', action: 'logout', details: { source } })
    revokeSession(context.db, session)
    return { loggedOut: true }
  })

export const listUsersCommand: Command<UserOutput[]> = (context) =>
  withCommandResult(context, () => {
    requireCommandAdmin(context.actor)
    return listUsers(context.db)
  })

export const createUserCommand: Command<{ userId: number }> = (context, payload) =>
  withAuditedCommandResult(context, () => {
    // Comes before the payload is read, so that others get FORBIDDEN whatever they send.
    requireCommandAdmin(context.actor)
    // The ledgers are split off because they are stored apart from the user row and need the id
    // that the insert returns.
    const { ledgerIds: wantedLedgerIds, ...user } = normalizeCreateUserPayload(payload)
    const userId = insertUser(context.db, user)
    // Throws on an unknown ledger although the user is already inserted; the transaction takes the
    // insert back. The log gets the returned list, not the wanted one: [3, 1, 3] is logged as [1,
    // 3].
    const ledgerIds = replaceUserLedgerIds(context.db, userId, wantedLedgerIds)
    // The snapshot is read after both writes, so it holds the ledgers too.
    appendUserLog(context, 'create_user', userId, {
      username: user.username,
      realName: user.realName,
      ledgerIds,
      before: null,
      after: userAuditSnapshot(context.db, userId),
    })
    return { userId }
  })

export const updateUserCommand: Command<{ userId: number }> = (context, payload) =>
  withAuditedCommandResult(context, () => {
    requireCommandAdmin(context.actor)
    const request = normalizeUpdateUserPayload(payload)
    const { userId, changes } = request
    const target = findUser(context.db, userId)
    if (!target) throw refusal('NOT_FOUND', '用户不存在', { id: userId })
    // Compares with undefined rather than by truth, because false, an empty password and an empty
    // ledger list are all real changes. A request with nothing but an id succeeds without a write
    // or a log row.
    const isChange = Object.values({ ...changes, ledgerIds: request.ledgerIds }).some(
      (value) => value !== undefined,
    )
    if (isChange) changeUser(context, target, request)
    return { userId }
  })

export const deleteUserCommand: Command<{ userId: number }> = (context, payload) =>
  withAuditedCommandResult(context, () => {
    requireCommandAdmin(context.actor)
    const userId = normalizeDeleteUserPayload(payload)
    const target = findUser(context.db, userId)
    if (!target) throw refusal('NOT_FOUND', '用户不存在', { userId })
    // An administrator has to be demoted first, and that step makes sure another one is left.
    if (target.is_admin === 1) throw invalid('管理员账号不可删除')
    // Must be taken before the deletion, after which there is no row to describe.
    const before = userAuditSnapshot(context.db, userId)
    deleteUser(context.db, userId)
    appendUserLog(context, 'delete_user', userId, { before, after: null })
    return { userId }
  })

function login({ db }: CommandContext, payload: unknown): { actor: CommandActor; user: UserOutput } {
  const { username, password } = normalizeLoginPayload(payload)
  const user = findUserByUsername(db, username)
  // An unknown name gives undefined here, which is not 1 either, so unknown and disabled users end
  // in the same refusal as a wrong password.
  if (user?.is_enabled !== 1) throw sessionDenied()
  const { valid, needsUpgrade } = verifyPassword(password, user.password_hash)
  if (!valid) throw sessionDenied()
  // Ends the user's open sessions, so it comes before the new one is issued.
  if (needsUpgrade) updateUser(db, user.id, { password })

  // The actor is read back from the session just issued, not built from the user row. Should that
  // throw, the transaction around the login undoes the new session.
  const actor = resolveSessionActor(db, issueSession(db, user.id), 'cli')
  setLastLoginUserId(db, user.id)
  // The log takes the new actor, since the context of a login need not have one.
  appendActorOperationLog(
    { db, actor },
    { module: 'auth', action: 'login', details: { source: actor.source } },
  )
  return { actor, user: mapUserOutput(db, user) }
}

/**
 * Checks only that there is an actor; whether its session still holds is settled by the envelope
 * beforehand.
 */
function requireSignedIn({ actor }: CommandContext): CommandActor {
  if (!actor) throw refusal('UNAUTHORIZED', '当前没有有效的 CLI 登录态')
  return actor
}

function changeUser(context: CommandContext, target: UserRow, request: UpdateUserRequest): void {
  const { db } = context
  const { userId, changes } = request
  const before = userAuditSnapshot(db, userId)
  // The target is the row as it was before the change. Demoting an administrator while setting
  // permissions is therefore refused, whereas promoting a plain user may set permissions in the
  // same request.
  if (target.is_admin === 1) checkAdminChange(context, request)
  updateUser(db, userId, changes)
  // Undefined leaves the ledgers alone; an empty list is truthy in JavaScript and so takes them
  // all away.
  const ledgerIds = request.ledgerIds && replaceUserLedgerIds(db, userId, request.ledgerIds)
  // Empty permissions or ledgers also make this an update_permissions entry. Fields that were not
  // given stay undefined and drop out of the stored JSON, and of a password only the fact of its
  // change is kept.
  appendUserLog(context, changes.permissions || ledgerIds ? 'update_permissions' : 'update_user', userId, {
    realName: changes.realName,
    isAdmin: changes.isAdmin,
    isEnabled: changes.isEnabled,
    passwordUpdated: changes.password !== undefined,
    permissionKeys: Object.keys(changes.permissions ?? {}),
    ledgerIds,
    before,
    after: userAuditSnapshot(db, userId),
  })
}

/** An administrator may do everything anyway, and somebody must always be left who can manage the users. */
function checkAdminChange({ db }: CommandContext, { userId, changes, ledgerIds }: UpdateUserRequest): void {
  if (changes.permissions) throw invalid('管理员账号权限不可修改')
  if (ledgerIds) throw invalid('管理员账号账套权限不可修改')
  // Only an explicit false takes an administrator away; undefined means no change.
  if (changes.isAdmin === false || changes.isEnabled === false) checkAdminsLeft(db, userId)
}

function checkAdminsLeft(db: DatabaseSync, leavingId: number): void {
  const others = listEnabledAdmins(db).filter(({ id }) => id !== leavingId)
  // With no other administrator, every is true of the empty list and the change is refused. One
  // who is not locked is enough to let it pass.
  if (!others.every(isLocked)) return
  // Undefined if nobody else is left, and then the message carries no advice. If the others are
  // all locked, the first is named as the one to give a password.
  const [locked] = others
  const advice = locked ? `：${locked.username} 还没有密码，无法登录，请先为其设置密码` : ''
  throw invalid(`必须保留至少一个启用的管理员账号${advice}`)
}

function appendUserLog(context: CommandContext, action: string, userId: number, details: object): void {
  appendActorOperationLog(context, { module: 'auth', action, targetType: 'user', targetId: userId, details })
}
