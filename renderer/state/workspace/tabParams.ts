import type { ElectronicVoucherDraft } from '../../../shared/contracts/requests/electronicVoucher.ts'
import type { TabDescriptor } from './tabs.ts'

/**
 * The parameters with which screens open each other's tabs. An open tab keeps its page, which only receives new
 * parameters: a request key, the current time in milliseconds, tells a new request from the last one.
 */

export interface VoucherEntryTabParams {
  /** The saved voucher to show. */
  editVoucherId?: number
  editRequestKey?: number
  /** Each request brings an object of its own: a tab that has gone on to another voucher is filled in anew. */
  initialElectronicDraft?: ElectronicVoucherDraft
}

/** What a book opens with when another book leads to it. What is absent takes the book's own default. */
export interface BookQueryPresetParams {
  /** "YYYY-MM-DD" */
  presetStartDate?: string
  presetEndDate?: string
  presetSubjectCode?: string
  presetSubjectCodeStart?: string
  presetSubjectCodeEnd?: string
  presetAuxiliaryItemId?: number
  presetIncludeUnpostedVouchers?: boolean
  presetIncludeZeroBalance?: boolean
  /** The full-screen view opens after the automatic query. */
  presetOpenPreview?: boolean
  /** Opened when the full-screen view is closed. */
  returnTabOnPreviewClose?: TabDescriptor
  autoQuery?: boolean
  queryRequestKey?: number
}
