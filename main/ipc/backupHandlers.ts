/*
 * Answers the windows' requests to create, list, validate, import, delete and restore backups of
 * ledgers. Creating, importing and restoring may first ask for a folder, and end with CANCELLED
 * when none is chosen. After that a command context is made from the event, the command runs, and
 * its result is turned into the reply that the page expects. The functions at the end of the file
 * supply the dialog settings and the facts for the telemetry.
 */
import type { RequestEvent } from '../../platform/messages.ts'
import { fieldsOf } from '../../shared/isRecord.ts'
import {
  createBackupCommand,
  deleteBackupCommand,
  listBackupsCommand,
  validateBackupCommand,
} from '../commands/packages/backupCommands.ts'
import { importBackupCommand } from '../commands/packages/backupImportCommand.ts'
import { restoreBackupCommand } from '../commands/packages/backupRestoreCommand.ts'
import { readOptionalId } from '../commands/packages/packagePayloads.ts'
import {
  BACKUP_CREATE_LAST_DIR_KEY,
  BACKUP_IMPORT_LAST_DIR_KEY,
  BACKUP_LAST_DIR_LEGACY_KEY,
  BACKUP_RESTORE_LAST_DIR_KEY,
} from '../services/packages/packageFolders.ts'
import { rememberFolderOf } from '../services/settings/pathPreference.ts'
import type { IpcServices } from './ipcServices.ts'
import {
  describeList,
  type FolderDialog,
  listOfLedger,
  pickDirectory,
  pickTargetDirectory,
  toDeletionReply,
  toValidationReply,
} from './packageRequests.ts'
import { CANCELLED, isCommandSuccess, replyWithFailure, toErrorReply, toLegacySuccess } from './replies.ts'
import { handleInvoke, handleRead, type ReplyTo } from './typedInvoke.ts'
import { createCommandContextFromEvent, requireAdmin, requireAuth } from './windowSessions.ts'

const CREATE_DIALOG = backupDialog('选择账套备份保存目录', BACKUP_CREATE_LAST_DIR_KEY, {
  canCreateFolder: true,
})
const IMPORT_DIALOG = backupDialog('选择需要导入的账套备份目录', BACKUP_IMPORT_LAST_DIR_KEY)
const RESTORE_DIALOG = backupDialog('选择需要恢复的备份包目录', BACKUP_RESTORE_LAST_DIR_KEY)

// A command's context is made after its dialog: meanwhile the session may end, or the books be replaced.

export function registerBackupHandlers(services: IpcServices): void {
  handleInvoke(
    services,
    'backup:create',
    (event, request) =>
      replyWithFailure('创建备份失败', () => createBackup(services, event, fieldsOf(request))),
    (request) => {
      // Telemetry notes whether a folder was sent along, not which one, so paths stay out of it.
      // The period is a fixed null here.
      const { ledgerId, directoryPath } = fieldsOf(request)
      return { ledgerId, period: null, hasDirectoryPath: Boolean(directoryPath) }
    },
  )

  handleRead(services, 'backup:list', listOfLedger(listBackupsCommand), {
    fallback: '获取备份列表失败',
    telemetry: describeList,
  })

  handleInvoke(
    services,
    'backup:validate',
    (event, backupId) =>
      replyWithFailure('校验备份失败', async () => {
        // Both outcomes are reshaped: a success goes through toValidationReply, and a refusal
        // keeps its own error, with the general text as fallback. What is thrown on the way, for
        // instance while the context is made, is left to replyWithFailure.
        const result = await validateBackupCommand(createCommandContextFromEvent(services, event), {
          backupId,
        })
        return isCommandSuccess(result)
          ? toValidationReply(result.data)
          : toErrorReply(result, '校验备份失败')
      }),
    (backupId) => ({ backupId }),
  )

  handleInvoke(
    services,
    'backup:import',
    (event, request) =>
      replyWithFailure('导入账套备份失败', () => importBackup(services, event, fieldsOf(request))),
    describeSource,
  )

  // The request goes to the command as it came, and toDeletionReply shapes the answer. There is no
  // replyWithFailure around it, so an exception thrown here reaches handleInvoke.
  handleInvoke(
    services,
    'backup:delete',
    async (event, request) =>
      toDeletionReply(await deleteBackupCommand(createCommandContextFromEvent(services, event), request)),
    (request) => {
      const { backupId, deleteRecordOnly } = fieldsOf(request)
      // Strict comparison: a request with 1 or 'true' is noted as false, as is one without the
      // field.
      return { backupId, deleteRecordOnly: deleteRecordOnly === true }
    },
  )

  handleInvoke(
    services,
    'backup:restore',
    (event, request) =>
      replyWithFailure('恢复备份失败', () => restoreBackup(services, event, fieldsOf(request))),
    describeSource,
  )
}

async function createBackup(
  services: IpcServices,
  event: RequestEvent,
  request: Record<string, unknown>,
): Promise<ReplyTo<'backup:create'>> {
  // The folder is settled before the command context exists; an empty result ends the request with
  // nothing created.
  const directoryPath = await pickTargetDirectory(services, event, request, CREATE_DIALOG)
  if (!directoryPath) return CANCELLED
  // An empty operationId is sent on as undefined, so that the command sees it as absent and not as
  // an id of no characters.
  const payload = { ledgerId: request.ledgerId, directoryPath, operationId: request.operationId || undefined }
  return toLegacySuccess(await createBackupCommand(createCommandContextFromEvent(services, event), payload))
}

async function importBackup(
  services: IpcServices,
  event: RequestEvent,
  { backupId, packagePath: sentPath, operationId }: Record<string, unknown>,
): Promise<ReplyTo<'backup:import'>> {
  // Checked before the dialog, so that a page without a session is not asked for a folder. The
  // context made further down checks the session once more, as the dialog may stay open for long.
  requireAuth(services, event)
  let packagePath: string | null = null
  // A backup named by its id needs no folder: packagePath stays null and no dialog opens. Without
  // an id the folder comes from the request or the dialog.
  if (readOptionalId(backupId) === undefined) {
    packagePath = await pickDirectory(services, event, sentPath, IMPORT_DIALOG)
    if (!packagePath) return CANCELLED
    // The folder is remembered before the import runs, so the next dialog can start there even if
    // this import fails. The database is asked for after the dialog, since the connection may have
    // been replaced in the meantime.
    rememberFolderOf(services.getDatabase(), BACKUP_IMPORT_LAST_DIR_KEY, packagePath)
  }
  const payload = { backupId, packagePath, operationId: operationId || undefined }
  const result = await importBackupCommand(createCommandContextFromEvent(services, event), payload)
  if (isCommandSuccess(result)) {
    const { importedLedgerId, importedLedgerName } = result.data
    return { success: true, importedLedgerId, importedLedgerName }
  }
  // The reason is copied to the reply when it is a string. Otherwise the spread of false adds no
  // field at all.
  const reason = result.error?.details?.reason
  return { ...toErrorReply(result, '导入账套备份失败'), ...(typeof reason === 'string' && { reason }) }
}

async function restoreBackup(
  services: IpcServices,
  event: RequestEvent,
  { backupId, packagePath: sentPath, operationId }: Record<string, unknown>,
): Promise<ReplyTo<'backup:restore'>> {
  // Restoring asks for an administrator, where importing asks for any signed-in user, and it does
  // so before a dialog can open.
  requireAdmin(services, event)
  const isRecorded = readOptionalId(backupId) !== undefined
  // Three values must be kept apart: undefined means a recorded backup whose id is enough, null
  // means that the dialog was cancelled, and a string is the chosen folder. With backupId 5 the
  // path is undefined and the restore goes on. A looser test such as !packagePath on the next line
  // would wrongly report that case as cancelled.
  const packagePath = isRecorded ? undefined : await pickDirectory(services, event, sentPath, RESTORE_DIALOG)
  if (packagePath === null) return CANCELLED
  const payload = { backupId, packagePath, operationId: operationId || undefined }
  const result = await restoreBackupCommand(createCommandContextFromEvent(services, event), payload)
  if (isCommandSuccess(result)) {
    // Nothing that the windows know of the old books may stay.
    const { application } = services
    // The new start is requested before the exit, because code after the exit cannot be relied on
    // to run. A failed restore skips both calls and leaves the application open.
    application.relaunch(application.argv.slice(2))
    application.exit(0)
  }
  // Takes backupPath out of the data, so the page receives the other fields without that location.
  return toLegacySuccess(result, ({ backupPath, ...restored }) => restored)
}

/**
 * The dialog's own key stands before the legacy key that the three dialogs share. The default of
 * the last parameter lets callers leave it out, which means no new folder can be made from the
 * dialog.
 */
function backupDialog(title: string, key: string, { canCreateFolder = false } = {}): FolderDialog {
  return { title, keys: [key, BACKUP_LAST_DIR_LEGACY_KEY], defaultFolder: '系统备份', canCreateFolder }
}

function describeSource(request: unknown): Record<string, unknown> {
  // The default turns a missing backupId into null, so the field stays visible in the record. Of
  // the path, just its presence is noted.
  const { backupId = null, packagePath } = fieldsOf(request)
  return { backupId, hasPackagePath: Boolean(packagePath) }
}
