import type { LegacyIpcResult } from '../../../../shared/contracts/reply.ts'
import type {
  SavedVoucher,
  SaveVoucherPayload,
  VoucherEntryInput,
  VoucherSummaryRow,
} from '../../../../shared/contracts/requests/voucher.ts'
import { toVoucherLabel } from '../../../../shared/vouchers/voucherLabel.ts'
import { UNAUDITED } from '../../../../shared/vouchers/voucherStatus.ts'
import { failureText } from '../../../state/failures/failureText.ts'
import { useLedgerStore } from '../../../state/ledgers/ledgerStore.ts'
import { bridge } from '../../../state/requests/bridge.ts'
import { succeeded } from '../../../state/requests/replies.ts'
import { bad, good, tellLateFailure } from '../../../ui/index.ts'
import { withoutOutdatedItems } from './cashFlow/outdatedItems.ts'
import { type EntryScreen, getActivePeriod, getDaysFor, noteDraftBooked } from './entryScreen.ts'
import type { EntryState } from './entryState.ts'
import { readModes } from './entryView.ts'
import { buildDraftSignature, padRows, type VoucherEntryGridRow } from './grid/gridRow.ts'
import { NO_CELL } from './grid/rowEditing.ts'
import { loadSubjects, loadVouchersOfPeriod } from './loading.ts'
import { startNewVoucher } from './newVoucher.ts'
import { checkVoucher } from './voucherCheck.ts'
import { buildClosedPeriodEditMessage } from './voucherDate.ts'
import { holdsAnything, takeUpdatedEntries } from './voucherOnGrid.ts'

/** Ctrl+S in the date field, or a click that leaves it, first hands in the date; and many press Ctrl+S twice. */
const SAME_PRESS_MS = 500

/** 保存. Pressed once more after a save, it leaves the good news standing. */
export async function handleSave(screen: EntryScreen): Promise<void> {
  const state = screen.store.getState()
  const isUntouched = state.loadedVoucher !== null || !holdsAnything(state)
  if (isUntouched && state.message !== null && state.message === screen.savedMessage) return
  // Nobody wants the voucher under the date before, or on a changed subject, when that was refused this very moment.
  if (performance.now() - screen.refusedAt < SAME_PRESS_MS) {
    screen.store.setState({ focus: { ...NO_CELL } })
    return
  }
  const { isClosedPeriod, isReadonlyVoucher, isEditableSavedVoucher } = readModes(state, getActivePeriod())
  if (isClosedPeriod || !isReadonlyVoucher) {
    await saveVoucher(screen)
  } else {
    const text = isEditableSavedVoucher
      ? '当前凭证为已保存状态，请先点击“修改”后再编辑。'
      : '仅未审核凭证可修改，当前凭证为只读。'
    screen.store.setState({ message: bad(text) })
  }
}

/** Whether the voucher on the grid is saved now. After a new one the next begins; a saved one closes to changes. */
export async function saveVoucher(screen: EntryScreen): Promise<boolean> {
  const { store } = screen
  const state = store.getState()
  if (state.saving || state.loadingVoucher) return false
  const check = checkBeforeSaving(screen, state)
  if ('error' in check) {
    refuse(screen, check.error)
    return false
  }
  store.setState({ saving: true, message: null })
  const { loadedVoucher } = state
  screen.lastSave = loadedVoucher
    ? updateVoucher(screen, loadedVoucher, check.rows)
    : createVoucher(screen, check.rows)
  return screen.lastSave
}

async function createVoucher(screen: EntryScreen, rows: VoucherEntryGridRow[]): Promise<boolean> {
  const { defaultVoucherWord, electronicSource } = screen.store.getState()
  const saved = await send(screen, rows, async (draft) => {
    const reply = await bridge.api.voucher.save({
      ...draft,
      voucherWord: defaultVoucherWord,
      ...(electronicSource && {
        sourceRecordId: electronicSource.sourceRecordId,
        sourceFingerprint: electronicSource.sourceFingerprint,
      }),
    })
    // Before anybody asks whether the screen still stands: the user may have gone on to another ledger.
    if (electronicSource && reply.success) noteDraftBooked(screen)
    return reply
  })
  if (!saved) return false
  screen.store.setState({ voucherNumber: saved.voucherNumber + 1 })
  const label = toVoucherLabel(defaultVoucherWord, saved.voucherNumber)
  screen.savedMessage = good(`凭证已保存（${label}）`)
  void startNewVoucher(screen, screen.savedMessage)
  return true
}

async function updateVoucher(
  screen: EntryScreen,
  voucher: VoucherSummaryRow,
  savedRows: VoucherEntryGridRow[],
): Promise<boolean> {
  const { date, storedEntryId } = screen.store.getState()
  const saved = await send(screen, savedRows, (draft) =>
    bridge.api.voucher.update({
      ...draft,
      voucherId: voucher.id,
      ...(storedEntryId !== null && { basedOnEntryId: storedEntryId }),
    }),
  )
  if (!saved) return false
  const rows = padRows(savedRows)
  screen.savedMessage = good(`凭证已更新（${toVoucherLabel(voucher.voucher_word, voucher.voucher_number)}）`)
  screen.store.setState({
    saving: false,
    rows,
    rowsOfStoredItems: rows,
    baselineSignature: buildDraftSignature(date, rows),
    dateRefusal: null,
    isEditMode: false,
    storedEntryId: null,
    loadedVoucher: {
      ...voucher,
      voucher_date: date,
      period: date.slice(0, 7),
      status: saved.status ?? UNAUDITED,
    },
    message: screen.savedMessage,
  })
  void noteStoredEntry(screen, voucher.id)
  void loadVouchersOfPeriod(screen)
  return true
}

/** An update gives the voucher new entries; the next one begins from these. */
async function noteStoredEntry({ store, begin }: EntryScreen, voucherId: number): Promise<void> {
  const isWanted = begin('voucher')
  try {
    const entries = await bridge.api.voucher.entries(voucherId)
    if (isWanted()) store.setState((state) => takeUpdatedEntries(state, entries))
  } catch (error) {
    console.error('read updated voucher failed', error)
  }
}

/**
 * What a successful save answers; the grid stays closed until its outcome is on it. Anything else is told to the
 * user, and everything typed stays.
 */
async function send(
  screen: EntryScreen,
  rows: VoucherEntryGridRow[],
  request: (
    draft: Pick<SaveVoucherPayload, 'ledgerId' | 'voucherDate' | 'entries'>,
  ) => Promise<LegacyIpcResult<SavedVoucher>>,
): Promise<SavedVoucher | null> {
  const { ledgerId, store, begin, isOpen } = screen
  const isWanted = begin('voucher')
  const draft = { ledgerId: ledgerId!, voucherDate: store.getState().date, entries: rows.map(toEntryInput) }
  const ledger = useLedgerStore.getState().currentLedger
  try {
    await requireSeenSubjects(screen, rows)
    const reply = await succeeded(request(draft))
    return isWanted() ? reply : null
  } catch (error) {
    const text = failureText(error, '保存失败')
    refuse(screen, text)
    // The voucher has gone with its screen: somebody must hear of it.
    if (ledger && !isOpen()) tellLateFailure({ ledger }, text, '凭证保存')
    return null
  }
}

/**
 * An entry is stored under its subject's code. Others change the chart while a voucher is typed: by now the code may
 * belong to another subject than the one that the row shows. Only these codes are looked up: a chart of 3,000 subjects
 * would keep the next voucher waiting. One that is gone or takes no postings isn't found, and the save refuses it.
 */
async function requireSeenSubjects(screen: EntryScreen, rows: VoucherEntryGridRow[]): Promise<void> {
  const codes = [...new Set(rows.map(({ subjectCode }) => subjectCode))]
  const found = await Promise.all(codes.map((code) => bridge.api.subject.search(screen.ledgerId!, code)))
  const nameByCode = new Map(found.flat().map(({ code, name }) => [code, name]))
  const isAsSeen = ({ subjectCode, subjectName }: VoucherEntryGridRow) =>
    (nameByCode.get(subjectCode) ?? subjectName) === subjectName
  if (rows.every(isAsSeen)) return
  await loadSubjects(screen)
  screen.refusedAt = performance.now()
  throw new Error('会计科目已被其他操作更新，请核对后再保存')
}

/** Whoever looks at his papers types on: that must not go into the voucher that he takes for saved. */
function refuse({ store }: EntryScreen, text: string): void {
  store.setState({ saving: false, message: bad(text), focus: { ...NO_CELL } })
}

function toEntryInput(row: VoucherEntryGridRow): VoucherEntryInput {
  return {
    summary: row.summary,
    subjectCode: row.subjectCode,
    debitAmount: row.debit,
    creditAmount: row.credit,
    cashFlowItemId: row.cashFlowItemId,
  }
}

function checkBeforeSaving({ ledgerId }: EntryScreen, state: EntryState) {
  const period = getActivePeriod()
  if (ledgerId === null) return { error: '请先创建或选择账套' }
  if (!bridge.isDesktop) return { error: '浏览器预览模式不支持保存凭证，请在桌面客户端中操作' }
  if (readModes(state, period).isClosedPeriod) return { error: buildClosedPeriodEditMessage(period ?? '') }
  const { date, chart } = state
  return checkVoucher(date, withoutOutdatedItems(state), getDaysFor(date), chart.failure?.text)
}
