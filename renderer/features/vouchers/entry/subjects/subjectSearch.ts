import type { SubjectRow } from '../../../../../shared/contracts/requests/subject.ts'
import type { SearchableSubject } from './subjectChart.ts'

const MOST_MATCHES = 20

/** The subjects that take postings and have the keyword in their code or name, best matches first. */
export function filterLeafVoucherSubjectsByKeyword(
  leaves: SearchableSubject[],
  typedKeyword: string,
): SubjectRow[] {
  const keyword = typedKeyword.trim().toLowerCase()
  if (!keyword) return []
  const byPriority: SubjectRow[][] = [[], [], [], [], []]
  for (const leaf of leaves) byPriority[measureVoucherSubjectMatchPriority(leaf, keyword)]?.push(leaf.subject)
  return byPriority.flat().slice(0, MOST_MATCHES)
}

/** Ranks a subject from 0 for the best match to 5 for none. */
export function measureVoucherSubjectMatchPriority(
  { code, name }: Pick<SearchableSubject, 'code' | 'name'>,
  keyword: string,
): number {
  if (code === keyword) return 0
  if (code.startsWith(keyword)) return 1
  if (name.startsWith(keyword)) return 2
  if (code.includes(keyword)) return 3
  return name.includes(keyword) ? 4 : 5
}
