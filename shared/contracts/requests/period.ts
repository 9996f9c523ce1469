import type { PeriodStatusSummary } from '../periodStatus.ts'

export interface PeriodRequests {
  /** A period that the ledger does not know yet is open. */
  status(ledgerId: number, period: string): Promise<PeriodStatusSummary>
  close(...args: unknown[]): Promise<unknown>
  reopen(...args: unknown[]): Promise<unknown>
}
