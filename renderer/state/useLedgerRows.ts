import { useEffect, useRef, useState } from 'react'
import { bridge } from './bridge.ts'
import { useLedgerStore } from './ledgerStore.ts'

interface LedgerRows<Rows> {
  rows: Rows
  isLoading: boolean
  /** Reads them again; what goes wrong goes to the caller. */
  reload: () => Promise<void>
}

/**
 * What a screen shows of the current ledger, read anew whenever the ledger or its record changes. Rows of another
 * ledger never stand here, however late they come: only the answer to the last request counts.
 */
export function useLedgerRows<Rows>(
  read: (ledgerId: number) => Promise<Rows>,
  none: Rows,
  onFailure: (error: unknown) => void,
): LedgerRows<Rows> {
  const ledger = useLedgerStore((state) => state.currentLedger)
  const [answer, setAnswer] = useState<{ ledgerId: number; rows: Rows } | null>(null)
  const lastRequest = useRef(0)

  async function reload(): Promise<void> {
    const ledgerId = useLedgerStore.getState().currentLedger?.id
    const request = ++lastRequest.current
    if (ledgerId === undefined || !bridge.isDesktop) {
      setAnswer(null)
      return
    }
    try {
      const rows = await read(ledgerId)
      if (request === lastRequest.current) setAnswer({ ledgerId, rows })
    } catch (error) {
      if (request === lastRequest.current) throw error
    }
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: a changed record of the ledger brings fresh rows
  useEffect(() => {
    reload().catch((error: unknown) => {
      if (ledger) setAnswer({ ledgerId: ledger.id, rows: none })
      onFailure(error)
    })
  }, [ledger])

  const isCurrent = answer !== null && answer.ledgerId === ledger?.id
  return {
    rows: isCurrent ? answer.rows : none,
    isLoading: bridge.isDesktop && ledger !== null && !isCurrent,
    reload,
  }
}
