import type { StandardType } from '../../../../../shared/accountingStandards.ts'
import type { SubjectRow } from '../../../../../shared/contracts/requests/subject.ts'
import { describeCoded } from '../../../../state/subjects/describeCoded.ts'
import { listSubjectTreeRows, type SubjectTreeRow } from '../../../../state/subjects/subjectTreeRows.ts'
import type { Message } from '../../../../ui/index.ts'

/** How the subjects of a ledger stand below each other, read from their codes rather than their stored levels. */
export interface SubjectHierarchy {
  /** A subject at the top has null for its parent. */
  logicalParentByCode: ReadonlyMap<string, string | null>
  /** A subject at the top has level 1. */
  logicalLevelByCode: ReadonlyMap<string, number>
  /** A subject that is not among them takes postings. */
  hasChildrenCodes: ReadonlySet<string>
}

/** A ledger's subjects with all that typing and choosing needs of them, worked out once for each list. */
export interface SubjectChart {
  /** Why there is none yet, where it could not be read. */
  failure?: Message
  subjects: SubjectRow[]
  subjectByCode: ReadonlyMap<string, SubjectRow>
  hierarchy: SubjectHierarchy
  pathByCode: ReadonlyMap<string, string>
  searchableLeaves: SearchableSubject[]
  treeRowByCode: ReadonlyMap<string, SubjectTreeRow>
  /** The nodes of the tree that have others below them. */
  treeParentCodes: ReadonlySet<string>
}

export interface SearchableSubject {
  subject: SubjectRow
  code: string
  name: string
}

export function buildSubjectChart(subjects: SubjectRow[], standard: StandardType | undefined): SubjectChart {
  const hierarchy = buildSubjectHierarchy(subjects)
  const subjectByCode = new Map(subjects.map((subject) => [subject.code, subject]))
  const treeRows = buildSubjectTreeRows(subjects, hierarchy, standard)
  return {
    subjects,
    subjectByCode,
    hierarchy,
    pathByCode: new Map(
      subjects.map(({ code }) => [
        code,
        buildVoucherSubjectPath(code, subjectByCode, hierarchy.logicalParentByCode),
      ]),
    ),
    searchableLeaves: listSearchableLeaves(subjects, hierarchy.hasChildrenCodes),
    treeRowByCode: new Map(treeRows.map((row) => [row.code, row])),
    treeParentCodes: new Set(treeRows.flatMap(({ logicalParent }) => logicalParent ?? [])),
  }
}

export function buildSubjectHierarchy(subjects: SubjectRow[]): SubjectHierarchy {
  const codes = new Set(subjects.map(({ code }) => code))
  const codesByCategory = Map.groupBy(subjects, ({ category }) => category)
  const siblings = new Map(
    [...codesByCategory].map(([category, rows]) => [category, new Set(rows.map(({ code }) => code))]),
  )
  const logicalParentByCode = new Map(
    subjects.map((subject) => [
      subject.code,
      findNamedParent(subject, codes) ?? findLongestPrefix(subject.code, siblings.get(subject.category)!),
    ]),
  )
  const logicalLevelByCode = new Map<string, number>()
  for (const { code } of subjects) {
    let level = 1
    for (let parent = logicalParentByCode.get(code); parent; parent = logicalParentByCode.get(parent)) level++
    logicalLevelByCode.set(code, level)
  }
  const hasChildrenCodes = new Set([...logicalParentByCode.values()].filter((code) => code !== null))
  return { logicalParentByCode, logicalLevelByCode, hasChildrenCodes }
}

/** The stored parent, which may belong to another category. */
function findNamedParent({ code, parent_code }: SubjectRow, codes: Set<string>): string | null {
  const isParent =
    parent_code && parent_code !== code && code.startsWith(parent_code) && codes.has(parent_code)
  return isParent ? parent_code : null
}

function findLongestPrefix(code: string, codes: Set<string>): string | null {
  for (let length = code.length - 1; length > 0; length--) {
    const prefix = code.slice(0, length)
    if (codes.has(prefix)) return prefix
  }
  return null
}

/** A subject with all those above it, from the top: "1002 银行存款 > 100201 工商银行". */
export function buildVoucherSubjectPath(
  code: string,
  subjectByCode: ReadonlyMap<string, SubjectRow>,
  logicalParentByCode: SubjectHierarchy['logicalParentByCode'],
): string {
  const segments: string[] = []
  let subject = subjectByCode.get(code)
  while (subject) {
    segments.unshift(describeCoded(subject))
    subject = subjectByCode.get(logicalParentByCode.get(subject.code) ?? '')
  }
  return segments.join(' > ')
}

/** Each category of the standard that has subjects, followed by these. */
export function buildSubjectTreeRows(
  subjects: SubjectRow[],
  { logicalParentByCode, logicalLevelByCode }: SubjectHierarchy,
  standard: StandardType | undefined,
): SubjectTreeRow[] {
  return listSubjectTreeRows(subjects, standard, ({ code }) => ({
    parentCode: logicalParentByCode.get(code),
    level: logicalLevelByCode.get(code) ?? 1,
  }))
}

/** Short codes first, then as text: the order in which equally good matches stand. */
function listSearchableLeaves(subjects: SubjectRow[], hasChildrenCodes: ReadonlySet<string>) {
  return subjects
    .filter(({ code }) => !hasChildrenCodes.has(code))
    .map((subject) => ({
      subject,
      code: subject.code.toLowerCase(),
      name: subject.name.toLowerCase(),
    }))
    .sort((left, right) => left.code.length - right.code.length || (left.code < right.code ? -1 : 1))
}
