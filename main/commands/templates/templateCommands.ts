/*
 * Serves two kinds of subject templates: one for each accounting standard, found by its standard
 * type, and independent ones, found by their id. Reading needs an actor; saving, importing,
 * clearing, deleting and all work with workbooks need an administrator. Payloads pass through the
 * readers of `templatePayloads.ts`, services do the storing, and a successful change adds an
 * operation log row. Imports read their workbook first and enter `writeAudited` only for the
 * write, while the other changes run wholly inside `withAuditedCommandResult`.
 */
import { resolve } from 'node:path'
import type { StandardType } from '../../../shared/accountingStandards.ts'
import type {
  CustomTopLevelSubjectTemplate,
  IndependentCustomSubjectTemplate,
  TopLevelSubjectReference,
} from '../../../shared/contracts/subjectTemplates.ts'
import { writeRuntimeLog } from '../../services/logs/runtimeLogger.ts'
import { rememberPathPreference } from '../../services/settings/pathPreference.ts'
import {
  clearIndependentCustomSubjectTemplateEntries,
  deleteIndependentCustomSubjectTemplate,
  findStoredTemplate,
  getIndependentCustomSubjectTemplate,
  listIndependentCustomSubjectTemplates,
  saveIndependentCustomSubjectTemplate,
} from '../../services/templates/independentTemplates.ts'
import { readCustomTopLevelSubjectTemplateImport } from '../../services/templates/readImportWorkbook.ts'
import { getStandardTopLevelSubjectReferences } from '../../services/templates/subjectReferences.ts'
import {
  clearCustomTopLevelSubjectTemplate,
  getCustomTopLevelSubjectTemplate,
  saveCustomTopLevelSubjectTemplate,
} from '../../services/templates/topLevelTemplate.ts'
import { writeCustomTopLevelSubjectImportTemplate } from '../../services/templates/writeImportWorkbook.ts'
import { withAuditedCommandResult, writeAudited } from '../framework/auditedResult.ts'
import { requireCommandActor, requireCommandAdmin } from '../framework/authz.ts'
import { appendActorOperationLog } from '../framework/operationLog.ts'
import { withCommandResult } from '../framework/result.ts'
import type { Command, CommandContext } from '../framework/types.ts'
import {
  readIndependentImport,
  readIndependentTemplate,
  readPath,
  readStandardType,
  readTemplateId,
  readTopLevelTemplate,
} from './templatePayloads.ts'

/** The folder into which the last import workbook was downloaded. */
export const SUBJECT_TEMPLATE_DOWNLOAD_LAST_DIR_KEY = 'subject_template_download_last_dir'

export const getSubjectTemplateCommand: Command<CustomTopLevelSubjectTemplate> = (context, payload) =>
  withCommandResult(context, () => {
    requireCommandActor(context.actor)
    return getCustomTopLevelSubjectTemplate(context.db, readStandardType(payload))
  })

export const getSubjectTemplateReferenceCommand: Command<TopLevelSubjectReference[]> = (context, payload) =>
  withCommandResult(context, () => {
    // The references don't depend on the database, but an actor is required as for the stored
    // templates.
    requireCommandActor(context.actor)
    return getStandardTopLevelSubjectReferences(readStandardType(payload))
  })

/** Reads a filled-in workbook for a look at it; nothing is stored. */
export const parseSubjectTemplateImportCommand: Command<CustomTopLevelSubjectTemplate> = (context, payload) =>
  withCommandResult(context, () => {
    // Nothing is stored, yet the command opens a file at a path that the caller chooses, so it
    // asks for an administrator like the import.
    requireCommandAdmin(context.actor)
    return readCustomTopLevelSubjectTemplateImport(readPath(payload, 'sourcePath'), readStandardType(payload))
  })

export const saveSubjectTemplateCommand: Command<{ template: CustomTopLevelSubjectTemplate }> = (
  context,
  payload,
) =>
  withAuditedCommandResult(context, () => {
    requireCommandAdmin(context.actor)
    const template = saveCustomTopLevelSubjectTemplate(context.db, readTopLevelTemplate(payload), context.now)
    // The log takes its details from the saved template, not from the payload, and holds the
    // number of entries instead of the entries.
    const { standardType, entryCount, templateName, templateDescription } = template
    const details = { standardType, entryCount, templateName, templateDescription }
    appendTopLevelLog(context, 'save_subject_template', standardType, details)
    return { template }
  })

/** Replaces the standard's template by the workbook's subjects; its earlier name and description go too. */
export const importSubjectTemplateCommand: Command<{
  template: CustomTopLevelSubjectTemplate
  sourcePath: string
}> = (context, payload) =>
  withCommandResult(context, async () => {
    // Asked before the workbook is opened, so that others can't make the process read a file.
    requireCommandAdmin(context.actor)
    const standardType = readStandardType(payload)
    const sourcePath = readPath(payload, 'sourcePath')
    const { templateName, entries } = await readCustomTopLevelSubjectTemplateImport(sourcePath, standardType)
    // The audited part begins only after the workbook has been read, so its callback has nothing
    // to wait for.
    return writeAudited(context, () => {
      // Asked a second time, because other requests may have run while the workbook was being
      // read.
      requireCommandAdmin(context.actor)
      // No description is passed on, which is why the earlier one doesn't survive an import.
      const input = { standardType, templateName, entries }
      const template = saveCustomTopLevelSubjectTemplate(context.db, input, context.now)
      const details = { standardType, entryCount: template.entryCount, templateName, sourcePath }
      appendTopLevelLog(context, 'import_subject_template', standardType, details)
      return { template, sourcePath }
    })
  })

/** Writes the blank import workbook. */
export const downloadSubjectTemplateCommand: Command<{ filePath: string }> = (context, payload) =>
  withCommandResult(context, async () => {
    requireCommandAdmin(context.actor)
    const filePath = readPath(payload, 'filePath')
    // The file is written first; if that fails, the folder remembered before is kept.
    await writeCustomTopLevelSubjectImportTemplate(context.runtime, filePath, readStandardType(payload))
    // A relative path means nothing to the next process that offers this folder.
    rememberPathPreference(context.db, SUBJECT_TEMPLATE_DOWNLOAD_LAST_DIR_KEY, resolve(filePath))
    // The answer repeats the path as it was sent, even if it is relative.
    return { filePath }
  })

export const clearSubjectTemplateCommand: Command<{ standardType: StandardType }> = (context, payload) =>
  withAuditedCommandResult(context, () => {
    requireCommandAdmin(context.actor)
    const standardType = readStandardType(payload)
    // The count must be read before the clearing, as the log row tells how many entries were
    // removed.
    const { entryCount } = getCustomTopLevelSubjectTemplate(context.db, standardType)
    // A false answer means that nothing was cleared; the command still succeeds, but without a log
    // row.
    if (clearCustomTopLevelSubjectTemplate(context.db, standardType)) {
      const details = { standardType, clearedEntryCount: entryCount }
      appendTopLevelLog(context, 'clear_subject_template', standardType, details)
    }
    return { standardType }
  })

export const listCustomTemplatesCommand: Command<IndependentCustomSubjectTemplate[]> = (context) =>
  withCommandResult(context, () => {
    requireCommandActor(context.actor)
    // The service reports each template that it can't read through this callback, and the list
    // goes on without it.
    return listIndependentCustomSubjectTemplates(context.db, (templateId, error) =>
      warnOfUnreadableTemplate(context, templateId, error),
    )
  })

export const getCustomTemplateCommand: Command<IndependentCustomSubjectTemplate | null> = (
  context,
  payload,
) =>
  withCommandResult(context, () => {
    requireCommandActor(context.actor)
    // An id that isn't found is answered with null, not with an error.
    return getIndependentCustomSubjectTemplate(context.db, readTemplateId(payload))
  })

export const saveCustomTemplateCommand: Command<{ template: IndependentCustomSubjectTemplate }> = (
  context,
  payload,
) =>
  withAuditedCommandResult(context, () => {
    requireCommandAdmin(context.actor)
    const input = readIndependentTemplate(payload)
    const template = saveIndependentCustomSubjectTemplate(context.db, input, context.now)
    // The saved template has an id in either case, so only the input tells the two apart: a
    // missing, empty or blank `templateId` logs `create`, any other text `update`.
    const action = input.templateId?.trim() ? 'update' : 'create'
    const details = describeSavedTemplate(template)
    appendIndependentLog(context, `${action}_independent_custom_subject_template`, template.id, details)
    return { template }
  })

/** Saves the given entries and those of the workbook together; a code may stand in one of them only. */
export const importCustomTemplateCommand: Command<{
  template: IndependentCustomSubjectTemplate
  sourcePath: string
}> = (context, payload) =>
  withCommandResult(context, async () => {
    requireCommandAdmin(context.actor)
    const input = readIndependentImport(payload)
    const sourcePath = readPath(payload, 'sourcePath')
    // The workbook is read for the base standard named in the request.
    const imported = await readCustomTopLevelSubjectTemplateImport(sourcePath, input.baseStandardType)
    return writeAudited(context, () => {
      // The reading above was awaited, so the right is checked again directly before the write.
      requireCommandAdmin(context.actor)
      // Given entries come first, then those of the workbook. With 1991 given and 2991 in the
      // workbook two entries are saved; with 2991 in both the save throws, and nothing is logged.
      const entries = [...input.entries, ...imported.entries]
      const template = saveIndependentCustomSubjectTemplate(context.db, { ...input, entries }, context.now)
      const details = { ...describeSavedTemplate(template), sourcePath }
      appendIndependentLog(context, 'import_independent_custom_subject_template', template.id, details)
      return { template, sourcePath }
    })
  })

export const clearCustomTemplateEntriesCommand: Command<{ template: IndependentCustomSubjectTemplate }> = (
  context,
  payload,
) =>
  withAuditedCommandResult(context, () => {
    requireCommandAdmin(context.actor)
    const templateId = readTemplateId(payload)
    const stored = findStoredTemplate(context.db, templateId)
    // An empty template is answered as it is, without a write or a log row. For an unknown id
    // `stored?.entryCount` is undefined, not 0, so the call below has to deal with it.
    if (stored?.entryCount === 0) return { template: stored }
    const template = clearIndependentCustomSubjectTemplateEntries(context.db, templateId, context.now)
    appendIndependentLog(context, 'clear_independent_custom_subject_template_entries', template.id, {
      templateName: template.templateName,
      baseStandardType: template.baseStandardType,
    })
    return { template }
  })

/** Answers the template as it was. */
export const deleteCustomTemplateCommand: Command<{ template: IndependentCustomSubjectTemplate }> = (
  context,
  payload,
) =>
  withAuditedCommandResult(context, () => {
    requireCommandAdmin(context.actor)
    // The service hands back the template it removed, which is the last chance to log its name,
    // standard and number of entries.
    const template = deleteIndependentCustomSubjectTemplate(context.db, readTemplateId(payload))
    appendIndependentLog(context, 'delete_independent_custom_subject_template', template.id, {
      templateName: template.templateName,
      baseStandardType: template.baseStandardType,
      entryCount: template.entryCount,
    })
    return { template }
  })

/**
 * Saving and importing share these details, so their log rows can be compared field by field.
 */
function describeSavedTemplate(template: IndependentCustomSubjectTemplate): object {
  const { baseStandardType, templateName, templateDescription, entryCount } = template
  return { baseStandardType, templateName, templateDescription, entryCount }
}

/**
 * The target is the standard type, since a standard has one template at most.
 */
function appendTopLevelLog(
  context: CommandContext,
  action: string,
  targetId: StandardType,
  details: object,
): void {
  appendActorOperationLog(context, {
    module: 'settings',
    action,
    targetType: 'subject_template',
    targetId,
    details,
  })
}

/**
 * The target is the template's own id, as several independent templates may share a base standard.
 */
function appendIndependentLog(
  context: CommandContext,
  action: string,
  targetId: string,
  details: object,
): void {
  appendActorOperationLog(context, {
    module: 'settings',
    action,
    targetType: 'independent_custom_subject_template',
    targetId,
    details,
  })
}

/**
 * Failures while writing the warning are swallowed, since an error thrown from here would reach
 * the service in the middle of its listing. The id is `unknown` because it comes from an entry
 * that couldn't be read and needn't be text.
 */
function warnOfUnreadableTemplate({ runtime }: CommandContext, templateId: unknown, error: unknown): void {
  try {
    writeRuntimeLog(runtime.userDataPath, {
      level: 'warn',
      event: 'settings.unreadable_custom_template',
      context: { templateId },
      errorMessage: error instanceof Error ? error.message : String(error),
    })
  } catch {
    // The other templates are listed all the same.
  }
}
