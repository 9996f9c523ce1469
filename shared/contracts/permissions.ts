export const PERMISSION_KEYS = [
  'voucher_entry',
  'audit',
  'bookkeeping',
  'unbookkeep',
  'system_settings',
  'ledger_settings',
] as const

export type PermissionKey = (typeof PERMISSION_KEYS)[number]

/** A missing key counts as not granted; administrators pass every check. */
export type UserPermissions = Partial<Record<PermissionKey, boolean>>
