import type { DatabaseSync } from 'node:sqlite'
import type { StandardType } from '../../../shared/accountingStandards.ts'
import type { CustomTopLevelSubjectTemplate } from '../../../shared/contracts/subjectTemplates.ts'
import { isRecord } from '../../../shared/isRecord.ts'
import { createEmptyTemplate, sortEntriesByCode } from '../../../shared/subjects/subjectTemplateRules.ts'
import { deleteSystemSetting, findSystemSetting, writeSystemSetting } from '../settings/systemSettings.ts'
import { assertUniqueCodes, normalizeOptionalText, normalizeTemplateEntry } from './templateEntry.ts'

/** Written into every stored template, for releases that store them differently. */
export const TEMPLATE_VERSION = 1

export interface TopLevelTemplateInput {
  standardType: StandardType
  templateName?: unknown
  templateDescription?: unknown
  /** Entries as they come from a screen, a workbook or a payload. */
  entries: readonly unknown[]
}

/** The standard's template. One that cannot be read counts as none, so that ledgers can still be created. */
export function getCustomTopLevelSubjectTemplate(
  db: DatabaseSync,
  standardType: StandardType,
): CustomTopLevelSubjectTemplate {
  const text = findSystemSetting(db, buildSettingKey(standardType))
  if (!text) return createEmptyTemplate(standardType)
  try {
    const stored: unknown = JSON.parse(text)
    return normalizeTemplate(standardType, isRecord(stored) ? stored : {})
  } catch {
    return createEmptyTemplate(standardType)
  }
}

/** Replaces the whole template. Ledgers that exist stay as they are; the next new one receives it. */
export function saveCustomTopLevelSubjectTemplate(
  db: DatabaseSync,
  input: TopLevelTemplateInput,
  now = new Date(),
): CustomTopLevelSubjectTemplate {
  const template = normalizeTemplate(input.standardType, { ...input, updatedAt: now.toISOString() })
  const { entryCount, ...stored } = template
  const payload = { version: TEMPLATE_VERSION, ...stored }
  writeSystemSetting(db, buildSettingKey(input.standardType), JSON.stringify(payload))
  return template
}

/** Answers whether there was a template. */
export function clearCustomTopLevelSubjectTemplate(db: DatabaseSync, standardType: StandardType): boolean {
  return deleteSystemSetting(db, buildSettingKey(standardType))
}

function buildSettingKey(standardType: StandardType): string {
  return `subject_template.${standardType}`
}

/** Checks the fields of a template, wherever they come from, and puts its entries in order. */
export function normalizeTemplate(
  standardType: StandardType,
  { templateName, templateDescription, updatedAt, entries }: Record<string, unknown>,
): CustomTopLevelSubjectTemplate {
  const normalized = (Array.isArray(entries) ? entries : []).map((entry, index) =>
    normalizeTemplateEntry(standardType, entry, index),
  )
  assertUniqueCodes(normalized)
  return {
    standardType,
    templateName: normalizeOptionalText(templateName) ?? createEmptyTemplate(standardType).templateName,
    templateDescription: normalizeOptionalText(templateDescription),
    updatedAt: normalizeOptionalText(updatedAt),
    entryCount: normalized.length,
    entries: sortEntriesByCode(normalized),
  }
}
