import { useState } from 'react'
import { useLedgerStore } from '../../state/ledgerStore.ts'
import type { Message } from './messages.tsx'

interface Told {
  ledgerId?: number
  message: Message | null
}

const NOTHING: Told = { message: null }

/**
 * How the last action on the current ledger ended. An answer that comes when the user has gone on to another ledger
 * is not told there: it stands here when that ledger is chosen again.
 */
export function useLedgerMessage(): [Message | null, (message: Message | null) => void] {
  const ledgerId = useLedgerStore((state) => state.currentLedger?.id)
  const [told, setTold] = useState(NOTHING)
  const [shownId, setShownId] = useState(ledgerId)
  if (shownId !== ledgerId) {
    setShownId(ledgerId)
    // What has been read stays behind.
    if (told.ledgerId === shownId) setTold(NOTHING)
  }

  return [told.ledgerId === ledgerId ? told.message : null, (message) => setTold({ ledgerId, message })]
}
