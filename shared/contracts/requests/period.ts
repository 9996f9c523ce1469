import type { PeriodStatusSummary } from '../periodStatus.ts'
import type { LegacyIpcResult } from '../reply.ts'

export interface LedgerPeriod {
  ledgerId: number
  period: string
}

export interface PeriodCloseResult {
  /** This close carried the year's balances into January. */
  carriedForward: boolean
  nextPeriod: string
  /** The subjects that open January with a balance. */
  carriedCount: number
}

export interface PeriodRequests {
  /** A period that the ledger does not know yet is open. */
  status(ledgerId: number, period: string): Promise<PeriodStatusSummary>
  close(place: LedgerPeriod): Promise<LegacyIpcResult<PeriodCloseResult>>
  reopen(place: LedgerPeriod): Promise<LegacyIpcResult>
}
