import { useState } from 'react'
import { useLedgerStore } from '../../state/ledgers/ledgerStore.ts'
import type { Message } from '../page/messages.tsx'
import type { Tell } from './tellOutcome.ts'
import { useOutcome } from './useOutcome.ts'

interface Told {
  ledgerId?: number
  message: Message | null
}

const NOTHING: Told = { message: null }

/**
 * How the last action on the current ledger ended. An answer that comes when the user has gone on to another ledger
 * is not told there: a success stands here when that ledger is chosen again, a failure shows in a box at once.
 */
export function useLedgerMessage(): [Message | null, Tell] {
  const ledger = useLedgerStore((state) => state.currentLedger)
  const ledgerId = ledger?.id
  const [told, setTold] = useState(NOTHING)
  const [shownId, setShownId] = useState(ledgerId)
  if (shownId !== ledgerId) {
    setShownId(ledgerId)
    // A message that the user has seen is not shown again when its ledger comes back.
    if (told.ledgerId === shownId) setTold(NOTHING)
  }

  const keep = (message: Message | null) => setTold({ ledgerId, message })
  const tell = useOutcome(keep)(ledger && { ledger })
  return [
    told.ledgerId === ledgerId ? told.message : null,
    (message) => (message?.tone === 'bad' ? tell(message) : keep(message)),
  ]
}
