import type { DatabaseSync } from 'node:sqlite'
import type { UserPermissions } from '../../../shared/contracts/permissions.ts'
import type { UserOutput } from '../../../shared/contracts/requests/auth.ts'
import { isRecord } from '../../../shared/isRecord.ts'
import { parseJson } from '../../../shared/parseJson.ts'
import { sqliteErrorCode } from '../../runtime/sqliteErrors.ts'
import { hashPassword, LOCKED_PASSWORD_HASH } from '../../security/password.ts'
import { listUserLedgerIds } from './userLedgerAccess.ts'

export interface UserRow {
  id: number
  username: string
  real_name: string
  password_hash: string
  permissions: string
  is_admin: number
  is_enabled: number
}

export interface NewUser {
  username: string
  realName: string
  password: string
  permissions: UserPermissions
}

/** What is absent stays as it is. */
export interface UserChanges {
  realName?: string
  password?: string
  permissions?: UserPermissions
  isAdmin?: boolean
  isEnabled?: boolean
}

const COLUMNS = 'id, username, real_name, password_hash, permissions, is_admin, is_enabled'

export function findUserByUsername(db: DatabaseSync, username: string): UserRow | undefined {
  return db.prepare(`SELECT ${COLUMNS} FROM users WHERE username = ?`).get(username) as UserRow | undefined
}

export function findUser(db: DatabaseSync, userId: number): UserRow | undefined {
  return db.prepare(`SELECT ${COLUMNS} FROM users WHERE id = ?`).get(userId) as UserRow | undefined
}

export function listUsers(db: DatabaseSync): UserOutput[] {
  const rows = db.prepare(`SELECT ${COLUMNS} FROM users ORDER BY id`).all() as unknown as UserRow[]
  return rows.map((row) => mapUserOutput(db, row))
}

/** A new user is enabled and no administrator. */
export function insertUser(db: DatabaseSync, user: NewUser): number {
  const { lastInsertRowid } = db
    .prepare('INSERT INTO users (username, real_name, password_hash, permissions) VALUES (?, ?, ?, ?)')
    .run(user.username, user.realName, hashPassword(user.password), JSON.stringify(user.permissions))
  return Number(lastInsertRowid)
}

/** Every change but that of the real name ends the user's sessions. */
export function updateUser(db: DatabaseSync, userId: number, changes: UserChanges): void {
  const { realName, password, permissions, isAdmin, isEnabled } = changes
  db.prepare(
    `UPDATE users SET
       is_admin = COALESCE(?, is_admin),
       is_enabled = COALESCE(?, is_enabled),
       real_name = COALESCE(?, real_name),
       password_hash = COALESCE(?, password_hash),
       permissions = COALESCE(?, permissions)
     WHERE id = ?`,
  ).run(
    isAdmin === undefined ? null : Number(isAdmin),
    isEnabled === undefined ? null : Number(isEnabled),
    realName ?? null,
    password === undefined ? null : hashPassword(password),
    permissions ? JSON.stringify(permissions) : null,
    userId,
  )
}

export function deleteUser(db: DatabaseSync, userId: number): void {
  try {
    db.prepare('DELETE FROM users WHERE id = ?').run(userId)
  } catch (cause) {
    if (sqliteErrorCode(cause) !== 'SQLITE_CONSTRAINT_FOREIGNKEY') throw cause
    throw new Error('该用户经手过凭证（制单、审核、记账）或生成过报表，账簿须保留其姓名，不能删除', { cause })
  }
}

export function listEnabledAdmins(db: DatabaseSync): UserRow[] {
  return db
    .prepare(`SELECT ${COLUMNS} FROM users WHERE is_admin = 1 AND is_enabled = 1 ORDER BY id`)
    .all() as unknown as UserRow[]
}

/** Nobody can sign in to such an account before an administrator sets its password. */
export function isLocked(user: UserRow): boolean {
  return user.password_hash === LOCKED_PASSWORD_HASH
}

export function mapUserOutput(db: DatabaseSync, row: UserRow): UserOutput {
  const isAdmin = row.is_admin === 1
  return {
    id: row.id,
    username: row.username,
    realName: row.real_name,
    permissions: parsePermissions(row.permissions),
    isAdmin,
    isEnabled: row.is_enabled === 1,
    ledgerIds: isAdmin ? [] : listUserLedgerIds(db, row.id),
  }
}

/** The user as the audit trail keeps it: as stored, without the password. Null when there is no such user. */
export function userAuditSnapshot(db: DatabaseSync, userId: number): Record<string, unknown> | null {
  const row = findUser(db, userId)
  if (!row) return null
  const { password_hash: _secret, ...stored } = row
  return { ...stored, ledgerIds: listUserLedgerIds(db, userId) }
}

/** Any key may stand in the map; whatever its value is, it grants or it does not. */
export function toPermissions(record: Record<string, unknown>): UserPermissions {
  return Object.fromEntries(Object.entries(record).map(([key, granted]) => [key, Boolean(granted)]))
}

/** For display only: a damaged map shows as empty. Signing in refuses it. */
function parsePermissions(text: string): UserPermissions {
  const permissions = parseJson(text)
  return isRecord(permissions) ? toPermissions(permissions) : {}
}
