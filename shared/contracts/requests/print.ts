import type { ReportRenderOptions } from '../../reporting/reportTablePresentation.ts'
import type { LegacyIpcResult } from '../reply.ts'
import type { TableColumn, TableRow } from '../table.ts'

export type PrintOrientation = 'portrait' | 'landscape'

export interface PrintPreviewSettings {
  orientation: PrintOrientation
  /** 30 to 100 in steps of 5. It shrinks what is printed, never the sheet. */
  scalePercent: number
  marginPreset: 'default' | 'narrow' | 'extra-narrow'
  densityPreset: 'default' | 'compact' | 'ultra-compact'
}

/** The settings that are not the user's to choose, for a statement that must stand on one page. */
export interface PrintControlLocks {
  orientation: true
  scalePercent: true
}

interface ReportPrintChoices {
  /** When given, every snapshot must belong to this ledger. */
  ledgerId?: number
  renderOptions?: ReportRenderOptions
}

export interface ReportPrintPayload extends ReportPrintChoices {
  type: 'report'
  snapshotId: number
}

export interface BatchPrintPayload extends ReportPrintChoices {
  type: 'batch'
  batchType: 'report'
  snapshotIds: readonly number[]
}

/** A book as its screen shows it. Amounts are in yuan. */
export interface BookPrintPayload {
  type: 'book'
  ledgerId: number
  /** Each user's page settings are remembered for each kind of book. */
  bookType?: string
  title: string
  subtitle?: string
  ledgerName?: string
  periodLabel?: string
  subjectLabel?: string
  titleMetaLines?: readonly string[]
  columns: readonly TableColumn[]
  rows: readonly TableRow[]
}

export interface VoucherPrintPayload {
  type: 'voucher'
  ledgerId?: number
  voucherIds: readonly number[]
  layout: 'single' | 'double'
  /** The gap between the two vouchers of a double page. */
  doubleGapPx: number
}

export type PrintPreparePayload =
  ReportPrintPayload | BatchPrintPayload | BookPrintPayload | VoucherPrintPayload

export interface PrintJobStatus {
  status: 'preparing' | 'ready' | 'failed'
  title: string
  /** Why the preparation failed, or the last change of settings. */
  error: string | null
  pageCount: number
  layoutVersion: number
  layoutError: string | null
}

export interface PrintPage {
  kind: 'table' | 'voucher'
  pageNumber: number
  /** The keys of rows, or the ids of vouchers; null on an empty page. */
  firstRowKey: string | null
  lastRowKey: string | null
  pageHtml: string
}

export interface PrintLayoutResult {
  title: string
  orientation: PrintOrientation
  settings: PrintPreviewSettings
  pageCount: number
  pages: PrintPage[]
  diagnostics: {
    engine: 'page-model'
    overflowDetected: boolean
    /** The rows that are by themselves taller than a page. */
    oversizeRowKeys: string[]
    pageRowCounts: number[]
  }
}

export interface PrintPreviewModel extends PrintLayoutResult {
  layoutVersion: number
  controlLocks?: PrintControlLocks
}

export interface PrintSettingsUpdatePayload {
  jobId: string
  settings: Partial<PrintPreviewSettings>
}

export interface PrintCommandPayload {
  jobId: string
  outputPath?: string
  /** Prints without the system's dialog. */
  silent?: boolean
  deviceName?: string
}

export interface PrintRequests {
  /** Answers at once; the pages are made afterwards, and `status` tells when. */
  prepare(payload: PrintPreparePayload): Promise<LegacyIpcResult<{ jobId: string }>>
  status(jobId: string): Promise<LegacyIpcResult<PrintJobStatus>>
  previewModel(jobId: string): Promise<LegacyIpcResult<{ model: PrintPreviewModel }>>
  openPreview(jobId: string): Promise<LegacyIpcResult>
  updatePreviewSettings(
    payload: PrintSettingsUpdatePayload,
  ): Promise<LegacyIpcResult<{ model: PrintPreviewModel }>>
  print(payload: string | PrintCommandPayload): Promise<LegacyIpcResult>
  /** Asks where to save, unless the payload says it. */
  exportPdf(payload: string | PrintCommandPayload): Promise<LegacyIpcResult<{ filePath: string }>>
  dispose(jobId: string): Promise<{ success: true }>
}
