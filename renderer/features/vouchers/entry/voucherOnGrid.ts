import type { RuntimeDefaults } from '../../../../shared/contracts/requests/settings.ts'
import type { VoucherEntryRow, VoucherSummaryRow } from '../../../../shared/contracts/requests/voucher.ts'
import { describeCoded } from '../../../state/subjects/describeCoded.ts'
import { createNewVoucher, type EntryState, NOTHING_OPEN, type VoucherOnGrid } from './entryState.ts'
import {
  buildDraftSignature,
  createEmptyRow,
  hasDraftRowContent,
  padRows,
  toAmountText,
  type VoucherEntryGridRow,
} from './grid/gridRow.ts'
import { FIRST_CELL } from './grid/rowEditing.ts'
import type { SubjectChart } from './subjects/subjectChart.ts'
import { getDefaultVoucherDateForNewVoucher } from './voucherDate.ts'

type Changes = Partial<EntryState>

export interface StoredVoucher {
  voucher: VoucherSummaryRow
  entries: VoucherEntryRow[]
  isMonthClosed: boolean
}

/** Clears the grid for the next new voucher. */
export function clearGrid(state: EntryState, period: string | null): VoucherOnGrid {
  return { ...createNewVoucher(datePreliminarily(state, period)), focus: { ...FIRST_CELL } }
}

/**
 * An empty new voucher goes along into another period, and takes the date that was typed there, or a usual one. One
 * that holds anything keeps its date: a look at another month must not book it there.
 */
export function enterPeriod(state: EntryState, period: string | null): Changes {
  if (state.loadedVoucher || !period || state.date.startsWith(period) || holdsAnything(state)) return {}
  const date = datePreliminarily(state, period)
  return { date: state.typedDates[period] ?? date, defaultDate: date, awaitsDefaultDate: true }
}

/** Other defaults reach the new voucher too, but date it anew only while it is empty. */
export function takeDefaults(state: EntryState, defaults: RuntimeDefaults): Changes {
  const newVoucherDateStrategy = defaults.new_voucher_date_strategy
  const isRedated =
    newVoucherDateStrategy !== state.newVoucherDateStrategy && !state.loadedVoucher && !holdsAnything(state)
  return {
    defaultVoucherWord: defaults.default_voucher_word,
    newVoucherDateStrategy,
    ...(isRedated && { awaitsDefaultDate: true }),
  }
}

/** Whether a new voucher has something to lose: a document from which it was filled in counts like typed rows. */
export function holdsAnything({ electronicSource, rows }: EntryState): boolean {
  return electronicSource !== null || rows.some(hasDraftRowContent)
}

/** Until the period's vouchers are known, the one on the grid counts as the last of them. */
function datePreliminarily({ date, newVoucherDateStrategy }: EntryState, period: string | null): string {
  if (!period) return date
  const known = date.startsWith(period) ? [{ voucher_date: date }] : []
  return getDefaultVoucherDateForNewVoucher(period, known, newVoucherDateStrategy)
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
  if (!state.awaitsDefaultDate || !period || !state.date.startsWith(period)) return known
  const defaultDate = getDefaultVoucherDateForNewVoucher(period, vouchers, state.newVoucherDateStrategy)
  return { ...known, defaultDate, date: state.typedDates[period] ?? defaultDate, awaitsDefaultDate: false }
}

/** Shows a saved voucher as it is stored, closed to changes. */
export function putVoucherOnGrid({ chart }: EntryState, stored: StoredVoucher): VoucherOnGrid {
  const { voucher, entries, isMonthClosed } = stored
  const rows = padRows(entries.map((entry) => toGridRow(entry, chart)))
  return {
    ...NOTHING_OPEN,
    date: voucher.voucher_date,
    defaultDate: voucher.voucher_date,
    typedDates: {},
    dateRefusal: null,
    awaitsDefaultDate: false,
    rows,
    electronicSource: null,
    loadedVoucher: voucher,
    isMonthClosed,
    storedEntryId: entries[0]?.id ?? null,
    rowsOfStoredItems: rows,
    isEditMode: false,
    baselineSignature: buildDraftSignature(voucher.voucher_date, rows),
    saving: false,
    loadingVoucher: false,
    focus: null,
  }
}

/** Follows what has become of the shown voucher elsewhere. Edits that are under way stay, and what they began from. */
export function followStoredVoucher(state: EntryState, stored: StoredVoucher): Changes {
  if (state.isEditMode) return { loadedVoucher: stored.voucher }
  const shown = putVoucherOnGrid(state, stored)
  const { loadedVoucher, isMonthClosed, storedEntryId } = shown
  return shown.baselineSignature === state.baselineSignature
    ? { loadedVoucher, isMonthClosed, storedEntryId }
    : shown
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
