import type { PermissionKey, UserPermissions } from '../../../shared/contracts/permissions.ts'

/** What a user may do, and with which ledgers. */
export interface Grants {
  permissions: UserPermissions
  /** The ids stand in ascending order. */
  ledgerIds: number[]
}

/** A permission, or the id of a ledger. */
export type Right = PermissionKey | number

/** What was ticked and unticked and not yet saved. All else stays as the books have it by then. */
export type GrantEdits = ReadonlyMap<Right, boolean>

/** Those that the screen offers. */
export const PERMISSION_OPTIONS: readonly { key: PermissionKey; label: string }[] = [
  { key: 'voucher_entry', label: '凭证录入' },
  { key: 'audit', label: '审核' },
  { key: 'bookkeeping', label: '记账' },
  { key: 'system_settings', label: '系统设置' },
  { key: 'ledger_settings', label: '账套设置' },
]

/** A new user keys in vouchers. */
export const DEFAULT_GRANTS: Grants = {
  permissions: {
    voucher_entry: true,
    audit: false,
    bookkeeping: false,
    unbookkeep: false,
    system_settings: false,
    ledger_settings: false,
  },
  ledgerIds: [],
}

export const NO_EDITS: GrantEdits = new Map()

export function hasRight({ permissions, ledgerIds }: Grants, right: Right): boolean {
  return typeof right === 'number' ? ledgerIds.includes(right) : permissions[right] === true
}

export function applyEdits({ permissions, ledgerIds }: Grants, edits: GrantEdits): Grants {
  const changed = { permissions: { ...permissions }, ledgerIds: new Set(ledgerIds) }
  for (const [right, isGranted] of edits) {
    if (typeof right === 'string') changed.permissions[right] = isGranted
    else if (isGranted) changed.ledgerIds.add(right)
    else changed.ledgerIds.delete(right)
  }
  return { ...changed, ledgerIds: [...changed.ledgerIds].sort((one, other) => one - other) }
}

/** The edits that still differ from what is stored. A ledger deleted in the meantime can be neither given nor taken. */
export function keepEdits(edits: GrantEdits, stored: Grants, ledgers: readonly { id: number }[]): GrantEdits {
  const kept = [...edits].filter(
    ([right, isGranted]) =>
      isGranted !== hasRight(stored, right) &&
      (typeof right === 'string' || ledgers.some(({ id }) => id === right)),
  )
  return kept.length === edits.size ? edits : new Map(kept)
}

/** What has to be sent to store them: all permissions or all ledgers, but only where one of that kind was changed. */
export function listChanges(stored: Grants, edits: GrantEdits): Partial<Grants> {
  const { permissions, ledgerIds } = applyEdits(stored, edits)
  const rights = [...edits.keys()]
  return {
    ...(rights.some((right) => typeof right === 'string') && { permissions }),
    ...(rights.some((right) => typeof right === 'number') && { ledgerIds }),
  }
}
