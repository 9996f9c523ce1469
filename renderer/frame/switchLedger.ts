import { listEdits } from '../state/editNotices.ts'
import { useLedgerStore } from '../state/ledgerStore.ts'
import { askQuestion } from '../ui/index.ts'

/** Goes on to another ledger. The screens begin afresh there, so their unsaved edits are asked about first. */
export async function switchLedger(ledgerId: number): Promise<void> {
  const findChosen = () => useLedgerStore.getState().ledgers.find(({ id }) => id === ledgerId)
  if (!findChosen() || ledgerId === useLedgerStore.getState().currentLedger?.id) return
  const labels = listEdits()
    .filter(({ tabId }) => tabId !== null)
    .map(({ label }) => label)
  const question = `还有未保存的内容，切换账套可能丢失：\n${labels.join('\n')}`
  if (labels.length > 0 && !(await askQuestion(question, { danger: true, confirmText: '放弃修改并切换' })))
    return
  const chosen = findChosen()
  if (chosen) useLedgerStore.getState().setCurrentLedger(chosen)
}
