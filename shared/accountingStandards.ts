/** The two accounting standards: `enterprise`, and `npo` for non-profit organisations. */
export const STANDARD_TYPES = ['enterprise', 'npo'] as const

export type StandardType = (typeof STANDARD_TYPES)[number]

export const STANDARD_LABEL: Record<StandardType, string> = {
  enterprise: '企业会计准则（CAS）',
  npo: '民间非营利组织会计制度',
}

export function isStandardType(value: unknown): value is StandardType {
  return STANDARD_TYPES.some((standardType) => standardType === value)
}

export const ALL_SUBJECT_CATEGORIES = [
  'asset',
  'liability',
  'common',
  'equity',
  'cost',
  'profit_loss',
  'net_assets',
  'income',
  'expense',
] as const

export type SubjectCategory = (typeof ALL_SUBJECT_CATEGORIES)[number]

const CATEGORY_LABELS: Record<SubjectCategory, string> = {
  asset: '资产类',
  liability: '负债类',
  common: '共同类',
  equity: '所有者权益类',
  cost: '成本类',
  profit_loss: '损益类',
  net_assets: '净资产类',
  income: '收入类',
  expense: '费用类',
}

/** The categories that new subjects of a standard may take, in the order in which every list shows them. */
export const ALLOWED_CATEGORIES: Record<StandardType, readonly SubjectCategory[]> = {
  enterprise: ['asset', 'liability', 'common', 'equity', 'cost', 'profit_loss'],
  npo: ['asset', 'liability', 'net_assets', 'income', 'expense'],
}

/** The order for the subjects of a ledger; without a ledger it is that of the enterprise standard. */
export function getSubjectCategoryOrder(standardType: string | null | undefined): readonly SubjectCategory[] {
  return ALLOWED_CATEGORIES[standardType === 'npo' ? 'npo' : 'enterprise']
}

/** The place of a category in a tree of subjects. No subject has such a code. */
export function getSubjectCategoryNodeCode(category: string): string {
  return `__category__${category}`
}

export interface CategoryOption {
  value: SubjectCategory
  label: string
}

export const CATEGORY_OPTIONS: Record<StandardType, readonly CategoryOption[]> = {
  enterprise: ALLOWED_CATEGORIES.enterprise.map(toCategoryOption),
  npo: ALLOWED_CATEGORIES.npo.map(toCategoryOption),
}

function toCategoryOption(value: SubjectCategory): CategoryOption {
  return { value, label: CATEGORY_LABELS[value] }
}

/** The label of a ledger's subject. Older non-profit books still hold their net assets as `equity`. */
export function getSubjectCategoryLabel(standardType: string, category: string): string {
  if (standardType === 'npo' && category === 'equity') return CATEGORY_LABELS.net_assets
  return Object.hasOwn(CATEGORY_LABELS, category) ? CATEGORY_LABELS[category as SubjectCategory] : category
}
