/*
 * Answers the page's two requests around a tax template export: choosing the output folder and
 * writing the file. An export first settles its target, which is a path sent with the request or
 * else a free name in the sent, remembered or usual folder, and then runs the command. A folder
 * chosen in the first request, or used by a successful export, is remembered per user and serves
 * the next export.
 */
import { existsSync } from 'node:fs'
import type { RequestEvent } from '../../platform/messages.ts'
import { parsePositiveInteger } from '../../shared/isPositiveInteger.ts'
import { type Fields, fieldsOf } from '../../shared/isRecord.ts'
import { exportTaxTemplateCommand } from '../commands/reporting/taxTemplateCommand.ts'
import { findLedger } from '../services/ledgers/ledgerCatalog.ts'
import {
  resolveNpoTaxTemplatePeriod,
  TAX_TEMPLATE_PERIOD_VALIDATION_MESSAGES,
} from '../services/reporting/tax/declarationPeriod.ts'
import {
  buildNpoTaxTemplateFileName,
  buildUniqueTaxTemplateOutputPath,
  getDefaultTaxTemplateOutputDir,
  getPreferredTaxTemplateOutputDir,
  rememberTaxTemplateOutputDirectory,
  rememberTaxTemplateOutputFile,
} from '../services/reporting/tax/taxTemplatePaths.ts'
import type { IpcServices } from './ipcServices.ts'
import { CANCELLED, isCommandSuccess, toLegacyFailure, toThrownFailure } from './replies.ts'
import { handleInvoke, type ReplyTo } from './typedInvoke.ts'
import { createCommandContextFromEvent } from './windowSessions.ts'

const EXPORT_FAILED = '导出税务模板失败'
const SIGNED_OUT = {
  success: false,
  error: '请先登录',
  errorCode: 'AUTH_REQUIRED',
  errorDetails: null,
} as const

export function registerTaxTemplateHandlers(services: IpcServices): void {
  handleInvoke(
    services,
    'report:chooseTaxTemplateDirectory',
    (event) => chooseDirectory(services, event),
    true,
  )
  // Whatever the export throws is turned into a failure reply here, so the page's call resolves.
  // The folder request has no such catch, and its errors reject the call.
  handleInvoke(
    services,
    'report:exportTaxTemplate',
    (event, request) =>
      exportTemplate(services, event, fieldsOf(request)).catch(toTaxTemplateExceptionFailure),
    (request) => {
      // The log gets the period and the ledger but no path. Null stands in for a month or quarter
      // that was not sent, because an undefined field would drop out of the JSON line.
      const { ledgerId, declarationType, year, month = null, quarter = null } = fieldsOf(request)
      return { ledgerId, declarationType, year, month, quarter }
    },
  )
}

async function chooseDirectory(
  services: IpcServices,
  event: RequestEvent,
): Promise<ReplyTo<'report:chooseTaxTemplateDirectory'>> {
  const { db, runtime, actor } = createCommandContextFromEvent(services, event)
  if (!actor) return SIGNED_OUT
  const directoryPath = await services.dialogs.chooseFolder(event.window, {
    defaultPath: getPreferredTaxTemplateOutputDir(db, actor.id, runtime.documentsPath),
    canCreateFolder: true,
  })
  if (!directoryPath) return CANCELLED
  // The books may have been opened anew while the dialog stood.
  rememberTaxTemplateOutputDirectory(services.getDatabase(), actor.id, directoryPath)
  return { success: true, directoryPath }
}

async function exportTemplate(
  services: IpcServices,
  event: RequestEvent,
  request: Fields,
): Promise<ReplyTo<'report:exportTaxTemplate'>> {
  // Checked before the target is sought, so that a window without a user is never shown a folder
  // dialog.
  if (!createCommandContextFromEvent(services, event).actor) return SIGNED_OUT
  // An empty path counts as none sent. A path that was sent is used as it is, with no look at its
  // folder and no search for a free name.
  const outputPath = request.outputPath || (await findOutputPath(services, event, request))
  if (!outputPath) return CANCELLED
  // The session may have ended while a dialog was open.
  const context = createCommandContextFromEvent(services, event)
  const { db, actor } = context
  if (!actor) return SIGNED_OUT
  // The settled path comes after the spread, so it wins over an empty one in the request.
  const result = await exportTaxTemplateCommand(context, { ...request, outputPath })
  if (!isCommandSuccess(result)) return toLegacyFailure(result, EXPORT_FAILED)
  // Reached only after a successful export, so a refused one leaves the remembered folder as it
  // was.
  rememberTaxTemplateOutputFile(db, actor.id, result.data.filePath)
  return { success: true, ...result.data }
}

/** A name that is free in the user's folder; null when the user was asked for one and named none. */
async function findOutputPath(
  services: IpcServices,
  event: RequestEvent,
  request: Fields,
): Promise<string | null> {
  // Comes first, so that a bad period such as year 0 ends the export before any dialog opens.
  const period = resolveNpoTaxTemplatePeriod(request)
  const folder = await findOutputFolder(services, event, request.directoryPath)
  if (!folder) return null
  const ledgerId = parsePositiveInteger(request.ledgerId)
  // A malformed or unknown id does not stop the search for a path. The file name falls back to a
  // general title, and the command still gets the id as it was sent.
  const ledger = ledgerId === undefined ? undefined : findLedger(services.getDatabase(), ledgerId)
  return buildUniqueTaxTemplateOutputPath(
    folder,
    buildNpoTaxTemplateFileName(ledger?.name ?? '税务模板', period),
  )
}

async function findOutputFolder(
  services: IpcServices,
  event: RequestEvent,
  sentFolder: unknown,
): Promise<string | null> {
  const { db, runtime, actor } = createCommandContextFromEvent(services, event)
  const usual = getDefaultTaxTemplateOutputDir(runtime.documentsPath)
  const remembered = actor && getPreferredTaxTemplateOutputDir(db, actor.id, runtime.documentsPath)
  // A sent folder goes before the remembered one, and a value that is empty or not a string counts
  // as not sent.
  const folder = typeof sentFolder === 'string' && sentFolder ? sentFolder : (remembered ?? usual)
  // The usual folder is accepted even when it does not exist yet; any other one must be there.
  if (folder === usual || existsSync(folder)) return folder
  // Made anew, the folder of a memory stick would lie on the local disk.
  return services.dialogs.chooseFolder(event.window, {
    title: `找不到“${folder}”，请选择输出目录`,
    defaultPath: usual,
    canCreateFolder: true,
  })
}

function toTaxTemplateExceptionFailure(thrown: unknown) {
  const failure = toThrownFailure(thrown, EXPORT_FAILED)
  // A period error is known by its exact text alone, so this depends on the failure carrying the
  // thrown message unchanged.
  const isBadPeriod = TAX_TEMPLATE_PERIOD_VALIDATION_MESSAGES.includes(failure.error)
  return isBadPeriod ? { ...failure, errorCode: 'VALIDATION_ERROR' } : failure
}
