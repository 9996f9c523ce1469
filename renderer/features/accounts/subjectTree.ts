import {
  getSubjectCategoryLabel,
  getSubjectCategoryNodeCode,
  getSubjectCategoryOrder,
  type StandardType,
} from '../../../shared/accountingStandards.ts'
import type { SubjectRow } from '../../../shared/contracts/requests/subject.ts'

/** A line of the chart: a category, or a subject below it. */
export interface TreeRow {
  kind: 'category' | 'subject'
  id: string | number
  code: string
  name: string
  /** The code of the line above it; null for a category. */
  logicalParent: string | null
  /** 0 for a category. */
  logicalLevel: number
  row?: SubjectRow
}

export interface SubjectTree {
  categories: TreeRow[]
  childrenByCode: ReadonlyMap<string | null, TreeRow[]>
}

/** Each category of the standard that has subjects, and these below the parents that they name. */
export function buildSubjectTree(
  subjects: readonly SubjectRow[],
  standard: StandardType | undefined,
): SubjectTree {
  const subjectsByCategory = Map.groupBy(subjects, ({ category }) => category)
  const categories: TreeRow[] = []
  const subjectRows: TreeRow[] = []
  for (const category of getSubjectCategoryOrder(standard)) {
    const ofCategory = subjectsByCategory.get(category)
    if (!ofCategory) continue
    const code = getSubjectCategoryNodeCode(category)
    const name = getSubjectCategoryLabel(standard ?? '', category)
    categories.push({ kind: 'category', id: code, code, name, logicalParent: null, logicalLevel: 0 })
    subjectRows.push(...ofCategory.map((subject) => toTreeRow(subject, code)))
  }
  return { categories, childrenByCode: Map.groupBy(subjectRows, ({ logicalParent }) => logicalParent) }
}

function toTreeRow(subject: SubjectRow, categoryCode: string): TreeRow {
  const { id, code, name, parent_code, level } = subject
  return {
    kind: 'subject',
    id,
    code,
    name,
    logicalParent: parent_code || categoryCode,
    logicalLevel: level,
    row: subject,
  }
}

/** The lines in sight: the categories, and below each open line those that name it as their parent. */
export function listVisibleRows(
  { categories, childrenByCode }: SubjectTree,
  expandedCodes: ReadonlySet<string>,
): TreeRow[] {
  const visible: TreeRow[] = []
  const show = (row: TreeRow) => {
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
