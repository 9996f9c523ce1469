import type { DatabaseSync } from 'node:sqlite'
import type { PermissionKey } from '../../../shared/contracts/permissions.ts'
import { prepareOnce } from '../../database/prepareOnce.ts'
import { refusal } from '../../runtime/commandError.ts'
import { resolveSessionActor, sessionDenied } from '../../security/sessionAuthority.ts'
import type { CommandActor } from '../../security/sessionIdentity.ts'
import type { CommandContext } from './types.ts'

/** Puts the user's present rights into the context, or refuses when the session has ended meanwhile. */
export function refreshActor(context: CommandContext): void {
  if (!context.actor) return
  context.actor = resolveSessionActor(context.db, context.actor.session, context.actor.source)
}

export function requireCommandActor(actor: CommandActor | null): CommandActor {
  if (!actor) throw sessionDenied()
  return actor
}

export function requireCommandAdmin(actor: CommandActor | null): CommandActor {
  const user = requireCommandActor(actor)
  if (!user.isAdmin) throw refusal('FORBIDDEN', '无权限：仅管理员可执行该操作')
  return user
}

export function requireCommandPermission(
  actor: CommandActor | null,
  permission: PermissionKey,
): CommandActor {
  const user = requireCommandActor(actor)
  if (!user.isAdmin && user.permissions[permission] !== true) {
    throw refusal('FORBIDDEN', '无权限执行该操作', { permission })
  }
  return user
}

/** Whether the ledger exists is the caller's question: administrators pass for any id. */
export function requireCommandLedgerAccess(
  db: DatabaseSync,
  actor: CommandActor | null,
  ledgerId: number,
): CommandActor {
  const user = requireCommandActor(actor)
  if (user.isAdmin) return user
  const grants = prepareOnce(db, 'SELECT 1 FROM user_ledger_permissions WHERE user_id = ? AND ledger_id = ?')
  const grant = grants.get(user.id, ledgerId)
  // Answered like a lost login, so that nobody learns which ledgers exist.
  if (!grant) throw sessionDenied()
  return user
}

/** For whoever sets a ledger up: its subjects, rules, opening balances and the ledger itself. */
export function requireLedgerSettings({ db, actor }: CommandContext, ledgerId: number): void {
  requireCommandPermission(actor, 'ledger_settings')
  requireCommandLedgerAccess(db, actor, ledgerId)
}

/** Loads a record of a ledger's set-up by its own id. Nobody without the permission learns whether it exists. */
export function loadForSettings<Row extends { ledger_id: number }>(
  { db, actor }: CommandContext,
  load: (db: DatabaseSync, id: number) => Row,
  id: number,
): Row {
  requireCommandPermission(actor, 'ledger_settings')
  const row = load(db, id)
  requireCommandLedgerAccess(db, actor, row.ledger_id)
  return row
}

export function assertRiskConfirmed(
  isConfirmed: boolean | undefined,
  message = '该操作风险较高，请显式确认后再执行',
): void {
  if (isConfirmed !== true) {
    throw refusal('RISK_CONFIRMATION_REQUIRED', message, { riskConfirmed: false })
  }
}
