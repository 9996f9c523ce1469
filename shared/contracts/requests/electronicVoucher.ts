import type { LegacyIpcResult } from '../reply.ts'

export type ElectronicVoucherType = 'digital_invoice' | 'bank_receipt' | 'bank_statement' | 'unknown'
export type ElectronicVoucherStatus = 'imported' | 'verified' | 'parsed' | 'converted' | 'rejected'
export type VerificationStatus = 'pending' | 'verified' | 'failed'

/** A digital invoice or bank document that was taken in, with its archived file. */
export interface ElectronicVoucherSource {
  id: number
  ledger_id: number
  file_id: number
  voucher_type: ElectronicVoucherType
  source_number: string | null
  source_date: string | null
  counterpart_name: string | null
  amount_cents: number | null
  fingerprint: string
  status: ElectronicVoucherStatus
  created_at: string
  updated_at: string
  /** The latest note for the user: a failure, or what a check has found. */
  last_error: string | null
  original_name: string
  stored_path: string
  sha256: string
  file_size: number
}

export interface ElectronicVoucherListRow extends ElectronicVoucherSource {
  /** This alone tells whether it is booked: the status stays "converted" when its voucher is purged. */
  linked_voucher_id: number | null
  latest_verification_status: VerificationStatus | null
}

/** A new voucher, filled in advance from a reviewed electronic voucher. */
export interface ElectronicVoucherDraft {
  ledgerId: number
  /** "YYYY-MM-DD" */
  voucherDate: string
  voucherWord: string
  summary: string
  sourceRecordId: number
  sourceFingerprint: string
  amountCents: number | null
  entries: never[]
}

/** What a person has copied out of the document. */
export interface ElectronicVoucherExtract {
  sourceNumber: string
  /** "YYYY-MM-DD" */
  sourceDate: string
  amountCents: number
  counterpartName: string | null
}

export interface ReceivedElectronicVoucher {
  operationId: string
  fileId: number
  recordId: number
  voucherType: ElectronicVoucherType
  fingerprint: string
}

export interface ParsedElectronicVoucher {
  structuredData: ElectronicVoucherExtract & { originalName: string }
}

export interface ElectronicVoucherRequests {
  link(request: {
    recordId: number
    voucherId: number
    sourceFingerprint: string
  }): Promise<LegacyIpcResult<{ voucherId: number }>>
  import(request: {
    ledgerId: number
    sourcePath: string
    operationId?: string
  }): Promise<LegacyIpcResult<ReceivedElectronicVoucher>>
  /** Newest first. */
  list(ledgerId: number): Promise<ElectronicVoucherListRow[]>
  /** Without a status only the archived file is checked. The answer is what was recorded, not what was asked for. */
  verify(request: {
    recordId: number
    verificationStatus?: 'verified' | 'failed'
    verificationMessage?: string
    manualConfirmation?: boolean
  }): Promise<LegacyIpcResult<{ verificationStatus: VerificationStatus }>>
  /** An absent field keeps its stored value. */
  parse(
    request: { recordId: number } & Partial<ElectronicVoucherExtract>,
  ): Promise<LegacyIpcResult<ParsedElectronicVoucher>>
  convert(request: {
    recordId: number
    voucherDate?: string
    voucherWord?: string
  }): Promise<LegacyIpcResult<{ draftVoucher: ElectronicVoucherDraft }>>
}
