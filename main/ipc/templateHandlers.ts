/*
 * Connects the page's template requests to the template commands. Plain reads answer the command's
 * data, and writes answer success with the part picked by their reply function. The workbook
 * requests take a longer way: they check for an administrator, wait for a file dialog, and only
 * then run their command with the chosen path. Arguments are passed on as the page sent them,
 * without a check here.
 */
import { join } from 'node:path'
import type { RequestEvent } from '../../platform/messages.ts'
import type { LegacyIpcResult } from '../../shared/contracts/reply.ts'
import type { CommandContext } from '../commands/framework/types.ts'
import {
  clearCustomTemplateEntriesCommand,
  clearSubjectTemplateCommand,
  deleteCustomTemplateCommand,
  downloadSubjectTemplateCommand,
  getCustomTemplateCommand,
  getSubjectTemplateCommand,
  getSubjectTemplateReferenceCommand,
  importSubjectTemplateCommand,
  listCustomTemplatesCommand,
  parseSubjectTemplateImportCommand,
  SUBJECT_TEMPLATE_DOWNLOAD_LAST_DIR_KEY,
  saveCustomTemplateCommand,
  saveSubjectTemplateCommand,
} from '../commands/templates/templateCommands.ts'
import { FILE_FILTERS } from '../services/exports/exportNames.ts'
import { getExportFolder } from '../services/settings/pathPreference.ts'
import { IMPORT_TEMPLATE_NAME_BY_STANDARD } from '../services/templates/importWorkbook.ts'
import type { IpcServices } from './ipcServices.ts'
import { CANCELLED, replyWithFailure } from './replies.ts'
import {
  handleSettingsRead,
  handleSettingsWrite,
  legacySettingsResult,
  unwrapSettingsResult,
} from './settingsReplies.ts'
import { handleInvoke } from './typedInvoke.ts'
import { createCommandContextFromEvent, requireAdmin } from './windowSessions.ts'

export function registerTemplateHandlers(services: IpcServices): void {
  // The page sends a bare value where the command takes a record, so the handler wraps it.
  handleSettingsRead(services, 'settings:subjectTemplate', (context, standardType) =>
    getSubjectTemplateCommand(context, { standardType }),
  )
  handleSettingsRead(services, 'settings:subjectTemplateReference', (context, standardType) =>
    getSubjectTemplateReferenceCommand(context, { standardType }),
  )
  handleSettingsRead(services, 'settings:customTemplates', (context) => listCustomTemplatesCommand(context))
  handleSettingsRead(services, 'settings:customTemplate', (context, templateId) =>
    getCustomTemplateCommand(context, { templateId }),
  )
  registerWorkbookHandlers(services)
  // The page already sends a record here, so the command is given directly. The reply picks the
  // template by name, which keeps anything else the command returns from the page.
  handleSettingsWrite(services, 'settings:saveSubjectTemplate', saveSubjectTemplateCommand, {
    reply: ({ template }) => ({ template }),
    fallback: '保存一级科目模板失败',
  })
  handleSettingsWrite(services, 'settings:saveCustomTemplate', saveCustomTemplateCommand, {
    reply: ({ template }) => ({ template }),
    fallback: '保存自定义模板失败',
  })
  // The page is promised nothing but success, hence the empty reply.
  handleSettingsWrite(
    services,
    'settings:clearSubjectTemplate',
    (context, standardType) => clearSubjectTemplateCommand(context, { standardType }),
    { reply: () => ({}), fallback: '清空一级科目模板失败' },
  )
  handleSettingsWrite(
    services,
    'settings:clearCustomTemplateEntries',
    (context, templateId) => clearCustomTemplateEntriesCommand(context, { templateId }),
    { reply: ({ template }) => ({ template }), fallback: '清空自定义模板失败' },
  )
  handleSettingsWrite(
    services,
    'settings:deleteCustomTemplate',
    (context, templateId) => deleteCustomTemplateCommand(context, { templateId }),
    { reply: ({ template }) => ({ template }), fallback: '删除自定义模板失败' },
  )
}

/**
 * Each request gives replyForFile a way to choose a file and a way to go on with it. A download
 * asks where to save, while import and parse share the dialog that opens an existing workbook.
 */
function registerWorkbookHandlers(services: IpcServices): void {
  const { dialogs } = services
  const chooseWorkbook = (event: RequestEvent) =>
    dialogs.openFile(event.window, { filters: FILE_FILTERS.xlsx })

  handleInvoke(services, 'settings:downloadTemplateWorkbook', (event, standardType) => {
    // The default path is worked out inside this function, so the database is read only after the
    // administrator check, and an error in it still becomes a failure reply.
    const chooseTarget = () => {
      const defaultPath = getTemplateDefaultPath(services, standardType)
      return dialogs.saveFile(event.window, { defaultPath, filters: FILE_FILTERS.xlsx })
    }
    const fallback = '下载导入模板失败'
    return replyForFile(services, event, chooseTarget, fallback, async (context, filePath) => {
      const result = await downloadSubjectTemplateCommand(context, { filePath, standardType })
      return legacySettingsResult(result, (data) => data, fallback)
    })
  })

  handleInvoke(services, 'settings:importSubjectTemplate', (event, standardType) => {
    const fallback = '导入一级科目模板失败'
    return replyForFile(services, event, chooseWorkbook, fallback, async (context, sourcePath) => {
      const result = await importSubjectTemplateCommand(context, { sourcePath, standardType })
      return legacySettingsResult(result, (data) => data, fallback)
    })
  })

  handleInvoke(services, 'settings:parseTemplateImport', (event, standardType) =>
    replyForFile(services, event, chooseWorkbook, '解析一级科目模板失败', async (context, sourcePath) => {
      // The data of this command is the template itself, so the source path is added by hand. A
      // failed result has to leave as a throw, which replyWithFailure turns into a reply.
      const result = await parseSubjectTemplateImportCommand(context, { sourcePath, standardType })
      return { success: true, sourcePath, template: unwrapSettingsResult(result) }
    }),
  )
}

/**
 * Asks an administrator for a file and goes on with it. The context is made after the dialog, because the
 * session may have ended, or the books may have been replaced, while it was open.
 */
function replyForFile<Fields>(
  services: IpcServices,
  event: RequestEvent,
  chooseFile: (event: RequestEvent) => Promise<string | null>,
  fallback: string,
  reply: (context: CommandContext, filePath: string) => Promise<LegacyIpcResult<Fields>>,
): Promise<LegacyIpcResult<Fields>> {
  // Everything runs inside this wrapper, so that a throw from the check, the dialog or the command
  // reaches the page as a reply with the fallback at hand, not as a rejected call.
  return replyWithFailure(fallback, async () => {
    // Works by throwing, and must stay ahead of the dialog so that other users never see one.
    requireAdmin(services, event)
    const filePath = await chooseFile(event)
    // Nothing has been run or remembered at this point, so a cancelled dialog leaves no trace.
    if (!filePath) return CANCELLED
    return reply(createCommandContextFromEvent(services, event), filePath)
  })
}

function getTemplateDefaultPath({ getDatabase, runtime }: IpcServices, standardType: unknown): string {
  // Gives the folder of the last download, or the import template folder under the app's documents
  // when there is none. The one key serves both standards.
  const folder = getExportFolder(getDatabase(), runtime.documentsPath, {
    keys: [SUBJECT_TEMPLATE_DOWNLOAD_LAST_DIR_KEY],
    defaultFolder: '导入模板',
  })
  // Only the exact word enterprise gives the enterprise name, and any other value gives the npo
  // one. This shapes just the suggested file name; the command receives the value as sent.
  const name = IMPORT_TEMPLATE_NAME_BY_STANDARD[standardType === 'enterprise' ? 'enterprise' : 'npo']
  return join(folder, `${name}.xlsx`)
}
