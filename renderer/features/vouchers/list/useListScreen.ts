import { useEffect, useState } from 'react'
import { useLedgerStore } from '../../../state/ledgerStore.ts'
import { askQuestion } from '../../../ui/index.ts'
import { createListScreen, followLedger, type ListScreen } from './listScreen.ts'
import { followPeriodStatus, loadRows, loadSettings } from './loading.ts'

/** The list behind the page. It loads whenever the page comes to the front, and when ledger or period change there. */
export function useListScreen(isActive: boolean): ListScreen {
  const [screen] = useState(() => createListScreen(askQuestion))
  const ledgerId = useLedgerStore((state) => state.currentLedger?.id)
  const period = useLedgerStore((state) => state.currentPeriod)

  useEffect(() => followLedger(screen), [screen])
  useEffect(() => void loadSettings(screen), [screen])
  // biome-ignore lint/correctness/useExhaustiveDependencies: another ledger or period has other vouchers
  useEffect(() => {
    if (!isActive) return
    void followPeriodStatus(screen)
    // The page is drawn first, so that a change of tab is felt at once.
    const frame = requestAnimationFrame(() => void loadRows(screen))
    return () => cancelAnimationFrame(frame)
  }, [screen, isActive, ledgerId, period])
  return screen
}
