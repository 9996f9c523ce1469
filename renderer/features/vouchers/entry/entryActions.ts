/*
 * Builds the actions through which the components of a voucher entry screen change its state. Most
 * are rules from other modules, functions from state to changes, which change and changeRows turn
 * into actions on the store; those that need the whole screen, such as saving or printing, are
 * handed the screen instead. Because the actions are made once and kept, they read the store at
 * the moment of the call. Key handlers decide only which keys count and leave the moving and
 * balancing to the rules.
 */
import type { KeyboardEvent } from 'react'
import { bad, good, type Message, parseDate } from '../../../ui/index.ts'
import type { VoucherPrintLayout } from '../VoucherPrintDialog.tsx'
import {
  allocateCashFlow,
  chooseCashFlowItem,
  draftCashFlow,
  listCashFlowCandidates,
  tickCashFlowRow,
} from './cashFlow/cashFlowAllocation.ts'
import { withoutOutdatedItems } from './cashFlow/outdatedItems.ts'
import { type EntryScreen, getActivePeriod, getDaysFor } from './entryScreen.ts'
import { CASH_FLOW_DIALOG_CLOSED, type EntryState, SUBJECT_DIALOG_CLOSED } from './entryState.ts'
import { readModes } from './entryView.ts'
import { type AmountFault, findAmountFault } from './grid/amountText.ts'
import type { GridCells } from './grid/gridCells.ts'
import type { VoucherEntryGridRow } from './grid/gridRow.ts'
import {
  type AmountSide,
  autoBalance,
  type CellAddress,
  CREDIT_COLUMN,
  changeRow,
  DEBIT_COLUMN,
  FIRST_CELL,
  inheritSummaryFromPreviousRow,
  moveOn,
  typeAmount,
} from './grid/rowEditing.ts'
import { loadNextNumber } from './loading.ts'
import { handleNewVoucher } from './newVoucher.ts'
import { handleConfirmPrint, handleOpenPrintDialog } from './printing.ts'
import { handleSave } from './saving.ts'
import { handleSwitchVoucher } from './showing.ts'
import {
  chooseSubject,
  chooseSubjectInDialog,
  enterSubject,
  leaveSubject,
  openSubjectDialog,
  searchSubject,
  toggleTreeNode,
  typeSubject,
} from './subjects/subjectChoice.ts'
import { buildClosedPeriodEditMessage, changeDate } from './voucherDate.ts'

type Rows = VoucherEntryGridRow[]

export type EntryActions = ReturnType<typeof createEntryActions>

/** What the components of one entry screen can do. Made once, so that a row is drawn again only for its content. */
export function createEntryActions(screen: EntryScreen, cells: GridCells) {
  const { store } = screen
  // A function, not a value: a mode read when the actions are made would soon be out of date.
  const canEdit = () => readModes(store.getState(), getActivePeriod()).canEditFields

  /** Makes an action of a rule: state in, changes out. */
  const change =
    <Args extends unknown[]>(rule: (state: EntryState, ...args: Args) => Partial<EntryState>) =>
    (...args: Args) =>
      store.setState((state) => rule(state, ...args))

  // For rules that look only at the rows. A rule with nothing to change answers the same array,
  // and the state is then handed back as it is, so checks by identity, such as the one in
  // withoutOutdatedItems, still hold.
  const changeRows =
    <Args extends unknown[]>(rule: (rows: Rows, ...args: Args) => Rows) =>
    (...args: Args) =>
      store.setState((state) => {
        const rows = rule(state.rows, ...args)
        return rows === state.rows ? state : { rows }
      })

  const enterCell = change(({ rows }, cell: CellAddress) => moveOn(rows, cell))
  const enterSubjectCell = change(enterSubject)
  const balanceRow = changeRows(autoBalance)
  const typeIntoRow = changeRows(typeAmount)
  // The last message set by updateAmount, kept so that it can be told from messages of other
  // actions.
  let amountRefusal: Message | undefined

  // Enter moves on from any cell, while = balances only in an amount column; in a summary it is
  // ordinary text. Other keys go to the field untouched.
  function handleKeyDown(event: KeyboardEvent, rowIndex: number, column: number) {
    // Without this, Ctrl and = together would balance the row instead of zooming the page.
    const isCommand = event.ctrlKey || event.metaKey || event.altKey
    const balancesRow = event.key === '=' && column >= DEBIT_COLUMN && !isCommand
    if (event.key !== 'Enter' && !balancesRow) return
    event.preventDefault()
    if (balancesRow) balanceRow(rowIndex, column === CREDIT_COLUMN ? 'credit' : 'debit')
    else enterCell({ rowIndex, column })
  }

  function handleSubjectInputKeyDown(event: KeyboardEvent, rowIndex: number) {
    if (event.key !== 'Enter') return
    event.preventDefault()
    enterSubjectCell(rowIndex)
  }

  /** Answers what was wrong, which is told until another amount is typed. */
  function updateAmount(rowIndex: number, side: AmountSide, text: string): AmountFault | null {
    const fault = findAmountFault(text)
    const refusal = fault && bad(fault.text)
    // A good amount clears the message only if it is still the very object set here. After a
    // refused "-888" a valid 5 empties the line, but news of a saved voucher stays.
    if (refusal || store.getState().message === amountRefusal) store.setState({ message: refusal })
    amountRefusal = refusal ?? undefined
    typeIntoRow(rowIndex, side, text)
    return fault
  }

  function handleDateChange(date: string) {
    if (!canEdit()) return
    const changes = changeDate(store.getState(), date, getDaysFor(date))
    // No date among the changes means that it was refused; the moment is noted on the screen.
    if (changes.date === undefined) screen.refusedAt = performance.now()
    store.setState(changes)
    // Asked for once the store holds the changes, and not waited for: if it fails, that is logged
    // and typing goes on.
    loadNextNumber(screen).catch((error) => console.error('load next number failed', error))
  }

  /**
   * The field has told its date by now; one that was refused keeps the focus. Enter on the date that stands there counts
   * as typing it: the usual one, which may still be on its way, doesn't take its place. But a second Enter, pressed
   * unseeing after a refusal, is no answer to it.
   */
  function handleDateInputKeyDown(event: KeyboardEvent<HTMLInputElement>) {
    if (event.key !== 'Enter') return
    event.preventDefault()
    const state = store.getState()
    const { date, dateRefusal } = state
    // If the text doesn't read as the date in the store, that date was not taken, and the focus
    // stays in the field.
    if (parseDate(event.currentTarget.value, date) !== date) return
    // The refusal comes after the spread, so it stands whatever changeDate answers. The cell is
    // copied to make each request for the focus a new object, even for the same cell.
    store.setState({ ...changeDate(state, date, null), dateRefusal, focus: { ...FIRST_CELL } })
  }

  function handleEnableEdit() {
    const period = getActivePeriod()
    const state = store.getState()
    // The first check that fails decides the message: a voucher in a closed period is told of the
    // period even if it is also read-only. Without a loaded voucher nothing happens.
    const { isClosedPeriod, isEditableSavedVoucher } = readModes(state, period)
    if (!state.loadedVoucher) return
    if (isClosedPeriod) {
      store.setState({ message: bad(buildClosedPeriodEditMessage(period ?? '')) })
    } else if (!isEditableSavedVoucher) {
      store.setState({ message: bad('仅未审核凭证可修改，当前凭证为只读。') })
    } else if (state.isMonthClosed) {
      store.setState({ message: bad(buildClosedPeriodEditMessage(state.loadedVoucher.period)) })
    } else {
      store.setState({ isEditMode: true, message: null, focus: { ...cells.findEditorCell() } })
    }
  }

  function applyCashFlowAllocation() {
    if (!canEdit()) return
    // Starts from the rows without outdated items, the same ones from which the dialog made its
    // draft. Null means that a ticked row has no item; the dialog then stays open with its draft.
    const rows = allocateCashFlow(withoutOutdatedItems(store.getState()), store.getState().cashFlowDraft)
    if (!rows) return store.setState({ message: bad('请为已勾选分录选择现金流量项目') })
    // From here on the items are the user's own. With rowsOfStoredItems set to null,
    // withoutOutdatedItems returns the rows as they are; otherwise, after a change of subjects, it
    // would empty the items just chosen.
    store.setState({
      ...CASH_FLOW_DIALOG_CLOSED,
      rows,
      rowsOfStoredItems: null,
      message: good('现金流量分配已更新'),
    })
  }

  return {
    handleNewVoucher: () => handleNewVoucher(screen),
    handleSwitchVoucher: (direction: 'prev' | 'next') => handleSwitchVoucher(screen, direction),
    handleEnableEdit,
    handleSave: () => handleSave(screen),
    handleDateChange,
    handleDateInputKeyDown,

    handleOpenPrintDialog: () => handleOpenPrintDialog(screen),
    handleConfirmPrint: () => handleConfirmPrint(screen),
    setPrintDialogOpen: (printDialogOpen: boolean) => store.setState({ printDialogOpen }),
    setVoucherPrintLayout: (voucherPrintLayout: VoucherPrintLayout) => store.setState({ voucherPrintLayout }),
    setVoucherPrintDoubleGapPx: (voucherPrintDoubleGapPx: string) =>
      store.setState({ voucherPrintDoubleGapPx }),

    setRows: (rows: Rows) => store.setState({ rows }),
    updateRow: changeRows(
      <Field extends keyof VoucherEntryGridRow>(
        rows: Rows,
        rowIndex: number,
        field: Field,
        value: VoucherEntryGridRow[Field],
      ) => changeRow(rows, rowIndex, { [field]: value }),
    ),
    updateAmount,
    carrySummaryToRow: changeRows(inheritSummaryFromPreviousRow),
    handleKeyDown,
    setRef: cells.setRef,
    setTypeAheadRef: cells.typeAhead.register,
    lastFocusedCellRef: cells.lastFocusedCellRef,
    findEditorField: cells.findEditorField,

    handleSubjectInput: change(typeSubject),
    handleSubjectInputKeyDown,
    updateSubjectOptions: change(searchSubject),
    selectSubject: change(chooseSubject),
    leaveSubject: change(leaveSubject),
    setActiveSubjectRowId: (activeSubjectRowId: string | null) => store.setState({ activeSubjectRowId }),
    // The check comes first, so in a voucher that is only being viewed the dialog doesn't open.
    openManualSubjectDialog: (rowId: string) =>
      canEdit() && store.setState(openSubjectDialog(store.getState(), rowId)),
    closeManualSubjectDialog: () => store.setState(SUBJECT_DIALOG_CLOSED),
    setManualSubjectSearchKeyword: (manualSubjectSearchKeyword: string) =>
      store.setState({ manualSubjectSearchKeyword }),
    toggleManualTreeNode: change(toggleTreeNode),
    selectSubjectFromDialog: change(chooseSubjectInDialog),

    openCashFlowDialog: change(openCashFlowDialog),
    // Ticks that were not applied are lost, since the next opening makes its draft from the rows
    // again.
    closeCashFlowDialog: () => store.setState(CASH_FLOW_DIALOG_CLOSED),
    toggleCashFlowRow: change(({ cashFlowDraft }, rowId: string, selected: boolean) => ({
      cashFlowDraft: tickCashFlowRow(cashFlowDraft, rowId, selected),
    })),
    changeCashFlowDraftItem: change(({ cashFlowDraft }, rowId: string, itemId: string) => ({
      cashFlowDraft: chooseCashFlowItem(cashFlowDraft, rowId, itemId),
    })),
    applyCashFlowAllocation,
  }
}

/**
 * Does nothing while a voucher is loading, as its rows are about to be replaced. Items that no
 * longer fit are left out, so their rows open unticked, and without any cash row a message takes
 * the place of an empty table.
 */
function openCashFlowDialog(state: EntryState): Partial<EntryState> {
  if (state.loadingVoucher) return {}
  const candidates = listCashFlowCandidates(withoutOutdatedItems(state))
  if (candidates.length === 0) return { message: bad('当前没有可分配现金流量的分录') }
  return { cashFlowDialogOpen: true, cashFlowDraft: draftCashFlow(candidates) }
}
