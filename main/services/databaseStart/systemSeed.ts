import type { DatabaseSync } from 'node:sqlite'
import { PERMISSION_KEYS } from '../../../shared/contracts/permissions.ts'
import { hashPassword, isPlainTextPassword, LOCKED_PASSWORD_HASH } from '../../security/password.ts'
import { isLocked, listEnabledAdmins } from '../users/userAccounts.ts'
import { InitialPasswordRequiredError, readInitialPassword } from './initialPassword.ts'

export interface AdminSeedOptions {
  /** The first password of the administrator. Without it the environment's is taken. */
  initialAdminPassword?: string
  /** Nobody can be asked now: without a password the next start adds the administrator. */
  mayLackAdmin?: boolean
}

/** What the books need beside their tables: an administrator, two settings, and no readable password. */
export function seedSystem(db: DatabaseSync, options: AdminSeedOptions): void {
  seedAdminUser(db, options)
  const insertSetting = db.prepare('INSERT OR IGNORE INTO system_settings (key, value) VALUES (?, ?)')
  insertSetting.run('allow_same_maker_auditor', '0')
  insertSetting.run('wallpaper_path', '')
  hashPlainTextPasswords(db)
}

function seedAdminUser(db: DatabaseSync, options: AdminSeedOptions): void {
  if (db.prepare("SELECT 1 FROM users WHERE username = 'admin'").get()) return
  const passwordHash = chooseAdminHash(db, options)
  if (!passwordHash) return
  const permissions = JSON.stringify(Object.fromEntries(PERMISSION_KEYS.map((key) => [key, true])))
  db.prepare(
    `INSERT INTO users (username, real_name, password_hash, permissions, is_admin)
     VALUES ('admin', '超级管理员', ?, ?, 1)`,
  ).run(passwordHash, permissions)
}

/** Where another administrator can sign in and set a password, nobody has to be asked: the account is locked. */
function chooseAdminHash(
  db: DatabaseSync,
  { initialAdminPassword, mayLackAdmin }: AdminSeedOptions,
): string | undefined {
  const password = initialAdminPassword || readInitialPassword()
  if (password) return hashPassword(password)
  if (!listEnabledAdmins(db).every(isLocked)) return LOCKED_PASSWORD_HASH
  if (mayLackAdmin) return undefined
  throw new InitialPasswordRequiredError()
}

/** Very old releases stored passwords as they were typed. */
function hashPlainTextPasswords(db: DatabaseSync): void {
  const users = db.prepare('SELECT id, password_hash FROM users').all() as {
    id: number
    password_hash: string
  }[]
  const update = db.prepare('UPDATE users SET password_hash = ? WHERE id = ?')
  for (const { id, password_hash: stored } of users) {
    if (isPlainTextPassword(stored)) update.run(hashPassword(stored), id)
  }
}
