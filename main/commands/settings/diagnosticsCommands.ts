/*
 * Runs the requests about the folder of the diagnostic logs: its status, a change of place, the
 * way back to the default, an export and opening it on the desktop. `logsCommand` wraps each body,
 * so the permission check comes before anything else. A change of folder is written first; the
 * status is then read anew and serves both the operation log and the answer. The export needs at
 * least one log file and remembers its target folder once it has succeeded.
 */
import { resolve } from 'node:path'
import type { DiagnosticsLogStatus, ExportedLogs } from '../../../shared/contracts/requests/settings.ts'
import { fieldsOf } from '../../../shared/isRecord.ts'
import { ensureDirectory } from '../../files/fileIntegrity.ts'
import { appendCliE2eEvent, shouldDryRunCliE2eDesktopActions } from '../../runtime/cliE2eEvents.ts'
import { invalid } from '../../runtime/commandError.ts'
import { findPlatform } from '../../runtime/platformAccess.ts'
import {
  exportDiagnosticLogs,
  getErrorLogStatus,
  listDiagnosticLogFiles,
} from '../../services/logs/diagnosticsLogFiles.ts'
import {
  resetDiagnosticsLogDirectory,
  setDiagnosticsLogDirectory,
} from '../../services/logs/diagnosticsLogPath.ts'
import { rememberPathPreference } from '../../services/settings/pathPreference.ts'
import { requireCommandPermission } from '../framework/authz.ts'
import { appendActorOperationLog } from '../framework/operationLog.ts'
import { withCommandResult } from '../framework/result.ts'
import type { Command, CommandContext } from '../framework/types.ts'

export const DIAGNOSTICS_EXPORT_LAST_DIR_KEY = 'diagnostics_export_last_dir'

/**
 * `logsCommand` is declared further down and can be called here only because function declarations
 * are hoisted; as a `const` arrow it would throw while the module loads.
 */
export const getDiagnosticsStatusCommand = logsCommand(readStatus)

export const setDiagnosticsDirectoryCommand = logsCommand((context, payload) => {
  // Blank text arrives here as an empty string, since this command, unlike the export, doesn't
  // refuse it itself.
  setDiagnosticsLogDirectory(context.runtime.userDataPath, readDirectoryPath(payload))
  const status = readStatus(context)
  const { mode, logDirectory, defaultLogDirectory, customLogDirectory } = status
  logChange(context, 'set_diagnostics_log_directory', {
    mode,
    logDirectory,
    defaultLogDirectory,
    customLogDirectory,
  })
  return { status }
})

export const resetDiagnosticsDirectoryCommand = logsCommand((context) => {
  resetDiagnosticsLogDirectory(context.runtime.userDataPath)
  const status = readStatus(context)
  const { mode, logDirectory, defaultLogDirectory } = status
  logChange(context, 'restore_default_diagnostics_log_directory', { mode, logDirectory, defaultLogDirectory })
  return { status }
})

/** Asked before a dialog opens: nobody chooses a folder for nothing. */
export const checkDiagnosticsExportCommand = logsCommand((context) => {
  assertDiagnosticsExportAvailable(context)
  return { available: true }
})

export const exportDiagnosticsLogsCommand = logsCommand(async (context, payload): Promise<ExportedLogs> => {
  // The earlier check was a request of its own, and the files may have gone since then.
  assertDiagnosticsExportAvailable(context)
  const directoryPath = readDirectoryPath(payload)
  // Two blanks are trimmed to an empty text and stop here; `resolve('')` would otherwise yield the
  // working directory of the process.
  if (!directoryPath) throw new Error('日志导出目录不能为空')
  // The folder is remembered for dialogs, which don't know where this process stood.
  const directory = resolve(directoryPath)
  const exported = await exportDiagnosticLogs(context.runtime.userDataPath, directory, context.now)
  // A failed export throws above, so the folder remembered before stays.
  rememberPathPreference(context.db, DIAGNOSTICS_EXPORT_LAST_DIR_KEY, directory)
  return exported
})

export const openDiagnosticsDirectoryCommand = logsCommand(async (context) => {
  const { logDirectory } = readStatus(context)
  appendCliE2eEvent('settings.diagnostics-open-dir.requested', { logDirectory })
  // In a dry run the event above stands for the opening, and the answer is the same.
  if (!shouldDryRunCliE2eDesktopActions()) await openFolder(logDirectory)
  return { logDirectory, desktopActionTriggered: true }
})

/** The logs tell of every user's work: all about them is for who holds the system's settings. */
function logsCommand<Data>(
  run: (context: CommandContext, payload: unknown) => Data | Promise<Data>,
): Command<Data> {
  return (context, payload) =>
    withCommandResult(context, () => {
      // The check stands inside the callback, so a refusal takes the same way as an error thrown
      // by `run`.
      requireCommandPermission(context.actor, 'system_settings')
      return run(context, payload)
    })
}

function readStatus({ runtime, now }: CommandContext): DiagnosticsLogStatus {
  return getErrorLogStatus(runtime.userDataPath, now)
}

function readDirectoryPath(payload: unknown): string {
  const { directoryPath } = fieldsOf(payload)
  // A missing field is refused like a number or null; only text gets as far as the trimming.
  if (typeof directoryPath !== 'string') throw new Error('请以文本提供目录 directoryPath')
  return directoryPath.trim()
}

function assertDiagnosticsExportAvailable({ runtime }: CommandContext): void {
  if (listDiagnosticLogFiles(runtime.userDataPath).length > 0) return
  throw invalid('暂无可导出的日志文件', { reason: 'NO_DIAGNOSTIC_LOGS' })
}

function logChange(context: CommandContext, action: string, details: object): void {
  // This setting has no id of its own, so one text serves as type and id.
  const target = 'diagnostics_log_directory'
  appendActorOperationLog(context, {
    module: 'settings',
    action,
    targetType: target,
    targetId: target,
    details,
  })
}

async function openFolder(directory: string): Promise<void> {
  const platform = await findPlatform()
  // The message names the folder, so that the user can still go there by hand.
  if (!platform) throw new Error(`当前环境无法打开文件管理器，日志目录为：${directory}`)
  ensureDirectory(directory)
  // A failure comes back as a text instead of a rejection, and an empty answer means success.
  const failure = await platform.application.openFolder(directory)
  if (failure) throw new Error(failure)
}
