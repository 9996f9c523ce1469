import type { ElectronicVoucherDraft } from '../../../shared/contracts/requests/electronicVoucher.ts'
import type { VoucherEntryTabParams } from '../../state/workspace/tabParams.ts'
import type { TabDescriptor } from '../../state/workspace/tabs.ts'
import { useUIStore } from '../../state/workspace/uiStore.ts'

/** One tab for each extract of a document. Asked again, it is handed the draft once more: it may have lost it. */
export function openDraftTab(draft: ElectronicVoucherDraft): void {
  const { tabs, openTab, setActiveTab } = useUIStore.getState()
  const id = draftTabId(draft)
  const open = tabs.find((tab) => tab.id === id || holdsDraft(tab, id))
  // Otherwise a blank tab in front would become a second one for this draft.
  if (open) setActiveTab(open.id)
  const params: VoucherEntryTabParams = { initialElectronicDraft: draft }
  const title = `电子凭证 #${draft.sourceRecordId} 预填`
  openTab({ id: open?.id ?? id, title, componentType: 'VoucherEntry', params })
}

function draftTabId({ ledgerId, sourceRecordId, sourceFingerprint }: ElectronicVoucherDraft): string {
  return `evoucher-entry-${ledgerId}-${sourceRecordId}-${encodeURIComponent(sourceFingerprint)}`
}

/** A draft that took the place of a blank tab goes under that tab's id. */
function holdsDraft({ params }: TabDescriptor, id: string): boolean {
  const draft = (params as VoucherEntryTabParams | undefined)?.initialElectronicDraft
  return draft !== undefined && draftTabId(draft) === id
}
