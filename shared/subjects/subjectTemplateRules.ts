import type { StandardType } from '../accountingStandards.ts'
import type {
  CustomTopLevelSubjectTemplate,
  TopLevelSubjectReference,
} from '../contracts/subjectTemplates.ts'
import { getCarryForwardSourceCategories, getCarryForwardTargetCategories } from './subjectCategoryRules.ts'

const TEMPLATE_NAME_BY_STANDARD: Record<StandardType, string> = {
  enterprise: '企业一级科目模板',
  npo: '民非一级科目模板',
}

/** What a standard has until somebody saves a template for it. */
export function createEmptyTemplate(standardType: StandardType): CustomTopLevelSubjectTemplate {
  return {
    standardType,
    templateName: TEMPLATE_NAME_BY_STANDARD[standardType],
    templateDescription: null,
    updatedAt: null,
    entryCount: 0,
    entries: [],
  }
}

/** Whether a template entry of this category must say where its balance goes at period end. */
export function requiresCarryForwardTarget(standardType: StandardType, category: string): boolean {
  return getCarryForwardSourceCategories(standardType).some((source) => source === category)
}

/** The built-in subjects that templates offer as carry-forward targets. */
export function listCarryForwardTargets(
  standardType: StandardType,
  references: readonly TopLevelSubjectReference[],
): TopLevelSubjectReference[] {
  const categories = getCarryForwardTargetCategories(standardType)
  return references.filter((reference) => categories.includes(reference.category))
}

export function formatCarryForwardTargetOption({ code, name }: { code: string; name: string }): string {
  return `${code} ${name}`
}

const collator = new Intl.Collator('zh-CN')

/** The order of all template lists: by code, with rows that have no code yet at the end. */
export function compareByCode(left: { code: string }, right: { code: string }): number {
  const leftCode = left.code.trim()
  const rightCode = right.code.trim()
  if (!leftCode || !rightCode) return Number(!leftCode) - Number(!rightCode)
  return collator.compare(leftCode, rightCode)
}

export function sortEntriesByCode<Entry extends { code: string }>(
  entries: readonly Entry[],
): (Entry & { sortOrder: number })[] {
  return entries.toSorted(compareByCode).map((entry, index) => ({ ...entry, sortOrder: index + 1 }))
}
