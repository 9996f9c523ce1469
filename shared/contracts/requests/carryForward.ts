import type { LegacyIpcResult } from '../reply.ts'
import type { LedgerPeriod } from './period.ts'
import type { VoucherStatus } from './voucher.ts'

/** The month's result of the first subject is carried into the second. */
export interface CarryForwardRuleInput {
  fromSubjectCode: string
  toSubjectCode: string
}

/** A name is empty when the ledger has no subject with that code. */
export interface CarryForwardRuleRow extends CarryForwardRuleInput {
  id: number
  fromSubjectName: string
  toSubjectName: string
}

export interface CarryForwardScope extends LedgerPeriod {
  /** Counts unaudited and audited vouchers beside the posted ones. Deleted ones never count. */
  includeUnpostedVouchers?: boolean
}

/** In cents; one of the two amounts is 0. */
export interface CarryForwardPreviewEntry {
  summary: string
  subjectCode: string
  subjectName: string
  debitAmount: number
  creditAmount: number
}

export interface ExistingCarryForwardVoucher {
  id: number
  voucherNumber: number
  voucherDate: string
  status: VoucherStatus
}

/** The voucher that an execution would write now. */
export interface CarryForwardPreview {
  period: string
  voucherDate: string
  summary: string
  voucherWord: string
  includeUnpostedVouchers: boolean
  /** Some subject has a result to carry. Carrying it does not change this. */
  required: boolean
  canExecute: boolean
  /** Present when a carry-forward voucher of the period is audited or posted. */
  blockedReason?: string
  totalDebit: number
  totalCredit: number
  entries: CarryForwardPreviewEntry[]
  /** The deleted vouchers are among them. */
  existingVouchers: ExistingCarryForwardVoucher[]
  /** The unaudited ones, which an execution replaces. */
  draftVoucherIds: number[]
}

export interface CarryForwardExecutionResult {
  voucherId: number
  voucherNumber: number
  /** The new voucher is either posted at once or unaudited. */
  status: VoucherStatus
  voucherDate: string
  removedDraftVoucherIds: number[]
}

export interface CarryForwardRequests {
  /** By source code. A source without a rule is absent; a target that is none any more is listed. */
  rules(ledgerId: number): Promise<CarryForwardRuleRow[]>
  /** Replaces all rules of the ledger. */
  saveRules(payload: {
    ledgerId: number
    rules: CarryForwardRuleInput[]
  }): Promise<LegacyIpcResult<{ savedCount: number }>>
  preview(scope: CarryForwardScope): Promise<CarryForwardPreview>
  execute(scope: CarryForwardScope): Promise<LegacyIpcResult<CarryForwardExecutionResult>>
}
