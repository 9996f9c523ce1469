import type { PeriodStatusSummary } from '../../../../shared/contracts/periodStatus.ts'
import type { VoucherBatchAction, VoucherSummaryRow } from '../../../../shared/contracts/requests/voucher.ts'
import type { Message } from '../../../ui/index.ts'
import type { VoucherPrintLayout } from '../VoucherPrintDialog.tsx'
import { buildRefreshSummary, formatClockTime } from './refreshSummary.ts'
import { filterRowsByTab, type StatusTab } from './statusTabs.ts'

/** What a button of the list does. */
export type ListCommand = VoucherBatchAction | 'refresh' | 'edit' | 'swap' | 'renumber' | 'print'

/** All that one open voucher list knows. */
export interface ListState {
  /** In the order of the screens; deleted vouchers are among them. */
  allRows: VoucherSummaryRow[]
  activeStatusTab: StatusTab
  /** Ids in the order in which they were ticked. Only vouchers on show are among them. */
  selected: readonly number[]
  /** Also before the first load: an empty list says so only when it is known to be empty. */
  loading: boolean
  message: Message | null
  /** The state of the current period. While it is null, the period counts as open. */
  periodStatus: PeriodStatusSummary | null
  /** What the last 刷新 found, and when. */
  refreshSummary: string
  lastRefreshTime: string
  /** The last load that succeeded, with which the next 刷新 compares. */
  previousRows: ReadonlyMap<number, VoucherSummaryRow> | null
  /** The commands at work: their buttons take no press. */
  running: readonly ListCommand[]

  printDialogOpen: boolean
  printSubmitting: boolean
  printLayout: VoucherPrintLayout
  /** The gap between two vouchers on a sheet is kept as it is typed, in pixels. */
  printGap: string
  reverseBookkeepForm: ReverseBookkeepForm
}

export interface ReverseBookkeepForm {
  open: boolean
  reason: string
  approvalTag: string
  submitting: boolean
}

export const REVERSE_FORM_CLOSED: ReverseBookkeepForm = {
  open: false,
  reason: '',
  approvalTag: '',
  submitting: false,
}

/** Nothing of one ledger's vouchers stays on screen when another one comes. */
export const NO_VOUCHERS = {
  allRows: [],
  selected: [],
  refreshSummary: '',
  lastRefreshTime: '',
  previousRows: null,
} satisfies Partial<ListState>

export function createListState(): ListState {
  return {
    ...NO_VOUCHERS,
    activeStatusTab: 'all',
    loading: true,
    message: null,
    periodStatus: null,
    running: [],
    printDialogOpen: false,
    printSubmitting: false,
    printLayout: 'single',
    printGap: '24',
    reverseBookkeepForm: REVERSE_FORM_CLOSED,
  }
}

/** Changes what is on show. A voucher that leaves it loses its tick. */
export function show(
  state: ListState,
  changes: Partial<Pick<ListState, 'allRows' | 'activeStatusTab'>>,
): Partial<ListState> {
  const { allRows, activeStatusTab } = { ...state, ...changes }
  const shownIds = new Set(filterRowsByTab(allRows, activeStatusTab).map(({ id }) => id))
  return { ...changes, selected: state.selected.filter((id) => shownIds.has(id)) }
}

/** Takes freshly loaded rows. With a moment, what has changed since the last load is told. */
export function takeRows(
  state: ListState,
  allRows: VoucherSummaryRow[],
  refreshedAt: Date | null,
): Partial<ListState> {
  return {
    ...show(state, { allRows }),
    loading: false,
    previousRows: new Map(allRows.map((row) => [row.id, row])),
    ...(refreshedAt && {
      refreshSummary: buildRefreshSummary(state.previousRows, allRows),
      lastRefreshTime: formatClockTime(refreshedAt),
    }),
  }
}

export function toggleSelection({ selected }: ListState, id: number): Partial<ListState> {
  return { selected: selected.includes(id) ? selected.filter((other) => other !== id) : [...selected, id] }
}

export function toggleSelectAll({ allRows, activeStatusTab, selected }: ListState): Partial<ListState> {
  const shown = filterRowsByTab(allRows, activeStatusTab)
  return { selected: selected.length === shown.length ? [] : shown.map(({ id }) => id) }
}
