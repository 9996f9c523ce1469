import {
  getSubjectCategoryLabel,
  getSubjectCategoryNodeCode,
  getSubjectCategoryOrder,
  type StandardType,
} from '../../../shared/accountingStandards.ts'
import type { SubjectRow } from '../../../shared/contracts/requests/subject.ts'

/** A line in the tree of a ledger's subjects: a category, or a subject below it. */
export interface SubjectTreeRow {
  kind: 'category' | 'subject'
  id: string | number
  code: string
  name: string
  /** The code of the line above it; null for a category. */
  logicalParent: string | null
  /** A category has level 0. */
  logicalLevel: number
  row?: SubjectRow
}

/** Where a subject stands. One without a parent stands directly below its category. */
export interface SubjectPlace {
  parentCode: string | null | undefined
  level: number
}

/** Each category of the standard that has subjects, followed by these. */
export function listSubjectTreeRows(
  subjects: readonly SubjectRow[],
  standard: StandardType | undefined,
  findPlace: (subject: SubjectRow) => SubjectPlace,
): SubjectTreeRow[] {
  const subjectsByCategory = Map.groupBy(subjects, ({ category }) => category)
  return getSubjectCategoryOrder(standard).flatMap((category): SubjectTreeRow[] => {
    const ofCategory = subjectsByCategory.get(category)
    if (!ofCategory) return []
    const code = getSubjectCategoryNodeCode(category)
    const name = getSubjectCategoryLabel(standard ?? '', category)
    return [
      { kind: 'category', id: code, code, name, logicalParent: null, logicalLevel: 0 },
      ...ofCategory.map((row) => toTreeRow(row, findPlace(row), code)),
    ]
  })
}

function toTreeRow(
  row: SubjectRow,
  { parentCode, level }: SubjectPlace,
  categoryCode: string,
): SubjectTreeRow {
  const { id, code, name } = row
  return {
    kind: 'subject',
    id,
    code,
    name,
    logicalParent: parentCode || categoryCode,
    logicalLevel: level,
    row,
  }
}
