import { useLedgerStore } from '../../state/ledgers/ledgerStore.ts'
import { askToRestartLedgerPages } from './askToDiscard.ts'

/** Goes on to another ledger. The screens begin afresh there, so their unsaved edits are asked about first. */
export async function switchLedger(ledgerId: number): Promise<void> {
  const findChosen = () => useLedgerStore.getState().ledgers.find(({ id }) => id === ledgerId)
  if (!findChosen() || ledgerId === useLedgerStore.getState().currentLedger?.id) return
  if (!(await askToRestartLedgerPages('账套'))) return
  const chosen = findChosen()
  if (chosen) useLedgerStore.getState().setCurrentLedger(chosen)
}
