/*
 * Lets a window see, choose, reset, open and export the folder of the diagnostic logs. Choosing
 * and exporting check the permission first, then open a dialog where one is needed, and run the
 * command that changes or writes something last. Inside these two, helpers may throw freely, since
 * `replyWithFailure` turns that into a reply. The other requests are a single command each.
 */
import type { RequestEvent } from '../../platform/messages.ts'
import { fieldsOf } from '../../shared/isRecord.ts'
import {
  checkDiagnosticsExportCommand,
  DIAGNOSTICS_EXPORT_LAST_DIR_KEY,
  exportDiagnosticsLogsCommand,
  getDiagnosticsStatusCommand,
  openDiagnosticsDirectoryCommand,
  resetDiagnosticsDirectoryCommand,
  setDiagnosticsDirectoryCommand,
} from '../commands/settings/diagnosticsCommands.ts'
import { getExportFolder } from '../services/settings/pathPreference.ts'
import type { IpcServices } from './ipcServices.ts'
import { CANCELLED, replyWithFailure, toLegacySuccess } from './replies.ts'
import {
  handleSettingsRead,
  handleSettingsWrite,
  legacySettingsResult,
  unwrapSettingsResult,
} from './settingsReplies.ts'
import { handleInvoke, type ReplyTo } from './typedInvoke.ts'
import { createCommandContextFromEvent, requirePermission } from './windowSessions.ts'

export function registerLogFolderHandlers(services: IpcServices): void {
  handleSettingsRead(services, 'settings:errorLogStatus', (context) => getDiagnosticsStatusCommand(context))
  handleInvoke(services, 'settings:chooseDiagnosticsLogDirectory', (event) =>
    chooseLogFolder(services, event),
  )
  handleSettingsWrite(services, 'settings:restoreDiagnosticsLogDirectory', resetDiagnosticsDirectoryCommand, {
    reply: ({ status }) => ({ status }),
    fallback: '恢复默认日志保存路径失败',
  })
  handleSettingsWrite(services, 'settings:openErrorLogDirectory', openDiagnosticsDirectoryCommand, {
    reply: ({ logDirectory }) => ({ logDirectory }),
    fallback: '打开错误日志目录失败',
  })
  handleInvoke(services, 'settings:exportDiagnosticsLogs', async (event, request) => {
    const reply = await replyWithFailure('导出日志文件失败', () =>
      exportLogs(services, event, fieldsOf(request).directoryPath),
    )
    // The defaults stand before the spread so that the reply's own values win. A refused
    // permission brings only a message and gets INTERNAL_ERROR, while an export without logs keeps
    // its VALIDATION_ERROR. Success and cancel carry no error fields.
    return reply.success || reply.cancelled
      ? reply
      : { errorCode: 'INTERNAL_ERROR', errorDetails: null, ...reply }
  })
}

// Each command gets a context of its own: while a dialog is open the session may end, or the books be replaced.

function chooseLogFolder(services: IpcServices, event: RequestEvent) {
  // Used twice: for what is thrown on the way, and for a failure that the last command returns.
  const fallback = '更改日志保存路径失败'
  const context = () => createCommandContextFromEvent(services, event)
  return replyWithFailure(fallback, async () => {
    // Has to come before the dialog, or a user without the permission would choose a folder for
    // nothing.
    requirePermission(services, event, 'system_settings')
    // The current log folder is read just to open the dialog there. If the status can't be read,
    // unwrapping throws and the request fails without a dialog.
    const { logDirectory } = unwrapSettingsResult(await getDiagnosticsStatusCommand(context()))
    const directoryPath = await chooseFolder(services, event, logDirectory)
    if (!directoryPath) return CANCELLED
    const result = await setDiagnosticsDirectoryCommand(context(), { directoryPath })
    return legacySettingsResult(result, (data) => data, fallback)
  })
}

/**
 * Order matters here: permission, then whether there is anything to export, then the folder, then
 * the export.
 */
async function exportLogs(
  services: IpcServices,
  event: RequestEvent,
  givenPath: unknown,
): Promise<ReplyTo<'settings:exportDiagnosticsLogs'>> {
  const context = () => createCommandContextFromEvent(services, event)
  requirePermission(services, event, 'system_settings')
  // Returned as it is on failure, so that the window learns the reason, such as
  // NO_DIAGNOSTIC_LOGS, before it is asked for a folder.
  const check = toLegacySuccess(await checkDiagnosticsExportCommand(context()))
  if (!check.success) return check
  // A path that isn't a string or is blank, such as ' ', makes the left side false and leads to
  // the dialog. A usable path is taken trimmed.
  const directoryPath =
    (typeof givenPath === 'string' && givenPath.trim()) ||
    (await chooseFolder(services, event, getStartFolder(services)))
  if (!directoryPath) return CANCELLED
  const result = await exportDiagnosticsLogsCommand(context(), { directoryPath })
  // A failed export throws here and reaches the window as a reply through the caller's
  // `replyWithFailure`.
  return { success: true, ...unwrapSettingsResult(result) }
}

function chooseFolder({ dialogs }: IpcServices, event: RequestEvent, defaultPath: string) {
  return dialogs.chooseFolder(event.window, { defaultPath, canCreateFolder: true })
}

/**
 * The folder of the last export if one is remembered under the key, otherwise the default folder
 * below the documents.
 */
function getStartFolder({ getDatabase, runtime }: IpcServices): string {
  return getExportFolder(getDatabase(), runtime.documentsPath, {
    keys: [DIAGNOSTICS_EXPORT_LAST_DIR_KEY],
    defaultFolder: '日志导出',
  })
}
