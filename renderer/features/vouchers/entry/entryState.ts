import type { PeriodStatusSummary } from '../../../../shared/contracts/periodStatus.ts'
import type { CashFlowItemRow } from '../../../../shared/contracts/requests/cashFlow.ts'
import type { ElectronicVoucherDraft } from '../../../../shared/contracts/requests/electronicVoucher.ts'
import type { SubjectRow } from '../../../../shared/contracts/requests/subject.ts'
import type { VoucherSummaryRow } from '../../../../shared/contracts/requests/voucher.ts'
import { localDate, type Message } from '../../../ui/index.ts'
import type { VoucherPrintLayout } from '../VoucherPrintDialog.tsx'
import type { CashFlowDraft } from './cashFlow/cashFlowAllocation.ts'
import { padRows, type VoucherEntryGridRow } from './grid/gridRow.ts'
import type { CellAddress } from './grid/rowEditing.ts'
import { buildSubjectChart, type SubjectChart } from './subjects/subjectChart.ts'

export type NewVoucherDateStrategy = 'last_voucher_date' | 'period_start'

/**
 * All that belongs to the voucher on the grid. It goes with the voucher, so whatever brings another one gives the whole
 * of it: a field that stayed behind would be saved with the next voucher.
 */
export interface VoucherOnGrid {
  /** "YYYY-MM-DD" */
  date: string
  /** What a new voucher was dated; a date that differs from it was typed. */
  defaultDate: string
  /** The dates that were typed for the new voucher, by period: a look at another month must not lose one. */
  typedDates: Readonly<Record<string, string>>
  /** Why the date that was typed last was refused. The voucher still has the one before, and would be booked there. */
  dateRefusal: Message | null
  /** The period's vouchers, which give a new voucher its date, are still on their way. */
  awaitsDefaultDate: boolean
  rows: VoucherEntryGridRow[]
  /** The electronic voucher from which a new one was filled in. */
  electronicSource: ElectronicVoucherDraft | null
  /** The saved voucher on the grid; null for a new one. */
  loadedVoucher: VoucherSummaryRow | null
  /** The saved voucher stands in a month that is closed, while the user works in another. */
  isMonthClosed: boolean
  /** One of its entries as they stood when it came onto the grid; null while that is not known. */
  storedEntryId: number | null
  /** The saved voucher's rows that its cash-flow items came with; null once the user has confirmed an allocation. */
  rowsOfStoredItems: VoucherEntryGridRow[] | null
  /** Always true for a new voucher. */
  isEditMode: boolean
  /** The signature of the saved voucher as it is stored. */
  baselineSignature: string

  /** Matches for what stands in a subject cell, by row id. */
  subjectOptions: ReadonlyMap<string, SubjectRow[]>
  /** The row whose matches show. */
  activeSubjectRowId: string | null
  /** The row for which the subject dialog is open. */
  manualSubjectRowId: string | null
  manualSubjectSearchKeyword: string
  manualTreeExpandedCodes: ReadonlySet<string>
  cashFlowDialogOpen: boolean
  cashFlowDraft: CashFlowDraft

  saving: boolean
  loadingVoucher: boolean
  /** Where the focus is wanted. Each wish is an object of its own. */
  focus: CellAddress | null
}

/** All that one open entry screen knows. */
export interface EntryState extends VoucherOnGrid {
  /** The number that a new voucher is expected to get. */
  voucherNumber: number

  chart: SubjectChart
  cashFlowItems: CashFlowItemRow[]
  periodStatus: PeriodStatusSummary | null
  /** Those among which one steps, in the order of the screens. */
  navigableVouchers: VoucherSummaryRow[]
  defaultVoucherWord: string
  newVoucherDateStrategy: NewVoucherDateStrategy

  printDialogOpen: boolean
  printSubmitting: boolean
  voucherPrintLayout: VoucherPrintLayout
  /** The gap between two vouchers on a sheet is kept as it is typed, in pixels. */
  voucherPrintDoubleGapPx: string

  message: Message | null
}

const EMPTY_CHART = buildSubjectChart([], undefined)

export function createEntryState(source: ElectronicVoucherDraft | null, period: string): EntryState {
  return {
    ...(source ? fillInFrom(source) : createNewVoucher(period ? `${period}-01` : localDate())),
    voucherNumber: 1,
    chart: EMPTY_CHART,
    cashFlowItems: [],
    periodStatus: null,
    navigableVouchers: [],
    defaultVoucherWord: '记',
    newVoucherDateStrategy: 'last_voucher_date',
    printDialogOpen: false,
    printSubmitting: false,
    voucherPrintLayout: 'single',
    voucherPrintDoubleGapPx: '24',
    message: null,
  }
}

/** An empty voucher. Its date is preliminary until the period's vouchers are known. */
export function createNewVoucher(date: string): VoucherOnGrid {
  return {
    ...NOTHING_OPEN,
    date,
    defaultDate: date,
    typedDates: {},
    dateRefusal: null,
    awaitsDefaultDate: true,
    rows: padRows([]),
    electronicSource: null,
    loadedVoucher: null,
    isMonthClosed: false,
    storedEntryId: null,
    rowsOfStoredItems: null,
    isEditMode: true,
    baselineSignature: '',
    saving: false,
    loadingVoucher: false,
    focus: null,
  }
}

/** A new voucher with what an electronic one gives it. */
export function fillInFrom(source: ElectronicVoucherDraft): VoucherOnGrid {
  const [firstRow, ...otherRows] = padRows([])
  return {
    ...createNewVoucher(source.voucherDate),
    electronicSource: source,
    awaitsDefaultDate: false,
    rows: [{ ...firstRow!, summary: source.summary }, ...otherRows],
  }
}

export const SUBJECT_DIALOG_CLOSED = {
  manualSubjectRowId: null,
  manualSubjectSearchKeyword: '',
  manualTreeExpandedCodes: new Set<string>(),
} satisfies Partial<VoucherOnGrid>

export const CASH_FLOW_DIALOG_CLOSED = { cashFlowDialogOpen: false, cashFlowDraft: {} }

/** What lies open over one voucher closes when another comes onto the grid. */
export const NOTHING_OPEN = {
  ...SUBJECT_DIALOG_CLOSED,
  ...CASH_FLOW_DIALOG_CLOSED,
  subjectOptions: new Map(),
  activeSubjectRowId: null,
} satisfies Partial<VoucherOnGrid>
