/** What subjects can be broken down by, in the order in which every screen offers it. */
export const AUXILIARY_CATEGORY_OPTIONS = [
  { value: 'customer', label: '客户' },
  { value: 'supplier', label: '供应商' },
  { value: 'employee', label: '员工' },
  { value: 'project', label: '项目' },
  { value: 'department', label: '部门' },
  { value: 'custom', label: '自定义' },
] as const

export type AuxiliaryCategory = (typeof AUXILIARY_CATEGORY_OPTIONS)[number]['value']

export const AUXILIARY_CATEGORY_VALUES: readonly AuxiliaryCategory[] = AUXILIARY_CATEGORY_OPTIONS.map(
  ({ value }) => value,
)

export function getAuxiliaryLabel(category: string): string {
  return AUXILIARY_CATEGORY_OPTIONS.find(({ value }) => value === category)?.label ?? category
}
