import type { RequestEvent } from '../../platform/messages.ts'
import type {
  PackageDeletion,
  PackageDeletionReply,
  PackageValidationReply,
  PackageVerdict,
} from '../../shared/contracts/packages.ts'
import { requireCommandLedgerAccess } from '../commands/framework/authz.ts'
import type { Command, CommandResult } from '../commands/framework/types.ts'
import { readOptionalId } from '../commands/packages/packagePayloads.ts'
import { withoutLinks } from '../runtime/withoutLinks.ts'
import { loadLedger } from '../services/ledgers/ledgerCatalog.ts'
import { findPackageAround } from '../services/packages/packageContents.ts'
import {
  type ExportPlace,
  getExportFolder,
  rememberPathPreference,
} from '../services/settings/pathPreference.ts'
import type { IpcServices } from './ipcServices.ts'
import { toLegacySuccess } from './replies.ts'
import type { RunCommand } from './typedInvoke.ts'
import { requireLedgerAccess } from './windowSessions.ts'

// What the requests of backups and those of archives have in common.

export interface FolderDialog extends ExportPlace {
  title: string
  canCreateFolder: boolean
}

/** The folder that the request names, or else the one that the user picks; null when the user picks none. */
export async function pickDirectory(
  { dialogs, getDatabase, runtime }: IpcServices,
  event: RequestEvent,
  sentPath: unknown,
  { title, canCreateFolder, ...place }: FolderDialog,
): Promise<string | null> {
  if (typeof sentPath === 'string' && sentPath) return sentPath
  const defaultPath = getExportFolder(getDatabase(), runtime.documentsPath, place)
  return (await dialogs.chooseFolder(event.window, { title, defaultPath, canCreateFolder })) || null
}

/**
 * Where a ledger's package is to go. The folder is offered again next time, even when the package then fails, but
 * not another package's: the command refuses that one.
 */
export async function pickTargetDirectory(
  services: IpcServices,
  event: RequestEvent,
  request: Record<string, unknown>,
  dialog: FolderDialog,
): Promise<string | null> {
  // No ledger has the id 0.
  const ledgerId = readOptionalId(request.ledgerId) ?? 0
  requireLedgerAccess(services, event, ledgerId)
  loadLedger(services.getDatabase(), ledgerId)
  const folder = await pickDirectory(services, event, request.directoryPath, dialog)
  if (folder && !findPackageAround(withoutLinks(folder))) {
    rememberPathPreference(services.getDatabase(), dialog.keys[0], folder)
  }
  return folder
}

export function toValidationReply(verdict: PackageVerdict): PackageValidationReply {
  return { success: verdict.valid, ...verdict }
}

export function toDeletionReply(result: CommandResult<PackageDeletion>): PackageDeletionReply {
  const reply = toLegacySuccess(result, ({ packagePath, ...deletion }) => deletion)
  if (reply.success) return reply
  const { missingPhysicalPackage, packagePath } = reply.errorDetails ?? {}
  return {
    ...reply,
    requiresRecordDeletionConfirmation: reply.errorCode === 'RISK_CONFIRMATION_REQUIRED',
    missingPhysicalPackage: missingPhysicalPackage === true,
    ...(typeof packagePath === 'string' && { packagePath }),
  }
}

/** Whoever has no grant for the ledger is told that, before the command speaks of permissions. */
export function listOfLedger<Rows>(command: Command<Rows>): RunCommand<Rows> {
  return (context, ledgerId) => {
    if (typeof ledgerId === 'number') requireCommandLedgerAccess(context.db, context.actor, ledgerId)
    return command(context, { ledgerId })
  }
}

/** What the runtime log is told of a request for a list. */
export function describeList(ledgerId: unknown): Record<string, unknown> {
  return { ledgerId: typeof ledgerId === 'number' ? ledgerId : null }
}
