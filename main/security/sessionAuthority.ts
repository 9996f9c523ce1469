import { createHash, randomBytes } from 'node:crypto'
import type { DatabaseSync } from 'node:sqlite'
import type { UserPermissions } from '../../shared/contracts/permissions.ts'
import { isRecord } from '../../shared/isRecord.ts'
import { parseJson } from '../../shared/parseJson.ts'
import { prepareOnce } from '../database/prepareOnce.ts'
import { type CommandError, refusal } from '../runtime/commandError.ts'
import type { CommandActor } from './sessionIdentity.ts'
import { isSessionIdentity, type SessionIdentity } from './sessionIdentity.ts'

export const SESSION_DENIED_MESSAGE = '登录态已失效或无权访问，请重新登录'

/**
 * The one answer to every session that cannot be used: the caller learns nothing about the reason. A broken
 * database travels along as the cause, for the error log.
 */
export function sessionDenied(cause?: unknown): CommandError {
  const error = refusal('UNAUTHORIZED', SESSION_DENIED_MESSAGE)
  if (cause !== undefined) error.cause = cause
  return error
}

/** Opens a session for a user whose password, or whose session until now, has just been verified. */
export function issueSession(db: DatabaseSync, userId: number): SessionIdentity {
  const token = randomBytes(32).toString('hex')
  const createdAt = new Date().toISOString()
  const row = db
    .prepare(
      `INSERT INTO auth_sessions (token_hash, user_id, auth_revision, created_at)
       SELECT ?, id, auth_revision, ? FROM users WHERE id = ? AND is_enabled = 1
       RETURNING auth_revision`,
    )
    .get(hashToken(token), createdAt, userId)
  if (!row) throw sessionDenied()
  return { userId, authRevision: Number(row.auth_revision), token, createdAt }
}

/**
 * Turns an identity into the user as the database knows it now. Rights seen earlier never count: any change of
 * the user's name, password, rights or ledgers has raised the revision and ended the session.
 */
export function resolveSessionActor(
  db: DatabaseSync,
  identity: unknown,
  source: CommandActor['source'],
): CommandActor {
  if (!isSessionIdentity(identity)) throw sessionDenied()
  const { userId, authRevision, token, createdAt } = identity
  const user = findSessionUser(db, identity)
  const permissions = user && parseStoredPermissions(user.permissions)
  if (!permissions) throw sessionDenied()
  return {
    id: user.id,
    username: user.username,
    permissions,
    isAdmin: user.is_admin === 1,
    source,
    session: { userId, authRevision, token, createdAt },
  }
}

export function isSessionValid(db: DatabaseSync, identity: SessionIdentity): boolean {
  return findSessionUser(db, identity) !== undefined
}

/** Ends this one session; the user's other sessions go on. */
export function revokeSession(db: DatabaseSync, { token, userId }: SessionIdentity): void {
  db.prepare('DELETE FROM auth_sessions WHERE token_hash = ? AND user_id = ?').run(hashToken(token), userId)
}

interface SessionUserRow {
  id: number
  username: string
  permissions: string
  is_admin: number
}

function findSessionUser(db: DatabaseSync, identity: SessionIdentity): SessionUserRow | undefined {
  try {
    return prepareOnce(
      db,
      `SELECT users.id, users.username, users.permissions, users.is_admin
       FROM auth_sessions AS session JOIN users ON users.id = session.user_id
       WHERE session.token_hash = ? AND session.user_id = ? AND session.auth_revision = ?
         AND session.created_at = ? AND users.auth_revision = session.auth_revision AND users.is_enabled = 1`,
    ).get(hashToken(identity.token), identity.userId, identity.authRevision, identity.createdAt) as
      | SessionUserRow
      | undefined
  } catch (error) {
    throw sessionDenied(error)
  }
}

/** A map that holds anything but true and false was damaged: it grants nothing, not even a session. */
function parseStoredPermissions(text: string): UserPermissions | undefined {
  const permissions = parseJson(text)
  const isSound =
    isRecord(permissions) && Object.values(permissions).every((granted) => typeof granted === 'boolean')
  return isSound ? permissions : undefined
}

function hashToken(token: string): string {
  return createHash('sha256').update(token).digest('hex')
}
