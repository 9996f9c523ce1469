import type { VoucherEntryRow, VoucherSummaryRow } from '../../../../shared/contracts/requests/voucher.ts'
import { getPeriodDateRange } from '../../../../shared/periods.ts'
import { describeCoded } from '../../../state/subjects/describeCoded.ts'
import { type EntryState, NOTHING_OPEN } from './entryState.ts'
import {
  buildDraftSignature,
  createEmptyRow,
  padRows,
  toAmountText,
  type VoucherEntryGridRow,
} from './grid/gridRow.ts'
import { FIRST_CELL } from './grid/rowEditing.ts'
import type { SubjectChart } from './subjects/subjectChart.ts'
import { getDefaultVoucherDateForNewVoucher, isDateWithinRange } from './voucherDate.ts'

type Changes = Partial<EntryState>

export interface StoredVoucher {
  voucher: VoucherSummaryRow
  entries: VoucherEntryRow[]
}

/** Clears the grid for the next new voucher. Its date is preliminary until the period's vouchers are known. */
export function clearGrid(state: EntryState, period: string | null): Changes {
  return {
    ...NOTHING_OPEN,
    rows: padRows([]),
    electronicSource: null,
    loadedVoucher: null,
    storedEntryId: null,
    rowsOfStoredItems: null,
    isEditMode: true,
    baselineSignature: '',
    saving: false,
    loadingVoucher: false,
    focus: { ...FIRST_CELL },
    typedDates: {},
    ...datePreliminarily(state.date, period),
  }
}

/**
 * A new voucher goes along into another period, and takes a date there; a pre-filled one keeps its own. A date that
 * was typed in that period comes before both.
 */
export function enterPeriod(state: EntryState, period: string | null): Changes {
  if (state.loadedVoucher || !period || state.date.startsWith(period)) return {}
  const dated = state.electronicSource ? {} : datePreliminarily(state.date, period)
  const typedDate = state.typedDates[period]
  return typedDate ? { ...dated, date: typedDate } : dated
}

function datePreliminarily(currentDate: string, period: string | null): Changes {
  const range = period ? getPeriodDateRange(period) : null
  const date = range && !isDateWithinRange(currentDate, range) ? range.min : currentDate
  return { date, defaultDate: date, awaitsDefaultDate: true }
}

/** Takes the period's vouchers in, and from them the date of a new one, unless another was typed meanwhile. */
export function takeNavigableVouchers(
  state: EntryState,
  period: string | null,
  vouchers: VoucherSummaryRow[],
): Changes {
  const known = { navigableVouchers: vouchers }
  if (state.loadedVoucher) {
    const fresh = vouchers.find(({ id }) => id === state.loadedVoucher?.id)
    return fresh ? { ...known, loadedVoucher: fresh } : known
  }
  if (!state.awaitsDefaultDate || !period) return known
  const defaultDate = getDefaultVoucherDateForNewVoucher(period, vouchers, state.newVoucherDateStrategy)
  return { ...known, defaultDate, date: state.typedDates[period] ?? defaultDate, awaitsDefaultDate: false }
}

/** Shows a saved voucher as it is stored, closed to changes. */
export function putVoucherOnGrid(state: EntryState, { voucher, entries }: StoredVoucher): Changes {
  const rows = padRows(entries.map((entry) => toGridRow(entry, state.chart)))
  return {
    ...NOTHING_OPEN,
    rows,
    electronicSource: null,
    date: voucher.voucher_date,
    loadedVoucher: voucher,
    storedEntryId: entries[0]?.id ?? null,
    rowsOfStoredItems: rows,
    isEditMode: false,
    baselineSignature: buildDraftSignature(voucher.voucher_date, rows),
    loadingVoucher: false,
  }
}

/** Follows what has become of the shown voucher elsewhere. Edits that are under way stay, and what they began from. */
export function followStoredVoucher(state: EntryState, stored: StoredVoucher): Changes {
  if (state.isEditMode) return { loadedVoucher: stored.voucher }
  const shown = putVoucherOnGrid(state, stored)
  const { loadedVoucher, storedEntryId } = shown
  return shown.baselineSignature === state.baselineSignature ? { loadedVoucher, storedEntryId } : shown
}

/** After an update: the rules may have given cash rows their items. The entries stand in the order of the rows. */
export function takeUpdatedEntries(state: EntryState, entries: VoucherEntryRow[]): Changes {
  const storedEntryId = entries[0]?.id ?? null
  if (state.isEditMode) return { storedEntryId }
  const rows = state.rows.map((row, index) => {
    const entry = entries[index]
    return entry?.subject_code === row.subjectCode ? { ...row, cashFlowItemId: entry.cash_flow_item_id } : row
  })
  return {
    storedEntryId,
    rows,
    rowsOfStoredItems: rows,
    baselineSignature: buildDraftSignature(state.date, rows),
  }
}

function toGridRow(entry: VoucherEntryRow, { subjectByCode }: SubjectChart): VoucherEntryGridRow {
  const name = entry.subject_name ?? ''
  return {
    ...createEmptyRow(),
    summary: entry.summary ?? '',
    subjectInput: describeCoded({ code: entry.subject_code, name }),
    subjectCode: entry.subject_code,
    subjectName: name,
    debit: entry.debit_amount > 0 ? toAmountText(entry.debit_amount) : '',
    credit: entry.credit_amount > 0 ? toAmountText(entry.credit_amount) : '',
    cashFlowItemId: entry.cash_flow_item_id,
    isCashFlow: subjectByCode.get(entry.subject_code)?.is_cash_flow === 1 || entry.cash_flow_item_id !== null,
  }
}
