/*
 * Exports the tax declaration form of a non-profit ledger to an xlsx file and logs it. The payload
 * is normalized first, because the access check needs the ledger id from it. After that come the
 * check of the output path, the export and the log entry, so a refused or failed export leaves no
 * entry.
 */
import type {
  NpoTaxTemplateExportResult,
  TaxDeclarationType,
} from '../../../shared/contracts/requests/report.ts'
import { invalid } from '../../runtime/commandError.ts'
import { exportNpoTaxTemplate } from '../../services/reporting/tax/npoTaxTemplateExport.ts'
import {
  assertUsableOutputPath,
  normalizeTaxTemplateOutputPath,
} from '../../services/reporting/tax/taxTemplatePaths.ts'
import { requireCommandActor, requireCommandLedgerAccess } from '../framework/authz.ts'
import { appendActorOperationLog } from '../framework/operationLog.ts'
import { readLedgerId } from '../framework/payloadFields.ts'
import {
  asCommandPayloadRecord,
  normalizeBooleanField,
  normalizeOptionalPositiveInteger,
  normalizePositiveInteger,
  normalizeStringField,
} from '../framework/payloadNormalizers.ts'
import { withCommandResult } from '../framework/result.ts'
import type { Command } from '../framework/types.ts'

export const exportTaxTemplateCommand: Command<NpoTaxTemplateExportResult> = (context, payload) =>
  withCommandResult(context, async () => {
    const { db, runtime, actor, now } = context
    requireCommandActor(actor)
    const request = normalizeExportTaxTemplatePayload(payload)
    requireCommandLedgerAccess(db, actor, request.ledgerId)
    // Placed after the access check, so that a user without access to the ledger is denied and
    // learns nothing about which files exist.
    assertUsableOutputPath(
      request.outputPath,
      request.overwrite,
      '输出文件已存在，请更换文件名或传入 overwrite=true',
    )

    // `now` comes from the context and not from the payload, which the normalized request does not
    // carry it from.
    const result = await exportNpoTaxTemplate(db, runtime, { ...request, now })
    const { filePath, ledgerId, declarationType, startDate, endDate, templateVersion } = result
    // Takes its values from the result, so the entry tells the period and template version that
    // were really used: quarter 1 of 2026 appears as its first and last day.
    appendActorOperationLog(context, {
      ledgerId,
      module: 'reporting',
      action: 'export_tax_template',
      targetType: 'tax_template',
      targetId: filePath,
      details: { declarationType, startDate, endDate, templateVersion, outputPath: filePath },
    })
    return result
  })

/**
 * Accepts the field names of the app as well as command-line flags with hyphens. `??` moves on to
 * the next name for null or undefined alone, so an empty `output` is refused even when
 * `outputPath` is filled.
 */
function normalizeExportTaxTemplatePayload(payload: unknown) {
  const fields = asCommandPayloadRecord(payload, '税务模板导出 payload 格式不正确')
  const output = fields.output ?? fields.outputPath ?? fields['output-path'] ?? fields.filePath
  const type = fields.declarationType ?? fields['declaration-type']
  // The fields are read in the order written here, so the first faulty one decides the message.
  // Month and quarter are merely checked for being positive integers if present; whether the
  // declaration type needs them is settled during the export.
  return {
    outputPath: normalizeTaxTemplateOutputPath(
      normalizeStringField(output, 'output', '税务模板输出路径不能为空'),
    ),
    ledgerId: readLedgerId({ ledgerId: fields.ledgerId ?? fields['ledger-id'] }),
    declarationType: assertTaxTemplateDeclarationType(
      normalizeStringField(type, 'declarationType', '申报类型不能为空'),
    ),
    year: normalizePositiveInteger(fields.year, 'year', '申报年度不能为空'),
    month: normalizeOptionalPositiveInteger(fields.month, 'month', '月报月份必须为正整数'),
    quarter: normalizeOptionalPositiveInteger(fields.quarter, 'quarter', '季报季度必须为正整数'),
    overwrite: normalizeBooleanField(fields.overwrite, 'overwrite'),
  }
}

/**
 * The comparison is exact: `Monthly` is refused. Blanks around the value do no harm, as
 * `normalizeStringField` has removed them before.
 */
function assertTaxTemplateDeclarationType(value: string): TaxDeclarationType {
  if (value === 'monthly' || value === 'quarterly' || value === 'annual') return value
  throw invalid('申报类型必须是 monthly、quarterly 或 annual', { declarationType: value })
}
