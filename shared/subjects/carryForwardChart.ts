import { findNonLeafCodes } from './leafCodes.ts'
import { isCarryForwardSourceCategory, isCarryForwardTargetCategory } from './subjectCategoryRules.ts'

export interface CarryForwardSubject {
  code: string
  name: string
  category: string
  parent_code: string | null
}

/** A ledger's subjects as the carry-forward sees them; each map is by code, in the order of the chart. */
export interface CarryForwardChart {
  standardType: string
  subjects: ReadonlyMap<string, CarryForwardSubject>
  /** The leaves whose result is carried. */
  sources: ReadonlyMap<string, CarryForwardSubject>
  /** The leaves that may receive it. */
  targets: ReadonlyMap<string, CarryForwardSubject>
}

export function toCarryForwardChart(
  standardType: string,
  subjects: readonly CarryForwardSubject[],
): CarryForwardChart {
  const nonLeafCodes = findNonLeafCodes(subjects)
  const leaves = subjects.filter(({ code }) => !nonLeafCodes.has(code))
  return {
    standardType,
    subjects: byCode(subjects),
    sources: byCode(leaves.filter(({ category }) => isCarryForwardSourceCategory(standardType, category))),
    targets: byCode(leaves.filter((subject) => isInTargetRange(standardType, subject))),
  }
}

/** The year's profit, or the two kinds of net assets, with all below them. */
export function isInTargetRange(standardType: string, { code, category }: CarryForwardSubject): boolean {
  return (
    isCarryForwardTargetCategory(standardType, category) &&
    getAllowedTargetPrefixes(standardType).some((prefix) => code.startsWith(prefix))
  )
}

/** Where the standard's own chart carries a subject. Non-profit codes that end in 02 are the restricted ones. */
export function getDefaultTarget(standardType: string, sourceCode: string): string {
  if (standardType !== 'npo') return '4103'
  return sourceCode.endsWith('02') ? '3102' : '3101'
}

/** "6001 主营业务收入"; the code alone for a subject that has no name, or is gone. */
export function formatSubjectLabel({ subjects }: CarryForwardChart, code: string): string {
  return `${code} ${subjects.get(code)?.name ?? ''}`.trim()
}

export function formatSubjectList(chart: CarryForwardChart, codes: readonly string[]): string {
  return codes.map((code) => formatSubjectLabel(chart, code)).join('、')
}

function getAllowedTargetPrefixes(standardType: string): string[] {
  return standardType === 'npo' ? ['3101', '3102'] : ['4103']
}

function byCode(subjects: readonly CarryForwardSubject[]): Map<string, CarryForwardSubject> {
  return new Map(subjects.map((subject) => [subject.code, subject]))
}
