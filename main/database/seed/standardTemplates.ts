/*
 * Describes the built-in standards for a choice between them. The sizes are counted from the
 * charts at each call, so they follow a changed chart without an edit here.
 */
import type { StandardTemplateSummary } from '../../../shared/contracts/subjectTemplates.ts'
import { getStandardSubjects } from './subjectSeed.ts'

/** The two built-in standards with the size of their charts. */
export function getStandardTemplateSummaries(): StandardTemplateSummary[] {
  return [
    {
      standardType: 'enterprise',
      name: '企业会计准则（CAS 2026）',
      ...countSubjects('enterprise'),
      hasRestrictedSubAccounts: false,
    },
    {
      standardType: 'npo',
      name: '民间非营利组织会计制度（2026）',
      ...countSubjects('npo'),
      hasRestrictedSubAccounts: true,
    },
  ]
}

/**
 * A subject without a parent code counts as top level, whatever its level field says.
 */
function countSubjects(standardType: string) {
  const subjects = getStandardSubjects(standardType)
  return {
    subjectCount: subjects.length,
    topLevelCount: subjects.filter((subject) => !subject.parent_code).length,
  }
}
