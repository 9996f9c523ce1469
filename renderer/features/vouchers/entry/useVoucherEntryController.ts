/*
 * Joins one entry tab's state, actions and derived values into the single object its components
 * draw from. The screen, the grid cells and the actions are created once per mounted tab; a
 * subscription to the screen's store then renders the hook anew. Effects open the screen and
 * refresh it whenever the tab is shown or its request changes. Rows, modes and totals are worked
 * out on each render from the current state, never written back to the store.
 */
import { useEffect, useMemo, useState } from 'react'
import { useStore } from 'zustand'
import { getPeriodDateRange } from '../../../../shared/periods.ts'
import { useLedgerStore } from '../../../state/ledgers/ledgerStore.ts'
import { bridge } from '../../../state/requests/bridge.ts'
import { useIsTabShown } from '../../../state/requests/useLoadWhenShown.ts'
import { useAuthStore } from '../../../state/user/authStore.ts'
import { useUnsaved } from '../../../state/workspace/editNotices.ts'
import type { VoucherEntryTabParams } from '../../../state/workspace/tabParams.ts'
import { askQuestion } from '../../../ui/index.ts'
import { listCashFlowCandidates } from './cashFlow/cashFlowAllocation.ts'
import { withoutOutdatedItems } from './cashFlow/outdatedItems.ts'
import { readEditRequest } from './editRequest.ts'
import { createEntryActions } from './entryActions.ts'
import { createEntryScreen, getActivePeriod } from './entryScreen.ts'
import {
  describeUnsaved,
  findNavigationPosition,
  readModes,
  readSigners,
  readVoucherLabel,
} from './entryView.ts'
import { createGridCells } from './grid/gridCells.ts'
import { computeTotals } from './grid/rowEditing.ts'
import { useEntryFocus } from './grid/useEntryFocus.ts'
import { refreshScreen } from './showing.ts'
import { listVisibleTreeRows } from './subjects/subjectChoice.ts'
import { filterLeafVoucherSubjectsByKeyword } from './subjects/subjectSearch.ts'
import { buildClosedPeriodEditMessage } from './voucherDate.ts'

/**
 * Follows the returned object, so a value added there reaches the components without a second
 * declaration.
 */
export type VoucherEntryController = ReturnType<typeof useVoucherEntryController>

/**
 * The logic behind one voucher entry tab. It only joins: the rules are plain functions in the files beside it, and
 * the components show what it returns. One controller serves one user and one ledger.
 */
export function useVoucherEntryController(params: VoucherEntryTabParams) {
  // The initializer runs at mount and its result is kept, so later params never build a second
  // screen. Stable identities also keep the effects below from running again on each render.
  const [{ screen, cells, actions }] = useState(() => openScreen(params))
  const state = useStore(screen.store)
  const currentLedger = useLedgerStore((store) => store.currentLedger)
  const period = useLedgerStore(getActivePeriod)
  const user = useAuthStore((store) => store.user)
  /** None while the tab is hidden: it catches up when it comes to the front. */
  const shownPeriod = useIsTabShown() ? (period ?? '') : null
  const { editVoucherId, editRequestKey, initialElectronicDraft } = params

  // Whatever open returns becomes the effect's cleanup. This effect stands before the refresh
  // because effects of one component run in order: at mount the screen is opened first.
  useEffect(() => screen.open(), [screen])
  useEffect(() => {
    // Null means hidden, while an empty string means shown without a period and still refreshes.
    // Coming to the front changes this value, which is what starts the effect again.
    if (shownPeriod === null || !bridge.isDesktop) return
    void refreshScreen(screen, readEditRequest({ editVoucherId, editRequestKey }), initialElectronicDraft)
  }, [screen, shownPeriod, editVoucherId, editRequestKey, initialElectronicDraft])

  const modes = readModes(state, period)
  // The totals and the cash flow candidates are taken from these filtered rows, so they agree with
  // what the grid shows.
  const rows = withoutOutdatedItems(state)
  const totals = computeTotals(rows)
  const position = findNavigationPosition(state)
  const unsaved = describeUnsaved(state, modes.canEditFields)
  useUnsaved(unsaved.label, unsaved.isUnsaved, state.saving, unsaved.selector)
  useEntryFocus(cells, state.focus, state.saving && !modes.isSavedVoucher)

  const { chart, manualTreeExpandedCodes, manualSubjectSearchKeyword } = state
  // Later keys win: rows replaces the stored rows that the spread of state brought in. The useMemo
  // calls inside this literal are hooks too, so no early return may come before them.
  return {
    ...state,
    rows,
    ...actions,
    /** The actions once more, as one object that never changes, for the lines of the grid. */
    actions,
    ...modes,
    ...totals,
    ...readSigners(state, user),
    currentLedger,
    periodDateRange: period ? getPeriodDateRange(period) : null,
    closedPeriodMessage: period ? buildClosedPeriodEditMessage(period) : '',
    voucherLabel: readVoucherLabel(state),
    editingVoucherId: state.loadedVoucher?.id ?? null,
    hasPrevVoucher: position > 0,
    hasNextVoucher: position >= 0 && position < state.navigableVouchers.length - 1,
    cashFlowCandidateRows: listCashFlowCandidates(rows),
    subjectHierarchy: chart.hierarchy,
    subjectPathByCode: chart.pathByCode,
    manualTreeHasChildren: chart.treeParentCodes,
    manualVisibleTreeRows: useMemo(
      () => listVisibleTreeRows(chart, manualTreeExpandedCodes),
      [chart, manualTreeExpandedCodes],
    ),
    manualSearchResults: useMemo(
      () => filterLeafVoucherSubjectsByKeyword(chart.searchableLeaves, manualSubjectSearchKeyword),
      [chart, manualSubjectSearchKeyword],
    ),
  }
}

/**
 * Both parts of the tab work on the same screen and cells: the actions receive the very objects
 * the hook subscribes to and focuses.
 */
function openScreen({ initialElectronicDraft }: VoucherEntryTabParams) {
  const screen = createEntryScreen(initialElectronicDraft ?? null, askQuestion)
  const cells = createGridCells()
  return { screen, cells, actions: createEntryActions(screen, cells) }
}
