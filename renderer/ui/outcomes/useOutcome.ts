import { useEffect, useRef } from 'react'
import { type LedgerRow, useLedgerStore } from '../../state/ledgers/ledgerStore.ts'
import { showMessage } from '../dialogs/messageBoxes.tsx'
import type { Message } from '../page/messages.tsx'
import type { Tell } from './tellOutcome.ts'

/** Where an action was begun: a ledger, and the period if it is about one. */
export interface WorkingPlace {
  ledger: LedgerRow
  period?: string
}

/** Questions and answers take time, and the header stays in use meanwhile. */
export function isStillAt({ ledger, period }: WorkingPlace): boolean {
  const { currentLedger, currentPeriod } = useLedgerStore.getState()
  return currentLedger?.id === ledger.id && (period === undefined || period === currentPeriod)
}

/**
 * Whoever has gone on, or closed the page, takes an action for done, and so hears of its failure in a box that names
 * the place. After signing out nobody is told about a client's books.
 */
export function tellLateFailure({ ledger, period }: WorkingPlace, text: string, action = '操作'): void {
  if (!useLedgerStore.getState().currentLedger) return
  const where = period ? `${ledger.name} ${period}` : ledger.name
  void showMessage(`${where} 的${action}未完成：${text}`)
}

/**
 * How an action ended is told on its page while the user is there; later only a failure is.
 * `const tell = beginAction(place)`, and `tell(outcome)` at its end.
 */
export function useOutcome(setMessage: Tell) {
  const isPageThere = useIsPageThere()
  return (place: WorkingPlace | null, action?: string) =>
    (outcome: Message | null): void => {
      if (!place || (isPageThere() && isStillAt(place))) setMessage(outcome)
      else if (outcome?.tone === 'bad') tellLateFailure(place, outcome.text, action)
    }
}

export function useIsPageThere(): () => boolean {
  const isThere = useRef(false)
  useEffect(() => {
    isThere.current = true
    return () => {
      isThere.current = false
    }
  }, [])
  return () => isThere.current
}
