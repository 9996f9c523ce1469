import type { LegacyIpcResult } from '../reply.ts'

/** A subject with its opening balance, 0 on both sides when it has none. */
export interface InitialBalanceRow {
  subject_code: string
  subject_name: string
  /** 1 debit, -1 credit. */
  balance_direction: number
  /** In cents. */
  debit_amount: number
  credit_amount: number
}

export interface InitialBalanceSavePayload {
  ledgerId: number
  /** The ledger's start period, or January of a later year. */
  period: string
  /** Subjects that are not among them keep their balances. */
  entries: InitialBalanceEntry[]
}

/** Amounts in yuan, at most one of them above 0. None at all removes the subject's balance. */
export interface InitialBalanceEntry {
  subjectCode: string
  debitAmount?: string
  creditAmount?: string
}

export interface InitialBalanceRequests {
  /** Every subject of the chart, in the order of their codes. */
  list(ledgerId: number, period: string): Promise<InitialBalanceRow[]>
  save(balances: InitialBalanceSavePayload): Promise<LegacyIpcResult>
}
