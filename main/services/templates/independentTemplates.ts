/*
 * Keeps any number of named templates as one JSON text under a single system setting. Each change
 * reads the whole catalogue, builds a new list and writes it back whole. Records stay raw while
 * they pass through, and are normalized only when one is answered to a caller, so a damaged record
 * does not block changes to the others. Saving is strict and throws before anything is written,
 * while emptying and deleting fall back to the raw fields of a record that fails to normalize.
 */
import type { DatabaseSync } from 'node:sqlite'
import { isStandardType, type StandardType } from '../../../shared/accountingStandards.ts'
import type {
  IndependentCustomSubjectTemplate,
  SubjectTemplateEntry,
} from '../../../shared/contracts/subjectTemplates.ts'
import { isRecord } from '../../../shared/isRecord.ts'
import { parseJson } from '../../../shared/parseJson.ts'
import { sortEntriesByCode } from '../../../shared/subjects/subjectTemplateRules.ts'
import { findSystemSetting, writeSystemSetting } from '../settings/systemSettings.ts'
import {
  assertUniqueCodes,
  normalizeOptionalText,
  normalizeRequiredText,
  normalizeTemplateEntry,
} from './templateEntry.ts'
import { TEMPLATE_VERSION } from './topLevelTemplate.ts'

/** All independent templates stand in one catalogue, in the order in which they were saved. */
const CATALOG_SETTING_KEY = 'subject_template.custom_catalog'

/**
 * The fields typed unknown are checked and trimmed by the save, so callers may pass them on as
 * they got them.
 */
export interface IndependentTemplateInput {
  /** Replaces the template of this id, or creates it; without one, or with a blank one, a new id is made. */
  templateId?: string
  baseStandardType: StandardType
  templateName: unknown
  templateDescription?: unknown
  /** Entries as they come from a screen, a workbook or a payload. */
  entries: readonly unknown[]
}

/** All templates, the latest saved first. One that cannot be read is reported and does not hide the others. */
export function listIndependentCustomSubjectTemplates(
  db: DatabaseSync,
  reportUnreadable: (templateId: unknown, error: unknown) => void,
): IndependentCustomSubjectTemplate[] {
  // flatMap lets a failed record yield an empty list and so vanish from the result. Times are ISO
  // texts in UTC, whose text order is their time order; a record without a time gets an empty text
  // and sorts last.
  return readCatalog(db)
    .flatMap((stored) => {
      try {
        return [normalizeIndependentCustomTemplate(stored)]
      } catch (error) {
        reportUnreadable(stored.id, error)
        return []
      }
    })
    .sort((left, right) => right.updatedAt.localeCompare(left.updatedAt))
}

/**
 * Answers null for an unknown id, but throws when the template exists and cannot be read, unlike
 * the listing, which skips it.
 */
export function getIndependentCustomSubjectTemplate(
  db: DatabaseSync,
  templateId: string | undefined,
): IndependentCustomSubjectTemplate | null {
  const stored = findTemplate(readCatalog(db), templateId)
  return stored ? normalizeIndependentCustomTemplate(stored) : null
}

/** Replaces a template whole, or adds one. */
export function saveIndependentCustomSubjectTemplate(
  db: DatabaseSync,
  input: IndependentTemplateInput,
  now = new Date(),
): IndependentCustomSubjectTemplate {
  const { templateId, baseStandardType } = input
  // All checks come before the write below, so a refused save leaves the catalogue as it was.
  // Codes are compared after normalizing, when 1991 as a number and as a padded text have become
  // the same.
  const entries = normalizeEntries(baseStandardType, input.entries)
  assertUniqueCodes(entries)
  const stored = {
    id: templateId?.trim() ? templateId : createIndependentTemplateId(now),
    baseStandardType,
    templateName: normalizeRequiredText(input.templateName, '模板名称'),
    templateDescription: normalizeOptionalText(input.templateDescription),
    updatedAt: now.toISOString(),
    entries,
  }
  // Dropping the old record and appending the new one keeps the catalogue in order of saving. The
  // other records go back as they were read, damaged ones included.
  writeCatalog(db, [...readCatalog(db).filter(({ id }) => id !== stored.id), stored])
  return { ...stored, entryCount: entries.length }
}

/**
 * Drops the entries and renews the time; id, name, other fields and the place in the catalogue
 * stay. Throws for an unknown id.
 */
export function clearIndependentCustomSubjectTemplateEntries(
  db: DatabaseSync,
  templateId: string | undefined,
  now = new Date(),
): IndependentCustomSubjectTemplate {
  const templates = readCatalog(db)
  const stored = loadTemplate(templates, templateId)
  const emptied = { ...stored, updatedAt: now.toISOString(), entries: [] }
  // The record is matched by identity, which works because loadTemplate answers an element of this
  // same array.
  writeCatalog(
    db,
    templates.map((template) => (template === stored ? emptied : template)),
  )
  return describeStoredTemplate(emptied)
}

/** Answers the template as it was. */
export function deleteIndependentCustomSubjectTemplate(
  db: DatabaseSync,
  templateId: string | undefined,
): IndependentCustomSubjectTemplate {
  const templates = readCatalog(db)
  const stored = loadTemplate(templates, templateId)
  writeCatalog(
    db,
    templates.filter(({ id }) => id !== templateId),
  )
  // Described from the record loaded before the write, since the catalogue no longer holds it.
  return describeStoredTemplate(stored)
}

/** The template even when it cannot be read any more, so that it can still be emptied or deleted. */
export function findStoredTemplate(
  db: DatabaseSync,
  templateId: string | undefined,
): IndependentCustomSubjectTemplate | undefined {
  const stored = findTemplate(readCatalog(db), templateId)
  return stored && describeStoredTemplate(stored)
}

/** What a damaged or older template holds is known only after it has been read. */
type StoredTemplate = Record<string, unknown>

/**
 * A missing setting, a text that is no JSON and a catalogue without a list of templates all give
 * an empty list. Items that are no records are left out, and so are missing from the next write
 * too.
 */
function readCatalog(db: DatabaseSync): StoredTemplate[] {
  const text = findSystemSetting(db, CATALOG_SETTING_KEY)
  const catalog = text ? parseJson(text) : undefined
  return isRecord(catalog) && Array.isArray(catalog.templates) ? catalog.templates.filter(isRecord) : []
}

function writeCatalog(db: DatabaseSync, templates: readonly StoredTemplate[]): void {
  writeSystemSetting(db, CATALOG_SETTING_KEY, JSON.stringify({ version: TEMPLATE_VERSION, templates }))
}

function findTemplate(
  templates: readonly StoredTemplate[],
  templateId: string | undefined,
): StoredTemplate | undefined {
  // Without this test an undefined id would match a record that has no id at all.
  return templateId === undefined ? undefined : templates.find(({ id }) => id === templateId)
}

function loadTemplate(templates: readonly StoredTemplate[], templateId: string | undefined): StoredTemplate {
  const stored = findTemplate(templates, templateId)
  if (!stored) throw new Error('自定义模板不存在')
  return stored
}

/**
 * Throws at the first field that cannot be used. A missing time becomes an empty text, and entries
 * that are no list count as none.
 */
function normalizeIndependentCustomTemplate(stored: StoredTemplate): IndependentCustomSubjectTemplate {
  const { baseStandardType } = stored
  if (!isStandardType(baseStandardType)) throw new Error('自定义模板的基础口径无法识别')
  // Duplicate codes are not checked here, only on saving.
  const entries = normalizeEntries(baseStandardType, Array.isArray(stored.entries) ? stored.entries : [])
  return {
    id: String(stored.id),
    baseStandardType,
    templateName: normalizeRequiredText(stored.templateName, '模板名称'),
    templateDescription: normalizeOptionalText(stored.templateDescription),
    updatedAt: normalizeOptionalText(stored.updatedAt) ?? '',
    entryCount: entries.length,
    entries,
  }
}

/**
 * Never throws for a bad field: the raw record then stands in, with entries forced to a list so
 * that they can be counted. Its other fields may be missing or of another type than declared,
 * despite the cast.
 */
function describeStoredTemplate(stored: StoredTemplate): IndependentCustomSubjectTemplate {
  try {
    return normalizeIndependentCustomTemplate(stored)
  } catch {
    const entries = Array.isArray(stored.entries) ? stored.entries : []
    return { ...stored, entries, entryCount: entries.length } as IndependentCustomSubjectTemplate
  }
}

/**
 * The index is the entry's place in the input, counted from 0; it serves as the fallback for the
 * sort order and must be taken before sorting.
 */
function normalizeEntries(
  standardType: StandardType,
  rawEntries: readonly unknown[],
): SubjectTemplateEntry[] {
  return sortEntriesByCode(
    rawEntries.map((entry, index) => normalizeTemplateEntry(standardType, entry, index)),
  )
}

function createIndependentTemplateId(now: Date): string {
  // The number stays below 36 to the 6th, so it has at most six base-36 digits. Padding keeps the
  // length fixed: 35 gives z, then 00000z.
  const random = Math.floor(Math.random() * 36 ** 6).toString(36)
  return `custom-template-${now.getTime()}-${random.padStart(6, '0')}`
}
