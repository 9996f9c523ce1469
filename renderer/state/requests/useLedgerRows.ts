import { useState } from 'react'
import { useLedgerStore } from '../ledgers/ledgerStore.ts'
import { bridge } from './bridge.ts'
import { useLatestRequest } from './latestRequest.ts'
import { useLoadWhenShown } from './useLoadWhenShown.ts'

interface LedgerRows<Rows> {
  rows: Rows
  isLoading: boolean
  /** Reads them again; what goes wrong goes to the caller. */
  reload: () => Promise<void>
}

/**
 * What a screen shows of the current ledger, read anew whenever the ledger or its record changes; in a hidden
 * tab, when that is shown. Rows of another ledger never stand here, however late they come.
 */
export function useLedgerRows<Rows>(
  read: (ledgerId: number) => Promise<Rows>,
  none: Rows,
  onFailure: (error: unknown) => void,
): LedgerRows<Rows> {
  const ledger = useLedgerStore((state) => state.currentLedger)
  const [answer, setAnswer] = useState<{ ledgerId: number; rows: Rows } | null>(null)
  const begin = useLatestRequest()

  async function reload(): Promise<void> {
    const ledgerId = useLedgerStore.getState().currentLedger?.id
    const counts = begin()
    if (ledgerId === undefined || !bridge.isDesktop) {
      setAnswer(null)
      return
    }
    try {
      const rows = await read(ledgerId)
      if (counts()) setAnswer({ ledgerId, rows })
    } catch (error) {
      if (counts()) throw error
    }
  }

  useLoadWhenShown(ledger, () => {
    reload().catch((error: unknown) => {
      if (ledger) setAnswer({ ledgerId: ledger.id, rows: none })
      onFailure(error)
    })
  })

  const isCurrent = answer !== null && answer.ledgerId === ledger?.id
  return {
    rows: isCurrent ? answer.rows : none,
    isLoading: bridge.isDesktop && ledger !== null && !isCurrent,
    reload,
  }
}
