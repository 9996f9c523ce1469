import type { UserOutput } from '../../../../shared/contracts/requests/auth.ts'
import { toVoucherLabel } from '../../../../shared/vouchers/voucherLabel.ts'
import { UNAUDITED } from '../../../../shared/vouchers/voucherStatus.ts'
import type { Message } from '../../../ui/index.ts'
import { isAllocationChanged, listCashFlowCandidates } from './cashFlow/cashFlowAllocation.ts'
import { withoutOutdatedItems } from './cashFlow/outdatedItems.ts'
import type { EntryState } from './entryState.ts'
import { buildDraftSignature } from './grid/gridRow.ts'
import { holdsAnything } from './voucherOnGrid.ts'

/** What may be done with the voucher on the grid. The period is the one in which the user works. */
export function readModes(state: EntryState, period: string | null) {
  const { loadedVoucher, periodStatus, isEditMode, saving, loadingVoucher } = state
  const isSavedVoucher = loadedVoucher !== null
  const isClosedPeriod = periodStatus?.is_closed === 1 && periodStatus.period === period
  const isReadonlyVoucher = isClosedPeriod || (isSavedVoucher && !isEditMode)
  return {
    isSavedVoucher,
    isClosedPeriod,
    isEditableSavedVoucher: loadedVoucher?.status === UNAUDITED && !isClosedPeriod,
    isReadonlyVoucher,
    canEditFields: !isReadonlyVoucher && !saving && !loadingVoucher,
  }
}

export function readVoucherLabel({ loadedVoucher, defaultVoucherWord, voucherNumber }: EntryState): string {
  return loadedVoucher
    ? toVoucherLabel(loadedVoucher.voucher_word, loadedVoucher.voucher_number)
    : toVoucherLabel(defaultVoucherWord, voucherNumber)
}

/**
 * A refused date is told until another is typed or the voucher is saved. Only what is refused later goes before it. Why
 * there is no chart is told while there is nothing else to tell.
 */
export function readMessage({ message, dateRefusal, chart }: EntryState): Message | null {
  return message?.tone === 'bad' ? message : (dateRefusal ?? message ?? chart.failure ?? null)
}

/** The names below the grid. */
export function readSigners({ loadedVoucher }: EntryState, user: UserOutput | null) {
  return {
    creatorDisplayName: loadedVoucher?.creator_name || user?.realName || user?.username || '待制单',
    auditorDisplayName: loadedVoucher?.auditor_name || '待审核',
    bookkeeperDisplayName: loadedVoucher?.bookkeeper_name || '待记账',
  }
}

/** A new voucher stands behind the last one; -1 is a saved one that is not in the list. */
export function findNavigationPosition({ loadedVoucher, navigableVouchers }: EntryState): number {
  if (!loadedVoucher) return navigableVouchers.length
  return navigableVouchers.findIndex(({ id }) => id === loadedVoucher.id)
}

export function isSavedVoucherChanged(state: EntryState): boolean {
  const { loadedVoucher, isEditMode, baselineSignature, date, rows } = state
  return loadedVoucher !== null && isEditMode && buildDraftSignature(date, rows) !== baselineSignature
}

/** What would be lost with the window, and where the focus goes when the user turns back to it. */
export function describeUnsaved(state: EntryState, canEditFields: boolean) {
  const { rows, loadedVoucher, isEditMode, cashFlowDialogOpen, cashFlowDraft } = state
  const hasPendingSubject =
    isEditMode && rows.some(({ subjectInput, subjectCode }) => subjectInput.trim() && !subjectCode)
  const isAllocating =
    cashFlowDialogOpen &&
    canEditFields &&
    isAllocationChanged(listCashFlowCandidates(withoutOutdatedItems(state)), cashFlowDraft)
  const isChanged = loadedVoucher
    ? isSavedVoucherChanged(state) || hasPendingSubject
    : state.date !== state.defaultDate || holdsAnything(state)
  return {
    label: `凭证录入 · ${isAllocating ? '现金流量分配' : describeVoucher(state)}`,
    isUnsaved: isChanged || isAllocating,
    selector: isAllocating ? '[data-allocation] input' : '[aria-label="voucher-row-summary"]',
  }
}

function describeVoucher(state: EntryState): string {
  if (state.loadedVoucher) return readVoucherLabel(state)
  return state.electronicSource ? '电子凭证预填' : '新增凭证'
}
