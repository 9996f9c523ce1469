import type { ElectronicVoucherDraft } from '../../../../shared/contracts/requests/electronicVoucher.ts'
import { bridge } from '../../../state/requests/bridge.ts'
import { bad, failureMessage, good, type Message } from '../../../ui/index.ts'
import type { EditRequest } from './editRequest.ts'
import { type EntryScreen, getActivePeriod } from './entryScreen.ts'
import { fillInFrom } from './entryState.ts'
import { findNavigationPosition, isSavedVoucherChanged } from './entryView.ts'
import { FIRST_CELL } from './grid/rowEditing.ts'
import {
  loadCashFlowItems,
  loadDefaults,
  loadNextNumber,
  loadPeriodStatus,
  loadPrintPreferences,
  loadSubjects,
  loadVouchersOfPeriod,
} from './loading.ts'
import { startNewVoucher } from './newVoucher.ts'
import { saveVoucher } from './saving.ts'
import {
  enterPeriod,
  followStoredVoucher,
  holdsAnything,
  putVoucherOnGrid,
  type StoredVoucher,
} from './voucherOnGrid.ts'

/**
 * Whoever steps through a period of 20,000 vouchers doesn't wait for its list at every step: the one at hand is
 * refreshed when the user stays with a voucher.
 */
const STAY_MS = 300

/**
 * Catches up with what has happened elsewhere: called when the screen comes to the front, and when the period or
 * what the tab is asked to show changes while it is there.
 */
export async function refreshScreen(
  screen: EntryScreen,
  request: EditRequest | null,
  draft: ElectronicVoucherDraft | null = null,
): Promise<void> {
  const { saving, electronicSource } = screen.store.getState()
  // Decided before a save is waited for: the draft that this very save books is not lost.
  const lostDraft = draft !== screen.handedDraft && !electronicSource ? draft : null
  screen.handedDraft = draft
  // Once: a layout that was picked since then stays.
  if (!screen.defaults) void loadPrintPreferences(screen)
  screen.defaults = loadDefaults(screen)
  screen.subjects = loadSubjects(screen)
  void loadCashFlowItems(screen)
  const periodStatus = loadPeriodStatus(screen)
  const isSaved = await screen.lastSave
  // Not before: the next new voucher after a save leaves the request of that time, and this one is to be followed.
  screen.request = request
  screen.store.setState((state) => enterPeriod(state, getActivePeriod()))
  const outcome = saving && isSaved ? screen.store.getState().message : null
  if (lostDraft) await restoreDraft(screen, lostDraft, outcome)
  if (isDue(screen) && (await followRequest(screen, outcome))) return
  if (await followSavedVoucher(screen)) return
  void loadVouchersOfPeriod(screen)
  await periodStatus
  await loadNextNumber(screen).catch((error) => console.error('load next number failed', error))
}

/** A request is followed once in each period, until the user has left it for a new voucher. */
function isDue(screen: EntryScreen): boolean {
  const token = screen.request?.token
  const occasion = `${token} ${getActivePeriod()}`
  const isFollowed = occasion === screen.followed
  screen.followed = occasion
  return token !== undefined && token !== screen.leftToken && !isFollowed
}

/**
 * A voucher that the user doesn't want to leave stays, and the request is set aside. The message tells of the save that
 * the request had to wait for.
 */
async function followRequest(screen: EntryScreen, message: Message | null): Promise<boolean> {
  const { voucherId, token } = screen.request!
  if (await mayLeaveVoucher(screen)) {
    await showVoucher(screen, voucherId, message)
    return true
  }
  screen.leftToken = token
  return false
}

/** Without its source a voucher saved here would not be linked, and the document could be booked a second time. */
async function restoreDraft(
  screen: EntryScreen,
  draft: ElectronicVoucherDraft,
  message: Message | null,
): Promise<void> {
  if (!(await mayLeaveVoucher(screen))) return
  // A saved voucher that is still on its way must not take the draft's place.
  screen.begin('voucher')
  screen.store.setState({ ...fillInFrom(draft), focus: { ...FIRST_CELL }, message })
}

/** Another screen may have deleted, audited or exchanged the saved voucher. True when another one stands here now. */
async function followSavedVoucher(screen: EntryScreen): Promise<boolean> {
  const { store, begin } = screen
  const { loadedVoucher: shown, loadingVoucher } = store.getState()
  if (!shown || loadingVoucher) return false
  const isWanted = begin('voucher')
  try {
    const stored = await readVoucher(screen, shown.id)
    if (!isWanted()) return true
    if (stored) store.setState((state) => followStoredVoucher(state, stored))
    else await startNewVoucher(screen, good('当前凭证已被删除，凭证录入已恢复为新建状态。'))
    return !stored
  } catch (error) {
    console.error('refresh voucher failed', error)
    return false
  }
}

export async function handleSwitchVoucher(screen: EntryScreen, direction: 'prev' | 'next'): Promise<void> {
  const { store } = screen
  // Before a new voucher stands the one that was saved a moment ago, and may not be listed yet.
  if (!store.getState().loadedVoucher) await screen.vouchers
  const state = store.getState()
  if (state.loadingVoucher || state.saving || state.navigableVouchers.length === 0) return
  const position = findNavigationPosition(state)
  if (position < 0) return store.setState({ message: bad('凭证导航序列已过期，请刷新后重试') })
  const target = state.navigableVouchers[position + (direction === 'prev' ? -1 : 1)]
  if (!target) return
  store.setState({ message: null })
  if (await mayLeaveVoucher(screen)) await showVoucher(screen, target.id)
}

/** Asks before typed input goes. Changes of a saved voucher are saved first, and stay when that fails. */
async function mayLeaveVoucher(screen: EntryScreen): Promise<boolean> {
  const state = screen.store.getState()
  if (!state.loadedVoucher) {
    return (
      !holdsAnything(state) ||
      screen.ask('当前新凭证尚未保存，切换后将丢失输入内容。是否继续？', { danger: true })
    )
  }
  if (!isSavedVoucherChanged(state)) return true
  return (await screen.ask('当前凭证未保存，是否先保存后再切换？')) && saveVoucher(screen)
}

async function showVoucher(
  screen: EntryScreen,
  voucherId: number,
  message: Message | null = null,
): Promise<void> {
  const { store, begin } = screen
  const isWanted = begin('voucher')
  store.setState({ loadingVoucher: true, message })
  try {
    const [stored] = await Promise.all([readVoucher(screen, voucherId), screen.subjects])
    if (!isWanted()) return
    if (!stored) return startNewVoucher(screen, good('凭证不存在或已被删除，已切换为新建凭证。'))
    store.setState((state) => putVoucherOnGrid(state, stored))
    const isListed = findNavigationPosition(store.getState()) >= 0
    setTimeout(() => isWanted() && void loadVouchersOfPeriod(screen), isListed ? STAY_MS : 0)
  } catch (error) {
    if (isWanted()) store.setState({ loadingVoucher: false, message: failureMessage(error, '加载凭证失败') })
  }
}

/** Answers null when the voucher is gone. */
async function readVoucher({ ledgerId }: EntryScreen, voucherId: number): Promise<StoredVoucher | null> {
  if (ledgerId === null) return null
  const [voucher] = await bridge.api.voucher.list({ ledgerId, voucherId })
  if (!voucher) return null
  const [entries, month] = await Promise.all([
    bridge.api.voucher.entries(voucherId),
    voucher.period === getActivePeriod() ? null : bridge.api.period.status(ledgerId, voucher.period),
  ])
  return { voucher, entries, isMonthClosed: month?.is_closed === 1 }
}
