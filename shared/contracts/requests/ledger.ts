import type { StandardType } from '../../accountingStandards.ts'
import type { LegacyIpcResult } from '../reply.ts'
import type { StandardTemplateSummary } from '../subjectTemplates.ts'

/** A ledger, the books of one client, as it is stored. */
export interface LedgerRow {
  id: number
  name: string
  standard_type: StandardType
  taxpayer_identification_number: string
  /** "YYYY-MM" */
  start_period: string
  current_period: string
  created_at: string
}

/** A period without a row is open. */
export interface PeriodRow {
  id: number
  ledger_id: number
  period: string
  is_closed: number
  closed_at: string | null
}

export interface LedgerYearOverview {
  ledger: Pick<LedgerRow, 'id' | 'name' | 'standard_type' | 'start_period' | 'current_period'>
  year: number
  /** January to December. */
  months: LedgerMonth[]
}

export interface LedgerMonth {
  period: string
  status: 'not_started' | 'open' | 'closed'
  /** Without the deleted ones. */
  voucherCount: number
}

/** What would be lost for good with a ledger: whether a checked copy of it exists. */
export interface LedgerDeletionRisk {
  validatedBackupCount: number
  validatedArchiveCount: number
  missingValidatedBackup: boolean
  missingValidatedArchive: boolean
}

export interface CreateLedgerPayload {
  name: string
  standardType: StandardType
  startPeriod: string
  taxpayerIdentificationNumber?: string
}

/** What is absent stays as it is. An empty taxpayer number clears it. */
export interface UpdateLedgerPayload {
  id: number
  name?: string
  currentPeriod?: string
  taxpayerIdentificationNumber?: string
}

export interface LedgerRequests {
  yearOverview(query: { ledgerId: number; year: number }): Promise<LedgerYearOverview>
  /** Those that the user may open, newest first. */
  list(): Promise<LedgerRow[]>
  create(ledger: CreateLedgerPayload): Promise<LegacyIpcResult<{ id: number }>>
  update(changes: UpdateLedgerPayload): Promise<LegacyIpcResult>
  /** Without a checked copy of the ledger the user must have acknowledged the risk. */
  delete(request: { ledgerId: number; riskAcknowledged?: boolean }): Promise<LegacyIpcResult>
  deletionRisk(ledgerId: number): Promise<LegacyIpcResult<LedgerDeletionRisk>>
  periods(ledgerId: number): Promise<PeriodRow[]>
  standardTemplates(): Promise<StandardTemplateSummary[]>
  applyStandardTemplate(request: {
    ledgerId: number
    standardType: StandardType
  }): Promise<LegacyIpcResult<{ ledger: LedgerRow; subjectCount: number }>>
}
