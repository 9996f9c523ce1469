import {
  AUXILIARY_CATEGORY_VALUES,
  type AuxiliaryCategory,
} from '../../../shared/subjects/auxiliaryCategories.ts'

export function normalizeText(value: string, label: string): string {
  const text = value.trim()
  if (!text) throw new Error(`${label}不能为空`)
  return text
}

/** Blank entries do not count. One that is unknown or given twice spoils the whole list. */
export function normalizeAuxiliaryCategories(categories: readonly string[]): AuxiliaryCategory[] {
  const given = categories.map((category) => category.trim()).filter(Boolean)
  const known = given.filter(isAuxiliaryCategory)
  if (new Set(known).size < given.length) throw new Error('辅助项类别不合法')
  return known
}

function isAuxiliaryCategory(text: string): text is AuxiliaryCategory {
  return AUXILIARY_CATEGORY_VALUES.some((category) => category === text)
}
