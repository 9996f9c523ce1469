import type { StandardType } from '../../../../shared/accountingStandards.ts'
import type { CustomTemplatePayload } from '../../../../shared/contracts/requests/settings.ts'
import type { IndependentCustomSubjectTemplate } from '../../../../shared/contracts/subjectTemplates.ts'
import { compareByCode } from '../../../../shared/subjects/subjectTemplateRules.ts'
import { createRowMaker, type TemplateRow, toEntries } from '../grid/templateRows.ts'

/** What an editor hands over to be saved. */
export type CustomTemplateContent = Omit<CustomTemplatePayload, 'templateId'>

/** The fields of the editor, in the order in which rows were added. */
export interface CustomTemplateDraft {
  name: string
  description: string
  rows: TemplateRow[]
}

export const createEditableRow = createRowMaker('custom-template-row')

/** The fields as they are stored; those of a new template are empty. */
export function openDraft(template: IndependentCustomSubjectTemplate | undefined): CustomTemplateDraft {
  return {
    name: template?.templateName ?? '',
    description: template?.templateDescription ?? '',
    rows: (template?.entries ?? []).toSorted(compareByCode).map((entry) => createEditableRow(entry)),
  }
}

/** A row that was removed and typed again is a change: it is another row. */
export function isDraftChanged(draft: CustomTemplateDraft, loaded: CustomTemplateDraft): boolean {
  return (
    draft.name !== loaded.name ||
    draft.description !== loaded.description ||
    JSON.stringify(draft.rows) !== JSON.stringify(loaded.rows)
  )
}

export function buildPayload(
  { name, description, rows }: CustomTemplateDraft,
  baseStandardType: StandardType,
): CustomTemplateContent {
  return {
    baseStandardType,
    templateName: name.trim() || '未命名自定义模板',
    templateDescription: description.trim() || null,
    entries: toEntries(rows),
  }
}
