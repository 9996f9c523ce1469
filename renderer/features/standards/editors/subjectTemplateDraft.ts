/*
 * Builds the editable rows of a standard's template and works out what has been edited since. The
 * stored entries and the standard's reference subjects become the initial rows; later functions
 * compare these with the current rows to group them and to list changes. Edited rows are matched
 * by trimmed code, not by row identity, so changing a code counts as removing one subject and
 * adding another. The functions leave their arguments unchanged.
 */
import type { StandardType } from '../../../../shared/accountingStandards.ts'
import type {
  SubjectTemplateEntry,
  TopLevelSubjectReference,
} from '../../../../shared/contracts/subjectTemplates.ts'
import { getCarryForwardTargetCategories } from '../../../../shared/subjects/subjectCategoryRules.ts'
import {
  compareByCode,
  listCarryForwardTargets,
  requiresCarryForwardTarget,
} from '../../../../shared/subjects/subjectTemplateRules.ts'
import { createRowMaker, type TemplateRow } from '../grid/templateRows.ts'

/**
 * Makes the rows read from a template as well as the blank ones added in the dialog.
 */
export const createEditableRow = createRowMaker('template-row')

/** The chart's top-level subjects as the saved template has them, with the subjects that it adds. */
export function buildInitialTemplateRows(
  standardType: StandardType,
  entries: readonly SubjectTemplateEntry[],
  references: readonly TopLevelSubjectReference[],
): TemplateRow[] {
  // If two entries share a code, the later one wins here.
  const saved = new Map(entries.map((entry) => [entry.code, entry]))
  const builtInCodes = new Set(references.map(({ code }) => code))
  // A saved entry replaces the reference as a whole, including a turned-off state. A chart subject
  // that the template lacks comes back as a default row, so removing it and saving doesn't keep it
  // out of the next draft.
  const builtIn = references.map(
    (reference) => saved.get(reference.code) ?? buildReferenceTemplateEntry(standardType, reference),
  )
  const added = entries.filter(({ code }) => !builtInCodes.has(code))
  // Sorting in place is fine because map has just made a new array.
  return [...builtIn, ...added].map((entry) => createEditableRow(entry)).sort(compareByCode)
}

/**
 * Used for chart subjects that need a target but have no saved entry.
 */
const DEFAULT_TARGET: Record<StandardType, string> = { enterprise: '4103', npo: '3101' }

/**
 * For 'enterprise', 6001 in profit_loss gets the target 4103, while 1001 in asset needs none and
 * gets null.
 */
function buildReferenceTemplateEntry(
  standardType: StandardType,
  { code, name, category, balanceDirection, isCashFlow }: TopLevelSubjectReference,
): SubjectTemplateEntry {
  const needsTarget = requiresCarryForwardTarget(standardType, category)
  return {
    code,
    name,
    category,
    balanceDirection,
    isCashFlow,
    enabled: true,
    sortOrder: 0,
    carryForwardTargetCode: needsTarget ? DEFAULT_TARGET[standardType] : null,
    note: null,
  }
}

/** Whether a template leaves out a subject of the standard's own chart, or turns it off. A ledger gets it all the same. */
export function dropsBuiltInSubject(
  entries: readonly SubjectTemplateEntry[],
  references: readonly TopLevelSubjectReference[],
): boolean {
  // Entry codes may still have blanks from typing and are trimmed; reference codes are compared as
  // they are.
  const enabledCodes = new Set(entries.filter(({ enabled }) => enabled).map(({ code }) => code.trim()))
  return references.some(({ code }) => !enabledCodes.has(code))
}

export interface CodedSubject {
  code: string
  name: string
}

/** Subjects that may take a balance at period end: those of the chart, then those in the making. */
export function listTargets(
  standardType: StandardType,
  references: readonly TopLevelSubjectReference[],
  rows: readonly TemplateRow[],
): CodedSubject[] {
  const categories = getCarryForwardTargetCategories(standardType)
  // A row needs a fitting category, a code and a name before it can be chosen. Whether it is
  // enabled isn't looked at.
  const own = rows.filter(
    ({ category, code, name }) => categories.includes(category) && code.trim() && name.trim(),
  )
  const targets = new Map<string, CodedSubject>()
  // The chart comes first, so on an equal code its name wins: a row that renames 4103 doesn't
  // rename the choice. The result keeps this order and is not sorted by code.
  for (const { code, name } of [...listCarryForwardTargets(standardType, references), ...own]) {
    if (!targets.has(code.trim())) targets.set(code.trim(), { code: code.trim(), name: name.trim() })
  }
  return [...targets.values()]
}

/** The rows whose code the template had when it was read, and those that would be added. */
export function splitRows(
  initialRows: readonly TemplateRow[],
  rows: readonly TemplateRow[],
): { currentRows: TemplateRow[]; newRows: TemplateRow[] } {
  const initialCodes = new Set(initialRows.map(({ code }) => code.trim()))
  // Object.groupBy leaves out a group without members, hence the empty defaults. Rows keep their
  // order within both groups.
  const { current = [], added = [] } = Object.groupBy(rows, ({ code }) =>
    initialCodes.has(code.trim()) ? 'current' : 'added',
  )
  return { currentRows: current, newRows: added }
}

/**
 * The fields are filled for an update and empty for the other kinds.
 */
export interface TemplateChange {
  kind: 'create' | 'update' | 'delete'
  code: string
  name: string
  /** The names of the changed columns. */
  fields: string[]
}

/** What a save would change, by code. Rows without a code don't count yet. */
export function listChanges(
  initialRows: readonly TemplateRow[],
  rows: readonly TemplateRow[],
): TemplateChange[] {
  const initial = new Map(initialRows.map((row) => [row.code.trim(), row]))
  const codes = new Set(rows.map(({ code }) => code.trim()))
  // Two rows with the same code are both compared with the one initial row, so a code can appear
  // twice in the result. Unchanged rows give undefined and drop out.
  const changed = rows
    .filter(({ code }) => code.trim())
    .flatMap((row) => describeChange(initial.get(row.code.trim()), row) ?? [])
  // A subject counts as deleted when no row has its code any more, whether the row was removed or
  // its code was retyped.
  const deleted = initialRows
    .filter(({ code }) => !codes.has(code.trim()))
    .map(({ code, name }) => ({ kind: 'delete' as const, code, name, fields: [] }))
  return [...changed, ...deleted].sort(compareByCode)
}

/**
 * Returns undefined when nothing differs. An emptied name falls back to the initial one, so the
 * entry in the list can still be recognized.
 */
function describeChange(initial: TemplateRow | undefined, row: TemplateRow): TemplateChange | undefined {
  const code = row.code.trim()
  const name = row.name.trim()
  if (!initial) return { kind: 'create', code, name: name || '未命名科目', fields: [] }
  const fields = COMPARED.filter(([, read]) => read(row) !== read(initial)).map(([title]) => title)
  return fields.length > 0 ? { kind: 'update', code, name: name || initial.name, fields } : undefined
}

/**
 * Titles as shown to the user, in the order in which changes are named. Texts are compared
 * trimmed, and null equals an empty text, so typing a note and erasing it again is no change. The
 * code is missing because it is the key.
 */
const COMPARED: [title: string, read: (row: TemplateRow) => unknown][] = [
  ['名称', ({ name }) => name.trim()],
  ['类别', ({ category }) => category],
  ['方向', ({ balanceDirection }) => balanceDirection],
  ['现金流量科目', ({ isCashFlow }) => isCashFlow],
  ['启用', ({ enabled }) => enabled],
  ['结转目标', ({ carryForwardTargetCode }) => carryForwardTargetCode?.trim() ?? ''],
  ['备注', ({ note }) => note?.trim() ?? ''],
]
