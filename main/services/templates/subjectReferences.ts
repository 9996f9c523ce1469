/*
 * Turns a standard's built-in chart into references for its top-level subjects and derives from
 * them the subjects that a period-end closing may target. The targets are computed for both
 * standards when the module loads, and later calls only look them up. Entry checks and the
 * workbook's drop-down list both use this list, so they offer and recognize the same targets.
 */
import { getSubjectCategoryLabel, type StandardType } from '../../../shared/accountingStandards.ts'
import type { TopLevelSubjectReference } from '../../../shared/contracts/subjectTemplates.ts'
import { compareByCode, listCarryForwardTargets } from '../../../shared/subjects/subjectTemplateRules.ts'
import { getStandardSubjects } from '../../database/seed/index.ts'

/** The top-level subjects of a standard's built-in chart, by code. */
export function getStandardTopLevelSubjectReferences(standardType: StandardType): TopLevelSubjectReference[] {
  // A subject without a parent code is top-level. filter and map build new arrays, so the sort
  // does not reorder the chart itself.
  return getStandardSubjects(standardType)
    .filter((subject) => !subject.parent_code)
    .map((subject) => ({
      code: subject.code,
      name: subject.name,
      category: subject.category,
      balanceDirection: subject.balance_direction,
      categoryLabel: getSubjectCategoryLabel(standardType, subject.category),
      isCashFlow: subject.is_cash_flow ?? false,
    }))
    .sort(compareByCode)
}

/** Found once: every entry of every template looks its target up here. */
const CARRY_FORWARD_TARGETS: Record<StandardType, readonly TopLevelSubjectReference[]> = {
  enterprise: listCarryForwardTargets('enterprise', getStandardTopLevelSubjectReferences('enterprise')),
  npo: listCarryForwardTargets('npo', getStandardTopLevelSubjectReferences('npo')),
}

/**
 * Every caller gets the same array, so changing it would change all later lookups.
 */
export function getCarryForwardTargetReferences(
  standardType: StandardType,
): readonly TopLevelSubjectReference[] {
  return CARRY_FORWARD_TARGETS[standardType]
}
