import { getSubjectCategoryNodeCode, type StandardType } from '../../../shared/accountingStandards.ts'
import type { SubjectRow } from '../../../shared/contracts/requests/subject.ts'
import { listSubjectTreeRows, type SubjectTreeRow } from '../../state/subjects/subjectTreeRows.ts'

export interface SubjectTree {
  categories: SubjectTreeRow[]
  childrenByCode: ReadonlyMap<string | null, SubjectTreeRow[]>
}

/** Each category of the standard that has subjects, followed by these, each with the parent that it names. */
export function listChartRows(
  subjects: readonly SubjectRow[],
  standard: StandardType | undefined,
): SubjectTreeRow[] {
  return listSubjectTreeRows(subjects, standard, ({ parent_code, level }) => ({
    parentCode: parent_code,
    level,
  }))
}

export function buildSubjectTree(
  subjects: readonly SubjectRow[],
  standard: StandardType | undefined,
): SubjectTree {
  const childrenByCode = Map.groupBy(listChartRows(subjects, standard), ({ logicalParent }) => logicalParent)
  return { categories: childrenByCode.get(null) ?? [], childrenByCode }
}

/** The lines in sight: the categories, and below each open line those that name it as their parent. */
export function listVisibleRows(
  { categories, childrenByCode }: SubjectTree,
  expandedCodes: ReadonlySet<string>,
): SubjectTreeRow[] {
  const visible: SubjectTreeRow[] = []
  const show = (row: SubjectTreeRow) => {
    visible.push(row)
    if (expandedCodes.has(row.code)) childrenByCode.get(row.code)?.forEach(show)
  }
  categories.forEach(show)
  return visible
}

/** The codes to open so that what lies directly below a subject is in sight. */
export function listCodesToOpen(
  subjectByCode: ReadonlyMap<string, SubjectRow>,
  subjectCode: string,
): Set<string> {
  const codes = new Set<string>()
  let subject = subjectByCode.get(subjectCode)
  while (subject && !codes.has(subject.code)) {
    codes.add(subject.code)
    if (!subject.parent_code) codes.add(getSubjectCategoryNodeCode(subject.category))
    subject = subjectByCode.get(subject.parent_code ?? '')
  }
  return codes
}
