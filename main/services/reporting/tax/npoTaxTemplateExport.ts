/*
 * Exports the tax declaration of one ledger as a filled workbook. Inside a single read transaction
 * it checks the ledger, the period and the output path, and builds the three statements. Only then
 * does it fill the form and write the file, so a refused request leaves no file behind. The result
 * repeats the days covered and the path really used, which can differ from the one typed in.
 */
import { resolve } from 'node:path'
import type { DatabaseSync } from 'node:sqlite'
import type { LedgerRow } from '../../../../shared/contracts/requests/ledger.ts'
import type {
  NpoTaxTemplateExportResult,
  TaxDeclarationType,
} from '../../../../shared/contracts/requests/report.ts'
import type { ReportSnapshotContent } from '../../../../shared/contracts/statement.ts'
import { readTransaction } from '../../../database/readTransaction.ts'
import { writeUserFile } from '../../../files/userFile.ts'
import { invalid } from '../../../runtime/commandError.ts'
import type { UserData } from '../../../runtime/runtimeContext.ts'
import { findLedger } from '../../ledgers/ledgerCatalog.ts'
import { buildReportSnapshotContentForExport } from '../reportSnapshotGeneration.ts'
import { type NpoTaxTemplatePeriod, resolveNpoTaxTemplatePeriod } from './declarationPeriod.ts'
import {
  assertUsableOutputPath,
  NPO_TAX_TEMPLATE_VERSION,
  normalizeTaxTemplateOutputPath,
  resolveTemplatePath,
} from './taxTemplatePaths.ts'

export interface NpoTaxTemplateExportInput {
  ledgerId: number
  declarationType: TaxDeclarationType
  year: number
  month?: number
  quarter?: number
  outputPath: string
  overwrite?: boolean
  now?: Date
}

/** The rows of the activity statement for which the form has no line. */
const UNSUPPORTED_ACTIVITY_ROWS = ['unrestricted-to-restricted', 'prior-adjustment']

/** Fills the declaration form from the posted vouchers as they are now. Nothing is stored in the books. */
export async function exportNpoTaxTemplate(
  db: DatabaseSync,
  runtime: UserData,
  input: NpoTaxTemplateExportInput,
): Promise<NpoTaxTemplateExportResult> {
  const { ledgerId, declarationType } = input
  // The path is translated before it's made absolute: on Windows, resolve would put a Linux path
  // such as /home/a/x.xlsx on the current drive.
  const filePath = resolve(normalizeTaxTemplateOutputPath(input.outputPath))
  // Another process may post between two statements, which then would not agree.
  const declaration = readTransaction(db, () => {
    // The cheap checks come first, so a bad ledger, period or path is refused before any statement
    // is built.
    const ledger = getTaxTemplateLedger(db, ledgerId)
    const period = resolveNpoTaxTemplatePeriod(input)
    // Only an explicit true allows overwriting; a missing flag counts as no.
    assertUsableOutputPath(filePath, input.overwrite === true, '输出文件已存在，请更换文件名或启用覆盖')
    return { ledger, period, ...buildStatements(db, input, period) }
  })

  // Loaded here so that this module doesn't pull in the workbook library until an export has
  // passed its checks. The slow file work also stays outside the transaction.
  const { buildTaxWorkbook } = await import('./taxWorkbook.ts')
  await writeUserFile(runtime, filePath, await buildTaxWorkbook(resolveTemplatePath(), declaration))
  const { startDate, endDate } = declaration.period
  return {
    filePath,
    ledgerId,
    declarationType,
    startDate,
    endDate,
    templateVersion: NPO_TAX_TEMPLATE_VERSION,
  }
}

function getTaxTemplateLedger(db: DatabaseSync, ledgerId: number): LedgerRow {
  const ledger = findLedger(db, ledgerId)
  if (!ledger) throw invalid('账套不存在')
  if (ledger.standard_type !== 'npo') throw invalid('税务模板仅支持民间非营利组织账套')
  const name = ledger.name.trim()
  const taxpayerNumber = ledger.taxpayer_identification_number.trim()
  if (!name) throw invalid('纳税人名称不能为空')
  if (!taxpayerNumber) throw invalid('纳税人识别号不能为空')
  // A copy with the trimmed texts, so that the form gets what was checked here and not the blanks
  // around it.
  return { ...ledger, name, taxpayer_identification_number: taxpayerNumber }
}

function buildStatements(
  db: DatabaseSync,
  { ledgerId, now }: NpoTaxTemplateExportInput,
  { startPeriod, endPeriod }: NpoTaxTemplatePeriod,
) {
  const range = { ledgerId, now, startPeriod, endPeriod }
  // A balance sheet shows one moment, so it takes only the last month: for the second quarter of
  // 2026 that is 2026-06, while the other two statements span 2026-04 to 2026-06.
  const balanceSheet = buildReportSnapshotContentForExport(db, {
    ledgerId,
    now,
    reportType: 'balance_sheet',
    month: endPeriod,
  })
  const activityStatement = buildReportSnapshotContentForExport(
    db,
    { ...range, reportType: 'activity_statement' },
    { activityCurrentPeriod: null },
  )
  // Checked before the cash-flow statement is built, as an amount that the form can't carry stops
  // the export anyway.
  assertFormCarries(activityStatement)
  const cashflowStatement = buildReportSnapshotContentForExport(db, {
    ...range,
    reportType: 'cashflow_statement',
  })
  return { balanceSheet, activityStatement, cashflowStatement }
}

/** The form adds up the change in net assets itself: an amount without a line would make that wrong. */
function assertFormCarries({ tables = [] }: ReportSnapshotContent): void {
  // Each amount cell is tested by itself, so 5 in one column and -5 in another don't cancel out. A
  // row with nothing but zeros may pass, because leaving it out changes no sum.
  const labels = tables
    .flatMap(({ rows }) => rows)
    .filter(({ key }) => UNSUPPORTED_ACTIVITY_ROWS.includes(key))
    .filter(({ cells }) => cells.some(({ value }) => typeof value === 'number' && value !== 0))
    .map(({ cells }) => `“${cells[0]!.value}”`)
  if (labels.length === 0) return
  throw new Error(`当前税务模板不包含${labels.join('、')}，无法正确计算净资产变动额；请导出完整业务活动表`)
}
