import type { StandardType } from '../../accountingStandards.ts'
import type { ReportRenderOptions } from '../../reporting/reportTablePresentation.ts'
import type { LegacyIpcResult } from '../reply.ts'
import type { ReportSnapshotContent, ReportType } from '../statement.ts'

/** A stored statement as it is listed. */
export interface ReportSnapshotSummary {
  id: number
  ledger_id: number
  report_type: ReportType
  report_name: string
  /** The label: "2024.03" for a balance sheet, "2024.01-2024.03" for the others. */
  period: string
  start_period: string
  end_period: string
  as_of_date: string | null
  /** 1 or 0. */
  include_unposted_vouchers: number
  generated_by: number | null
  generated_at: string
  /** The ledger's present name; the content keeps the one that it had then. */
  ledger_name: string
  standard_type: StandardType
}

export interface ReportSnapshotDetail extends ReportSnapshotSummary {
  content: ReportSnapshotContent
}

/** A missing or empty list does not filter. */
export interface ReportSnapshotFilters {
  ledgerId: number
  reportTypes?: string[]
  /** Labels as they are stored. */
  periods?: string[]
}

export interface GenerateReportPayload {
  ledgerId: number
  reportType: ReportType
  /** The month of a balance sheet; either end of the range may stand in for it. */
  month?: string
  startPeriod?: string
  endPeriod?: string
  includeUnpostedVouchers?: boolean
}

export type ReportExportFormat = 'xlsx' | 'pdf'

interface ReportExportChoices {
  ledgerId?: number
  format: ReportExportFormat
  renderOptions?: ReportRenderOptions
}

export interface ExportReportPayload extends ReportExportChoices {
  snapshotId: number
  /** Without it the user is asked. */
  filePath?: string
}

export interface ExportReportsBatchPayload extends ReportExportChoices {
  snapshotIds: number[]
  /** Without it the user is asked. */
  directoryPath?: string
}

export type TaxDeclarationType = 'monthly' | 'quarterly' | 'annual'

export interface ExportTaxTemplatePayload {
  ledgerId: number
  declarationType: TaxDeclarationType
  year: number
  /** Only a monthly declaration names a month. */
  month?: number
  /** Only a quarterly declaration names a quarter. */
  quarter?: number
  /** The file gets a name of its own there; without it, in the user's remembered folder. */
  directoryPath?: string
  /** The whole path of the file, with its name. */
  outputPath?: string
  overwrite?: boolean
}

export interface NpoTaxTemplateExportResult {
  filePath: string
  ledgerId: number
  declarationType: TaxDeclarationType
  startDate: string
  endDate: string
  templateVersion: string
}

export interface ReportRequests {
  generate(payload: GenerateReportPayload): Promise<LegacyIpcResult<{ snapshot: ReportSnapshotDetail }>>
  /** Newest first. */
  list(filters: ReportSnapshotFilters): Promise<ReportSnapshotSummary[]>
  detail(payload: { snapshotId: number; ledgerId?: number }): Promise<ReportSnapshotDetail>
  export(payload: ExportReportPayload): Promise<LegacyIpcResult<{ filePath: string }>>
  batchExport(
    payload: ExportReportsBatchPayload,
  ): Promise<LegacyIpcResult<{ directoryPath: string; filePaths: string[] }>>
  chooseTaxTemplateDirectory(): Promise<LegacyIpcResult<{ directoryPath: string }>>
  exportTaxTemplate(payload: ExportTaxTemplatePayload): Promise<LegacyIpcResult<NpoTaxTemplateExportResult>>
  delete(payload: { snapshotId: number; ledgerId: number }): Promise<LegacyIpcResult>
}
