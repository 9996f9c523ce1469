import { useLatestRequest } from '../../state/latestRequest.ts'
import { type LedgerRow, useLedgerStore } from '../../state/ledgerStore.ts'
import { type Message, showMessage } from '../../ui/index.ts'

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
 * How an action ended is told where it was begun. Whoever has gone on, or closed the page, takes it for done, and so
 * hears of a failure in a box that names the place. `const tell = beginAction(place)`, and `tell(outcome)` at its end.
 */
export function useOutcome(setMessage: (message: Message) => void) {
  const begin = useLatestRequest()
  return (place: WorkingPlace) => {
    const isPageThere = begin()
    return (outcome: Message): void => {
      if (isPageThere() && isStillAt(place)) {
        setMessage(outcome)
      } else if (outcome.tone === 'bad' && useLedgerStore.getState().currentLedger) {
        const where = `${place.ledger.name} ${place.period ?? ''}`.trim()
        void showMessage(`${where} 的操作未完成：${outcome.text}`)
      }
    }
  }
}
