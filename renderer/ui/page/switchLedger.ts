import { useLedgerStore } from '../../state/ledgers/ledgerStore.ts'
import { listEdits } from '../../state/workspace/editNotices.ts'
import type { TabDescriptor } from '../../state/workspace/tabs.ts'
import { useUIStore } from '../../state/workspace/uiStore.ts'
import { askQuestion } from '../dialogs/messageBoxes.tsx'

/** What is typed on these pages belongs to no ledger, and stays. */
const PAGES_OF_NO_LEDGER: TabDescriptor['componentType'][] = [
  'AccountingStandard',
  'UserManagement',
  'SystemParams',
  'MyPreferences',
]

/** Goes on to another ledger. The screens begin afresh there, so their unsaved edits are asked about first. */
export async function switchLedger(ledgerId: number): Promise<void> {
  const findChosen = () => useLedgerStore.getState().ledgers.find(({ id }) => id === ledgerId)
  if (!findChosen() || ledgerId === useLedgerStore.getState().currentLedger?.id) return
  const tabs = useUIStore
    .getState()
    .tabs.filter(({ componentType }) => !PAGES_OF_NO_LEDGER.includes(componentType))
  // What is being saved is on its way to its own ledger.
  const labels = listEdits()
    .filter(({ tabId, saving }) => !saving && tabs.some(({ id }) => id === tabId))
    .map(({ label }) => label)
  const question = `还有未保存的内容，切换账套将丢失：\n${labels.join('\n')}`
  if (labels.length > 0 && !(await askQuestion(question, { danger: true, confirmText: '放弃修改并切换' })))
    return
  const chosen = findChosen()
  if (chosen) useLedgerStore.getState().setCurrentLedger(chosen)
}
