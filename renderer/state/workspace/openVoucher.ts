import type { VoucherEntryTabParams } from './tabParams.ts'
import { useUIStore } from './uiStore.ts'

/** Shows a saved voucher in the one entry tab, afresh when it stands there already. */
export function openVoucher(voucherId: number): void {
  const params: VoucherEntryTabParams = { editVoucherId: voucherId, editRequestKey: Date.now() }
  useUIStore
    .getState()
    .openTab({ id: 'voucher-entry', title: '凭证录入', componentType: 'VoucherEntry', params })
}
