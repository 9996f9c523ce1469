/*
 * Turns the untyped payload of a template command into the input that the template services take.
 * The exported readers all reach the payload through readFields, which throws unless it is a
 * record, and a value that fails a check throws at once instead of being collected with others.
 * Checked here are the standard type, the entry list and the path; the readers for whole templates
 * are put together from the smaller ones.
 */
import { isStandardType, type StandardType } from '../../../shared/accountingStandards.ts'
import { isRecord } from '../../../shared/isRecord.ts'
import { invalid } from '../../runtime/commandError.ts'
import type { IndependentTemplateInput } from '../../services/templates/independentTemplates.ts'
import type { TopLevelTemplateInput } from '../../services/templates/topLevelTemplate.ts'

// Names, descriptions and entries pass as they come: the templates judge them themselves.

export function readStandardType(payload: unknown, field = 'standardType'): StandardType {
  // The field name serves both the lookup and the error, so a wrong baseStandardType is reported
  // under that name.
  const standardType = readFields(payload)[field]
  if (isStandardType(standardType)) return standardType
  throw invalid(`${field} 仅支持 enterprise 或 npo`, { field })
}

export function readTopLevelTemplate(payload: unknown): TopLevelTemplateInput {
  const { templateName, templateDescription, entries } = readFields(payload)
  return {
    standardType: readStandardType(payload),
    templateName,
    templateDescription,
    entries: readEntries(entries, 'entries'),
  }
}

export function readIndependentTemplate(payload: unknown): IndependentTemplateInput {
  return { ...readIndependentHeading(payload), entries: readEntries(readFields(payload).entries, 'entries') }
}

/** For an import: the entries that the caller already has come before those of the workbook. */
export function readIndependentImport(payload: unknown): IndependentTemplateInput {
  // A missing or null mergeWithEntries becomes an empty list, so an import with nothing to merge
  // passes; any other value that is not an array is refused.
  const { mergeWithEntries } = readFields(payload)
  return {
    ...readIndependentHeading(payload),
    entries: readEntries(mergeWithEntries ?? [], 'mergeWithEntries'),
  }
}

/**
 * Null and a missing id both give undefined, and a number becomes text: 12 and "12" both give
 * "12".
 */
export function readTemplateId(payload: unknown): string | undefined {
  const { templateId } = readFields(payload)
  return templateId == null ? undefined : String(templateId)
}

/** A relative path starts at the folder in which the command line runs. */
export function readPath(payload: unknown, field: 'sourcePath' | 'filePath'): string {
  const path = readFields(payload)[field]
  if (typeof path !== 'string' || !path) throw new Error(`${field} 必须为文件路径`)
  return path
}

function readIndependentHeading(payload: unknown): Omit<IndependentTemplateInput, 'entries'> {
  const { templateName, templateDescription } = readFields(payload)
  return {
    templateId: readTemplateId(payload),
    baseStandardType: readStandardType(payload, 'baseStandardType'),
    templateName,
    templateDescription,
  }
}

/**
 * Hands back the same array, not a copy, and looks at none of its elements.
 */
function readEntries(value: unknown, field: string): unknown[] {
  if (!Array.isArray(value)) throw new Error(`${field} 必须为科目列表`)
  return value
}

function readFields(payload: unknown): Record<string, unknown> {
  if (!isRecord(payload)) throw new Error('模板 payload 格式不正确')
  return payload
}
