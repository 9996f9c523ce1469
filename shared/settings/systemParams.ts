/** The parameters that the agency sets for all users and ledgers: what each may be, the default first. */
export const SYSTEM_PARAM_DEFINITIONS = {
  allow_same_maker_auditor: ['0', '1'],
  default_voucher_word: ['记', '转', '收', '付'],
  new_voucher_date_strategy: ['last_voucher_date', 'period_start'],
  voucher_list_default_status: ['all', 'pending', 'audited', 'posted'],
} as const

export type SystemParamKey = keyof typeof SYSTEM_PARAM_DEFINITIONS

export type SystemParamSnapshot = { [Key in SystemParamKey]: (typeof SYSTEM_PARAM_DEFINITIONS)[Key][number] }

export const SYSTEM_PARAM_KEYS = Object.keys(SYSTEM_PARAM_DEFINITIONS) as readonly SystemParamKey[]

/** The parameters that every user may read: the voucher screens start with them. */
export const RUNTIME_DEFAULT_KEYS = [
  'default_voucher_word',
  'new_voucher_date_strategy',
  'voucher_list_default_status',
] as const satisfies SystemParamKey[]

export function isSystemParamKey(key: unknown): key is SystemParamKey {
  return SYSTEM_PARAM_KEYS.includes(key as SystemParamKey)
}

/** The value as it is to be stored. */
export function normalizeSystemParamValue(key: SystemParamKey, value: unknown): string {
  if (typeof value !== 'string') throw new Error(`系统参数 ${key} 的值必须为文本`)
  const allowed = findAllowedValue(key, value)
  if (allowed === undefined) throw new Error(`系统参数 ${key} 的值无效`)
  return allowed
}

/** The parameters from their stored texts. What the books hold beside the allowed values never shows. */
export function readSystemParams(
  findStored: (key: SystemParamKey) => string | undefined,
): SystemParamSnapshot {
  const entries = SYSTEM_PARAM_KEYS.map((key) => [key, normalizeReadableValue(key, findStored(key))])
  return Object.fromEntries(entries)
}

function normalizeReadableValue(key: SystemParamKey, stored = ''): string {
  return findAllowedValue(key, stored) ?? SYSTEM_PARAM_DEFINITIONS[key][0]
}

function findAllowedValue(key: SystemParamKey, text: string): string | undefined {
  return SYSTEM_PARAM_DEFINITIONS[key].find((allowed) => allowed === text.trim())
}
