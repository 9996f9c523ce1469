/*
 * Connects a window's archive requests to the archive commands and turns their results into the
 * replies that the page expects. Exporting first settles a target folder, by a dialog if need be,
 * and validation has its own reply shape. Listing and the manifest go through `handleRead`, which
 * is given the message for a failure. The other requests build their command context from the
 * event that carried them.
 */
import type { RequestEvent } from '../../platform/messages.ts'
import { fieldsOf } from '../../shared/isRecord.ts'
import {
  deleteArchiveCommand,
  exportArchiveCommand,
  getArchiveManifestCommand,
  listArchivesCommand,
  validateArchiveCommand,
} from '../commands/packages/archiveCommands.ts'
import { ARCHIVE_LAST_DIR_KEY } from '../services/packages/packageFolders.ts'
import type { IpcServices } from './ipcServices.ts'
import {
  describeList,
  type FolderDialog,
  listOfLedger,
  pickTargetDirectory,
  toDeletionReply,
  toValidationReply,
} from './packageRequests.ts'
import { CANCELLED, isCommandSuccess, replyWithFailure, toLegacySuccess, toThrownFailure } from './replies.ts'
import { handleInvoke, handleRead, type ReplyTo } from './typedInvoke.ts'
import { createCommandContextFromEvent } from './windowSessions.ts'

const EXPORT_DIALOG: FolderDialog = {
  title: '选择电子档案导出目录',
  keys: [ARCHIVE_LAST_DIR_KEY],
  defaultFolder: '电子档案导出',
  canCreateFolder: true,
}

export function registerArchiveHandlers(services: IpcServices): void {
  handleInvoke(
    services,
    'archive:export',
    (event, request) =>
      replyWithFailure('导出电子档案失败', () => exportArchive(services, event, fieldsOf(request))),
    (request) => {
      // Only whether a folder was named is passed on, not the path itself: an empty or absent
      // `directoryPath` gives false.
      const { ledgerId, fiscalYear, directoryPath } = fieldsOf(request)
      return { ledgerId, fiscalYear, hasDirectoryPath: Boolean(directoryPath) }
    },
  )

  handleRead(services, 'archive:list', listOfLedger(listArchivesCommand), {
    fallback: '获取电子档案列表失败',
    telemetry: describeList,
  })

  handleInvoke(
    services,
    'archive:validate',
    (event, exportId) => validateArchive(services, event, exportId),
    (exportId) => ({ exportId }),
  )

  handleInvoke(
    services,
    'archive:delete',
    async (event, request) =>
      toDeletionReply(await deleteArchiveCommand(createCommandContextFromEvent(services, event), request)),
    (request) => {
      const { exportId, deleteRecordOnly } = fieldsOf(request)
      // Only a real `true` counts here, so `1` or the text "true" is described as false.
      return { exportId, deleteRecordOnly: deleteRecordOnly === true }
    },
  )

  handleRead(
    services,
    'archive:manifest',
    (context, exportId) => getArchiveManifestCommand(context, { exportId }),
    {
      fallback: '获取归档清单失败',
    },
  )
}

async function exportArchive(
  services: IpcServices,
  event: RequestEvent,
  request: Record<string, unknown>,
): Promise<ReplyTo<'archive:export'>> {
  // The folder is settled before the command context is made, so a cancelled dialog ends the
  // request without running the command.
  const directoryPath = await pickTargetDirectory(services, event, request, EXPORT_DIALOG)
  if (!directoryPath) return CANCELLED
  const { ledgerId, fiscalYear, operationId } = request
  // The payload is built from named fields, so other fields of the request do not reach the
  // command. An `operationId` that is empty or null becomes undefined.
  const payload = { ledgerId, fiscalYear, directoryPath, operationId: operationId || undefined }
  return toLegacySuccess(await exportArchiveCommand(createCommandContextFromEvent(services, event), payload))
}

async function validateArchive(
  services: IpcServices,
  event: RequestEvent,
  exportId: unknown,
): Promise<ReplyTo<'archive:validate'>> {
  try {
    // Awaited inside the `try`, since a promise returned unawaited would reject past the `catch`
    // below.
    const result = await validateArchiveCommand(createCommandContextFromEvent(services, event), { exportId })
    // A finished validation is answered from its data, whereas a command that failed without
    // throwing takes the general reply.
    return isCommandSuccess(result) ? toValidationReply(result.data) : toLegacySuccess(result)
  } catch (thrown) {
    return toThrownFailure(thrown, '校验电子档案失败')
  }
}
