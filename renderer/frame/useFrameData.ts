import { useEffect, useRef } from 'react'
import type { UserOutput } from '../../shared/contracts/requests/auth.ts'
import { preferredLedgerId, resolveCurrentLedger } from '../state/ledgers/ledgerChoice.ts'
import { type LedgerRow, useLedgerStore } from '../state/ledgers/ledgerStore.ts'
import { bridge } from '../state/requests/bridge.ts'
import { useLatestRequest } from '../state/requests/latestRequest.ts'
import { useLoadWhenShown } from '../state/requests/useLoadWhenShown.ts'
import { useWallpaperStore } from '../state/user/wallpaperStore.ts'
import { resolveStartupTabPreset } from '../state/workspace/modules.ts'
import { useUIStore } from '../state/workspace/uiStore.ts'
import { showMessage } from '../ui/index.ts'

/**
 * Keeps the list of ledgers fresh: after signing in, and whenever the ledger or the number of tabs changes. The
 * first list that finds the workspace empty opens the user's start page.
 */
export function useLedgerList(user: UserOutput): void {
  const ledgerId = useLedgerStore((state) => state.currentLedger?.id)
  const tabCount = useUIStore((state) => state.tabs.length)
  const hasOpenedStartPage = useRef(false)
  const begin = useLatestRequest()

  useLoadWhenShown([ledgerId, tabCount, user.isAdmin].join(), () => {
    const counts = begin()
    Promise.all([bridge.api.ledger.list(), bridge.api.settings.preferences()])
      .then(([ledgers, preferences]) => {
        if (!counts()) return
        const { default_ledger_id, default_home_tab } = preferences
        takeLedgers(ledgers, preferredLedgerId(default_ledger_id))
        const { tabs, openTab } = useUIStore.getState()
        if (hasOpenedStartPage.current || tabs.length > 0) return
        hasOpenedStartPage.current = true
        openTab(resolveStartupTabPreset(default_home_tab))
      })
      .catch((error: unknown) => {
        if (counts()) console.error('load ledgers failed', error)
      })
  })
}

/** While the same ledger stays current, the working period stays as the user has it. */
function takeLedgers(ledgers: LedgerRow[], preferredId: number | null): void {
  const { currentLedger, setLedgers, setCurrentLedger } = useLedgerStore.getState()
  setLedgers(ledgers)
  const next = resolveCurrentLedger(ledgers, currentLedger?.id ?? null, preferredId)
  if (next?.id === currentLedger?.id) return
  setCurrentLedger(next)
  // Another process has deleted it: a deletion here has led on already, and a lost grant ends the session.
  if (currentLedger && next)
    void showMessage(`账套“${currentLedger.name}”已被其他操作删除，当前账套已切换为“${next.name}”`)
}

/** Lays the user's own picture on the desk, and clears it when the user goes. */
export function useUserWallpaper(): void {
  const begin = useLatestRequest()
  useEffect(() => {
    const { setWallpaper, resetWallpaper } = useWallpaperStore.getState()
    const counts = begin()
    bridge.api.settings
      .wallpaper()
      .then((state) => counts() && setWallpaper(state))
      .catch(() => counts() && resetWallpaper())
    return () => {
      resetWallpaper()
    }
  }, [begin])
}
