import type { LegacyIpcResult } from '../reply.ts'

/** `inflow`: the cash subject is debited; `outflow`: it is credited. */
export type CashFlowDirection = 'inflow' | 'outflow'

/** A line of the cash-flow statement. */
export interface CashFlowItemRow {
  id: number
  /** Unique within the ledger. */
  code: string
  name: string
  category: 'operating' | 'investing' | 'financing'
  direction: CashFlowDirection
}

/** A rule: money that a cash subject gets from, or gives to, a counterpart belongs to an item. */
export interface CashFlowMappingRow {
  id: number
  ledger_id: number
  subject_code: string
  /** Null when the subject is gone. */
  subject_name: string | null
  counterpart_subject_code: string
  counterpart_subject_name: string | null
  entry_direction: CashFlowDirection
  cash_flow_item_id: number
  cash_flow_item_code: string
  cash_flow_item_name: string
}

export interface CreateCashFlowMappingPayload {
  ledgerId: number
  subjectCode: string
  counterpartSubjectCode: string
  entryDirection: CashFlowDirection
  cashFlowItemId: number
}

/** Replaces the whole rule; it stays in its ledger. */
export type UpdateCashFlowMappingPayload = Omit<CreateCashFlowMappingPayload, 'ledgerId'> & { id: number }

export interface CashFlowRequests {
  /** In the order of their codes. */
  items(ledgerId: number): Promise<CashFlowItemRow[]>
  /** Sorted by subject, counterpart and direction. */
  mappings(ledgerId: number): Promise<CashFlowMappingRow[]>
  /** At most one rule for a subject, a counterpart and a direction: a second one is refused. */
  createMapping(rule: CreateCashFlowMappingPayload): Promise<LegacyIpcResult<{ id: number }>>
  updateMapping(rule: UpdateCashFlowMappingPayload): Promise<LegacyIpcResult>
  deleteMapping(id: number): Promise<LegacyIpcResult>
}
