import type { RequestEvent } from '../../platform/messages.ts'
import { parsePositiveInteger } from '../../shared/isPositiveInteger.ts'
import { type Fields, fieldsOf } from '../../shared/isRecord.ts'
import type { CommandContext } from '../commands/framework/types.ts'
import { exportTaxTemplateCommand } from '../commands/reporting/taxTemplateCommand.ts'
import { findLedger } from '../services/ledgers/ledgerCatalog.ts'
import {
  resolveNpoTaxTemplatePeriod,
  TAX_TEMPLATE_PERIOD_VALIDATION_MESSAGES,
} from '../services/reporting/tax/declarationPeriod.ts'
import {
  buildNpoTaxTemplateFileName,
  buildUniqueTaxTemplateOutputPath,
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
  handleInvoke(
    services,
    'report:exportTaxTemplate',
    (event, request) =>
      exportTemplate(services, event, fieldsOf(request)).catch(toTaxTemplateExceptionFailure),
    (request) => {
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
  const context = createCommandContextFromEvent(services, event)
  const { db, actor } = context
  if (!actor) return SIGNED_OUT
  const outputPath = request.outputPath || buildDefaultOutputPath(context, actor.id, request)
  const result = await exportTaxTemplateCommand(context, { ...request, outputPath })
  if (!isCommandSuccess(result)) return toLegacyFailure(result, EXPORT_FAILED)
  rememberTaxTemplateOutputFile(db, actor.id, result.data.filePath)
  return { success: true, ...result.data }
}

function buildDefaultOutputPath({ db, runtime }: CommandContext, userId: number, request: Fields): string {
  const period = resolveNpoTaxTemplatePeriod(request)
  const { directoryPath } = request
  const folder =
    typeof directoryPath === 'string' && directoryPath
      ? directoryPath
      : getPreferredTaxTemplateOutputDir(db, userId, runtime.documentsPath)
  const ledgerId = parsePositiveInteger(request.ledgerId)
  const ledger = ledgerId === undefined ? undefined : findLedger(db, ledgerId)
  return buildUniqueTaxTemplateOutputPath(
    folder,
    buildNpoTaxTemplateFileName(ledger?.name ?? '税务模板', period),
  )
}

function toTaxTemplateExceptionFailure(thrown: unknown) {
  const failure = toThrownFailure(thrown, EXPORT_FAILED)
  const isBadPeriod = TAX_TEMPLATE_PERIOD_VALIDATION_MESSAGES.includes(failure.error)
  return isBadPeriod ? { ...failure, errorCode: 'VALIDATION_ERROR' } : failure
}
