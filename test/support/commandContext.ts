import { join } from 'node:path'
import type { DatabaseSync } from 'node:sqlite'
import { createCommandContext } from '../../main/commands/framework/context.ts'
import type { CommandContext } from '../../main/commands/framework/types.ts'
import { createNodeRuntimeContext, type RuntimeContext } from '../../main/runtime/runtimeContext.ts'
import { issueSession, resolveSessionActor } from '../../main/security/sessionAuthority.ts'
import type { UserPermissions } from '../../shared/contracts/permissions.ts'

export interface TestContextOptions {
  db: DatabaseSync
  username?: string
  permissions?: UserPermissions
  isAdmin?: boolean
  /** The ledgers that the user may open; they must exist. */
  ledgerIds?: number[]
  /** Folders for commands that write files. Without them such a command fails. */
  runtime?: RuntimeContext
  now?: Date
}

/** What a command runs with: a new user, signed in, with exactly these rights. */
export function createTestContext({ db, runtime, now, ...user }: TestContextOptions): CommandContext {
  const userId = insertTestUser(db, user)
  const actor = resolveSessionActor(db, issueSession(db, userId), 'cli')
  return createCommandContext({ db, runtime: runtime ?? createTestRuntime(), actor, now })
}

/** A runtime whose folders lie below the given one; below a file when absent, so that nothing can be written. */
export function createTestRuntime(folder = join(process.execPath, 'no-folder')): RuntimeContext {
  return createNodeRuntimeContext({ appDataPath: folder, documentsPath: join(folder, 'documents') })
}

export function insertTestUser(
  db: DatabaseSync,
  {
    username,
    permissions = {},
    isAdmin = false,
    ledgerIds = [],
  }: Omit<TestContextOptions, 'db' | 'runtime' | 'now'>,
): number {
  const { nextId } = db.prepare('SELECT COALESCE(MAX(id), 0) + 1 AS nextId FROM users').get() as {
    nextId: number
  }
  db.prepare('INSERT INTO users (id, username, real_name, permissions, is_admin) VALUES (?, ?, ?, ?, ?)').run(
    nextId,
    username ?? `user${nextId}`,
    username ?? `user${nextId}`,
    JSON.stringify(permissions),
    isAdmin ? 1 : 0,
  )
  const grant = db.prepare('INSERT INTO user_ledger_permissions (user_id, ledger_id) VALUES (?, ?)')
  for (const ledgerId of ledgerIds) grant.run(nextId, ledgerId)
  return nextId
}
