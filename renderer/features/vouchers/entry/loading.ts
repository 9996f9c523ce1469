/*
 * Fetches what the voucher entry screen needs around the typed rows and puts it into the screen's
 * store: settings, subjects, cash flow items, the period's status and vouchers, and the next
 * number. Where a loader calls begin, it does so ahead of the request and asks the returned
 * function before it writes the reply, so that a result no longer wanted is dropped. Failures are
 * caught and logged here, except that of the next number, which goes to the caller.
 */
import { sortVouchersForDisplay } from '../../../../shared/vouchers/voucherOrder.ts'
import { useLedgerStore } from '../../../state/ledgers/ledgerStore.ts'
import { bridge } from '../../../state/requests/bridge.ts'
import { failureMessage } from '../../../ui/index.ts'
import { readPrintPreferences } from '../print/voucherPreview.ts'
import { type EntryScreen, getActivePeriod } from './entryScreen.ts'
import { readModes } from './entryView.ts'
import { buildSubjectChart } from './subjects/subjectChart.ts'
import { takeChart } from './subjects/subjectChoice.ts'
import { takeDefaults, takeNavigableVouchers } from './voucherOnGrid.ts'

/** What the system has set for new vouchers. Where it can't be read, the values at hand stay. */
export async function loadDefaults({ store, begin }: EntryScreen): Promise<void> {
  const isWanted = begin('defaults')
  try {
    const defaults = await bridge.api.settings.runtimeDefaults()
    // The state is read at this moment, not before the request, so changes made during the wait
    // are kept.
    if (isWanted()) store.setState((state) => takeDefaults(state, defaults))
  } catch (error) {
    console.error('load voucher settings failed', error)
  }
}

/** How the user prints vouchers. Where it can't be read, the usual values stay. */
export async function loadPrintPreferences({ store }: EntryScreen): Promise<void> {
  try {
    const { layout, gap } = readPrintPreferences(await bridge.api.settings.preferences())
    store.setState({ voucherPrintLayout: layout, voucherPrintDoubleGapPx: gap })
  } catch (error) {
    console.error('load print preferences failed', error)
  }
}

/**
 * Also run by a save that finds a subject's name changed, so that the user sees the current chart
 * before trying again.
 */
export async function loadSubjects({ ledgerId, store, begin }: EntryScreen): Promise<void> {
  if (ledgerId === null) return
  const isWanted = begin('subjects')
  try {
    const subjects = await bridge.api.subject.list(ledgerId)
    if (!isWanted()) return
    const chart = buildSubjectChart(subjects, useLedgerStore.getState().currentLedger?.standard_type)
    store.setState((state) => takeChart(state, chart))
  } catch (error) {
    console.error('load subjects failed', error)
    const { chart } = store.getState()
    // A chart that already has subjects stays usable when a reload fails. The failure is put into
    // an empty chart, and the check before saving is handed its text.
    if (!isWanted() || chart.subjects.length > 0) return
    store.setState({ chart: { ...chart, failure: failureMessage(error, '加载会计科目失败') } })
  }
}

export async function loadCashFlowItems({ ledgerId, store }: EntryScreen): Promise<void> {
  if (ledgerId === null) return
  try {
    store.setState({ cashFlowItems: await bridge.api.cashFlow.items(ledgerId) })
  } catch (error) {
    console.error('load cash flow items failed', error)
  }
}

/**
 * Without a ledger or a period, or after a failed request, the status becomes null, so that none
 * is left over from another period.
 */
export async function loadPeriodStatus({ ledgerId, store, begin }: EntryScreen): Promise<void> {
  const period = getActivePeriod()
  const isWanted = begin('periodStatus')
  if (ledgerId === null || !period) return store.setState({ periodStatus: null })
  try {
    const periodStatus = await bridge.api.period.status(ledgerId, period)
    if (isWanted()) store.setState({ periodStatus })
  } catch (error) {
    console.error('load period status failed', error)
    if (isWanted()) store.setState({ periodStatus: null })
  }
}

/** The vouchers among which one steps: those beside the saved voucher, or those before the new one. */
export function loadVouchersOfPeriod(screen: EntryScreen): Promise<void> {
  // The running read is kept on the screen, so that other code can wait for this same one.
  screen.vouchers = readVouchersOfPeriod(screen)
  return screen.vouchers
}

/**
 * The period of a saved voucher goes before the active one, so its neighbours come from its own
 * month.
 */
async function readVouchersOfPeriod(screen: EntryScreen): Promise<void> {
  const { ledgerId, store, begin } = screen
  const period = store.getState().loadedVoucher?.period ?? getActivePeriod()
  const isWanted = begin('vouchers')
  if (ledgerId === null || !period) return store.setState({ navigableVouchers: [] })
  try {
    // Both waits run side by side, and the list is taken once the defaults are through as well. If
    // either is rejected, the list is emptied below.
    const [vouchers] = await Promise.all([bridge.api.voucher.list({ ledgerId, period }), screen.defaults])
    if (!isWanted()) return
    store.setState((state) => takeNavigableVouchers(state, period, sortVouchersForDisplay(vouchers)))
  } catch (error) {
    console.error('load vouchers of period failed', error)
    if (isWanted()) store.setState({ navigableVouchers: [] })
  }
}

/** The number that the new voucher on the grid will probably get. */
export async function loadNextNumber({ ledgerId, store, begin }: EntryScreen): Promise<void> {
  const period = getActivePeriod()
  const state = store.getState()
  const isWanted = begin('number')
  // A saved voucher has its number already, and a closed period takes no new one.
  const isNeeded = !state.loadedVoucher && !readModes(state, period).isClosedPeriod
  // The date must lie in the active period: "2024-05-17" starts with "2024-05", while "2024-06-01"
  // doesn't, and then the number shown stays as it is.
  if (ledgerId === null || !period || !isNeeded || !state.date.startsWith(period)) return
  // A failure here is passed on: startNewVoucher shows it, unless it has a message of its own to
  // keep.
  const voucherNumber = await bridge.api.voucher.nextNumber(ledgerId, period)
  if (isWanted()) store.setState({ voucherNumber })
}
