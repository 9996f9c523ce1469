import { useEffect, useState } from 'react'
import { useLedgerStore } from '../../../state/ledgers/ledgerStore.ts'
import { askQuestion, useIsPageThere } from '../../../ui/index.ts'
import { createListScreen, followLedger, type ListScreen } from './listScreen.ts'
import { followPeriodStatus, loadRows, loadSettings } from './loading.ts'

/** The list behind the page. It loads whenever the page comes to the front, and when ledger or period change there. */
export function useListScreen(isActive: boolean): ListScreen {
  const isOpen = useIsPageThere()
  const [screen] = useState(() => createListScreen(askQuestion, isOpen))
  /** Names what is on show; none while the page is hidden. */
  const shown = useLedgerStore(({ currentLedger, currentPeriod }) =>
    isActive ? `${currentLedger?.id} ${currentPeriod}` : null,
  )

  useEffect(() => followLedger(screen), [screen])
  useEffect(() => void loadSettings(screen), [screen])
  useEffect(() => {
    if (shown === null) return
    void followPeriodStatus(screen)
    // The page is drawn first, so that a change of tab is felt at once.
    const frame = requestAnimationFrame(() => void loadRows(screen))
    return () => cancelAnimationFrame(frame)
  }, [screen, shown])
  return screen
}
