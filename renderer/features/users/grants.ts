import type { PermissionKey } from '../../../shared/contracts/permissions.ts'
import type { UserOutput } from '../../../shared/contracts/requests/auth.ts'

/** What a user may do, and with which ledgers. */
export interface Grants {
  permissions: Record<PermissionKey, boolean>
  /** The ids stand in ascending order. */
  ledgerIds: number[]
}

/** Those that the screen offers; `unbookkeep` travels along as it is. */
export const PERMISSION_OPTIONS: readonly { key: PermissionKey; label: string }[] = [
  { key: 'voucher_entry', label: '凭证录入' },
  { key: 'audit', label: '审核' },
  { key: 'bookkeeping', label: '记账' },
  { key: 'system_settings', label: '系统设置' },
  { key: 'ledger_settings', label: '账套设置' },
]

/** A new user keys in vouchers. */
const DEFAULT_PERMISSIONS: Grants['permissions'] = {
  voucher_entry: true,
  audit: false,
  bookkeeping: false,
  unbookkeep: false,
  system_settings: false,
  ledger_settings: false,
}

export const DEFAULT_GRANTS: Grants = { permissions: DEFAULT_PERMISSIONS, ledgerIds: [] }

/** A permission that was never stored takes the one of a new user. */
export function storedGrants({ permissions, ledgerIds }: UserOutput): Grants {
  return { permissions: { ...DEFAULT_PERMISSIONS, ...permissions }, ledgerIds }
}

export function togglePermission(grants: Grants, key: PermissionKey): Grants {
  return { ...grants, permissions: { ...grants.permissions, [key]: !grants.permissions[key] } }
}

export function toggleLedger(grants: Grants, ledgerId: number): Grants {
  return { ...grants, ledgerIds: toggleLedgerId(grants.ledgerIds, ledgerId) }
}

export function toggleLedgerId(ledgerIds: readonly number[], id: number): number[] {
  if (ledgerIds.includes(id)) return ledgerIds.filter((other) => other !== id)
  return [...ledgerIds, id].sort((one, other) => one - other)
}

/**
 * The edits of a user's grants that are still worth keeping; null when nothing differs from what is stored. A ledger
 * deleted in the meantime can be neither granted nor unticked.
 */
export function keepEdits(
  edits: Grants | null,
  stored: Grants,
  ledgers: readonly { id: number }[],
): Grants | null {
  if (!edits) return null
  const ledgerIds = edits.ledgerIds.filter((id) => ledgers.some((ledger) => ledger.id === id))
  const kept = ledgerIds.length === edits.ledgerIds.length ? edits : { ...edits, ledgerIds }
  return isSameGrants(kept, stored) ? null : kept
}

function isSameGrants(one: Grants, other: Grants): boolean {
  return (
    PERMISSION_OPTIONS.every(({ key }) => one.permissions[key] === other.permissions[key]) &&
    one.ledgerIds.join() === other.ledgerIds.join()
  )
}
