import { ALLOWED_CATEGORIES, type StandardType } from '../../../../shared/accountingStandards.ts'
import type { SubjectTemplateEntry } from '../../../../shared/contracts/subjectTemplates.ts'
import {
  requiresCarryForwardTarget,
  sortEntriesByCode,
} from '../../../../shared/subjects/subjectTemplateRules.ts'

/** A template entry in the making. Its code may change, and two rows may share one: only `localId` names it. */
export interface TemplateRow extends SubjectTemplateEntry {
  localId: string
}

/** Makes the rows of one editor, from a stored entry or empty. No id is used twice while the application runs. */
export function createRowMaker(prefix: string): (entry?: SubjectTemplateEntry) => TemplateRow {
  let count = 0
  return (entry) => {
    count += 1
    return { ...EMPTY_ENTRY, sortOrder: count, ...entry, localId: `${prefix}-${count}` }
  }
}

const EMPTY_ENTRY: Omit<SubjectTemplateEntry, 'sortOrder'> = {
  code: '',
  name: '',
  category: ALLOWED_CATEGORIES.enterprise[0]!,
  balanceDirection: 1,
  isCashFlow: false,
  enabled: true,
  carryForwardTargetCode: null,
  note: null,
}

/** Changes one row. A category that isn't closed at period end takes the carry-forward target along. */
export function updateRow(
  rows: readonly TemplateRow[],
  localId: string,
  changes: Partial<SubjectTemplateEntry>,
  standardType: StandardType,
): TemplateRow[] {
  return rows.map((row) => {
    if (row.localId !== localId) return row
    const changed = { ...row, ...changes }
    const needsTarget = requiresCarryForwardTarget(standardType, changed.category)
    return needsTarget ? changed : { ...changed, carryForwardTargetCode: null }
  })
}

/** The rows as they are sent: by code, numbered and trimmed. Rows without a code stay in, at the end. */
export function toEntries(rows: readonly TemplateRow[]): SubjectTemplateEntry[] {
  return sortEntriesByCode(rows.map(({ localId, ...entry }) => trimEntry(entry)))
}

/** What an editor holds, with the entries of a file: where both know a code, the file wins. */
export function mergeSubjectTemplateEntries(
  current: readonly SubjectTemplateEntry[],
  imported: readonly SubjectTemplateEntry[],
): SubjectTemplateEntry[] {
  const coded = [...current, ...imported].map(trimEntry).filter(({ code }) => code)
  return sortEntriesByCode([...new Map(coded.map((entry) => [entry.code, entry])).values()])
}

function trimEntry(entry: SubjectTemplateEntry): SubjectTemplateEntry {
  return {
    ...entry,
    code: entry.code.trim(),
    name: entry.name.trim(),
    carryForwardTargetCode: entry.carryForwardTargetCode?.trim() || null,
    note: entry.note?.trim() || null,
  }
}
